/*
 * Shows by pairs of told and expected data how putRight mends an answer, and as much what it has
 * to leave alone.
 */
import { putRight } from './put-right';

describe('what the back-end tells, in another style', () => {
  // Several rows guard against mending too much. Empty text doesn't become 0, '0012' keeps its
  // zeros because its name isn't listed, and a single relation stays null where a list becomes
  // empty. Parsed attributes aren't mended inside, so their '4' stays text. { accepted: true } has
  // no idreg and keeps its boolean.
  it.each([
    [
      'amounts as text',
      { importe: '12.50', comision: '0.00', valor: '' },
      { importe: 12.5, comision: 0, valor: '' },
    ],
    [
      'a closed price, and whether there is one',
      [{ precioCerrado: '0.00' }, { precioCerrado: true }],
      [{ precioCerrado: 0 }, { precioCerrado: 1 }],
    ],
    [
      'a text of digits',
      { codigo: '0012', telefono: '600100200' },
      { codigo: '0012', telefono: '600100200' },
    ],
    [
      'relations without rows',
      { pasajeros: null, cliente: null, prestaciones: [{ importe: '3.00' }] },
      { pasajeros: [], cliente: null, prestaciones: [{ importe: 3 }] },
    ],
    [
      'attributes as JSON text',
      { atributosVehiculo: '{"idreg":3,"adaptado":true,"total":"4"}', requisitosPersona: null },
      { atributosVehiculo: { idreg: 3, adaptado: true, total: '4' }, requisitosPersona: null },
    ],
    ['times with seconds', { horaInicio: '06:00:00', horaFin: null }, { horaInicio: '06:00', horaFin: null }],
    [
      'flags of rows',
      { idreg: 1, activa: true, cliente: { idreg: 2, vip: false } },
      { idreg: 1, activa: 1, cliente: { idreg: 2, vip: 0 } },
    ],
    ['other answers', { accepted: true }, { accepted: true }],
    [
      'what somebody has stored',
      { idreg: 1, key: 'trips', value: { total: '5', isOpen: true, pasajeros: null } },
      { idreg: 1, key: 'trips', value: { total: '5', isOpen: true, pasajeros: null } },
    ],
  ])('reads %s', (_what, told, right) => {
    // The list around the data sends it through the branch for lists as well.
    expect(putRight([told])).toEqual([right]);
  });
});
