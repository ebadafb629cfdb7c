import { entity } from '../engine/entity.ts';

export const cupones = entity({
  plural: 'cupones',
  singular: 'cupon',
  columns: {
    codigo: '',
    idLocalizeTitle: null,
    idLocalizeDescription: null,
    validoTipo: 1,
    duracion: 30,
    inicio: null,
    final: null,
    tipoValor: 1,
    valor: 0,
    acumulable: 1,
    disponible: 1,
  },
});

/** A coupon that a user holds, and the trip it was spent on. */
export const cuponesUsers = entity({
  plural: 'cuponesUsers',
  singular: 'cuponUser',
  columns: { idCupon: null, idUser: null, idServicio: null, expira: null },
  visible: (user) => (user['idAbstractRole'] === 6 ? (row) => row['idUser'] === user.idreg : null),
});
