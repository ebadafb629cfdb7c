/**
 * Makes sample people for the list from nothing but their index, so equal counts give equal rows.
 */
export interface Person {
  idreg: number;
  nombre: string;
  apellidos: string;
  email: string;
  telefono: string;
  poblacion: string;
  estado: string;
  importe: number;
}

const NAMES = ['Ana', 'Àlex', 'José', 'María', 'Núria', 'Iñaki', 'Lluís', 'Sofía', 'Óscar', 'Marta'];
const SURNAMES = ['López', 'García', 'Puig', 'Peña', 'Muñoz', 'Ferrer', 'Solà', 'Vidal', 'Ibáñez'];
const TOWNS = ['Girona', 'Palamós', 'Sant Feliu de Guíxols', 'Blanes', 'Figueres', 'Olot', 'Roses'];

/** The same people in every run. */
export function people(count: number): Person[] {
  // Different steps through the short lists mix the values: index 2 becomes number 3, Núria García
  // Vidal from Sant Feliu de Guíxols. Surnames don't rise with the index, which leaves the list
  // some ordering to do.
  return Array.from({ length: count }, (_, i) => ({
    idreg: i + 1,
    nombre: NAMES[(i * 7) % NAMES.length],
    apellidos: `${SURNAMES[(i * 5) % SURNAMES.length]} ${SURNAMES[(i * 11 + 3) % SURNAMES.length]}`,
    email: `persona${i + 1}@quendra.test`,
    telefono: String(600_000_000 + i * 37),
    poblacion: TOWNS[i % TOWNS.length],
    estado: i % 3 ? 'activo' : 'pendiente',
    importe: (i * 13) % 1000,
  }));
}
