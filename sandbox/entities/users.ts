import { entity } from '../engine/entity.ts';
import { hashPassword } from '../engine/password.ts';

/** One account for each role, and a developer's; all with the password "Clave123". */
const ACCOUNTS = [
  { name: 'super', idRole: 2, nombre: 'Sílvia', apellidos: 'Puig Ferrer' },
  { name: 'supervisor', idRole: 3, nombre: 'Sergi', apellidos: 'Vila Romeu' },
  { name: 'operador', idRole: 4, nombre: 'Olga', apellidos: 'Prat Serra' },
  { name: 'flota', idRole: 5, nombre: 'Ferran', apellidos: 'Oliva Torres' },
  { name: 'cliente', idRole: 6, nombre: 'Clara', apellidos: 'Núñez Rey' },
  { name: 'conductor', idRole: 7, nombre: 'Conrad', apellidos: 'Duran Mas' },
  { name: 'colaborador', idRole: 8, nombre: 'Coral', apellidos: 'Bosch Nadal' },
  { name: 'dev', idRole: 2, nombre: 'Diana', apellidos: 'Evans Soler' },
];

export const users = entity({
  plural: 'users',
  singular: 'user',
  columns: {
    idRole: null,
    idAbstractRole: null,
    idLang: 1,
    nombre: '',
    apellidos: '',
    telefono: '',
    telefono2: '',
    email: '',
    password: '',
    validated: 0,
    acceptedPolicy: 0,
    banned: null,
    deleted: null,
  },
  hidden: ['password'],
  softDelete: true,
  rows: () => {
    const password = hashPassword('Clave123');
    return ACCOUNTS.map(({ name, idRole, nombre, apellidos }, index) => ({
      idRole,
      idAbstractRole: idRole,
      nombre,
      apellidos,
      telefono: `60011223${index}`,
      email: `${name}@quendra.test`,
      password,
      validated: 3,
      acceptedPolicy: 1,
    }));
  },
});
