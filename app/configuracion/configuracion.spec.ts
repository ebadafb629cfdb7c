/*
 * Checks the pure rules behind several configuration pages: tariff ends and prices, holiday dates,
 * blocked periods and pairs of towns. The cases call the functions directly or drive a schema's
 * form, so no component is rendered.
 */
import type { FormGroup } from '@angular/forms';
import { NEW } from '@core/entity/entity-schema';
import { isValidPeriod } from './bloqueo-servicios/bloqueo.model';
import { isSamePair, type RestriccionPoblaciones } from './settings/settings.model';
import { endKind, priceToSave } from './tarifas/tarifa-rules';
import { festivosSchema, holidayText } from './tarifas/tarifas.schema';

describe('tariff prices', () => {
  it.each([
    [{ recogidaIdPoblacion: 3 }, 1],
    [{ recogidaIdZona: 4 }, 2],
    [{ recogidaIdUbicacion: 5 }, 3],
    [{}, 3],
  ])('know what their ends are: %j', (row, kind) => {
    // The last row names no end at all and still gives 3, the same kind as a location.
    expect(endKind({ idreg: 1, ...row }, 'recogida')).toBe(kind);
  });

  it('send the key of each end alone, and a place that is still to be stored whole', () => {
    const ubicacion = { direccion: 'Rambla, 4' };
    // The pick-up has type 2, so zone 4 stays and town 9 must become null. The destination has
    // type 3, so the NEW location stays and zone 8 must become null.
    const form = {
      idreg: 7,
      precio: 12.5,
      permutar: 1 as const,
      recogidaTipo: 2,
      recogidaIdZona: 4,
      recogidaIdPoblacion: 9,
      recogidaZona: { idreg: 4, tipo: 7 },
      destinoTipo: 3,
      destinoIdUbicacion: NEW as typeof NEW,
      destinoIdZona: 8,
    };
    // The whole location comes from the second argument and the fleet and company from the third.
    // The type fields and the recogidaZona object must not be sent.
    expect(
      priceToSave(form, { idreg: 7, destinoUbicacion: ubicacion }, { idFlota: 2, idEmpresa: null }),
    ).toEqual({
      idreg: 7,
      precio: 12.5,
      permutar: 1,
      idFlota: 2,
      idEmpresa: null,
      recogidaIdZona: 4,
      recogidaIdPoblacion: null,
      recogidaIdUbicacion: null,
      destinoIdUbicacion: NEW,
      destinoUbicacion: ubicacion,
      destinoIdZona: null,
      destinoIdPoblacion: null,
    });
  });
});

it.each([
  [29, 2, /^29\D/],
  [31, 4, /^31\D/],
])('day %i of month %i keeps its number', (dia, mes, text) => {
  // The \D demands that the number ends there. 29 February is the telling case, as a date built in
  // a common year would roll over to 1 March.
  expect(holidayText(dia, mes)).toMatch(text);
});

it.each([
  [45, 1, false],
  [31, 4, false],
  [29, 2, true],
  [0, 1, false],
])('a holiday on day %i of month %i exists: %s', (dia, mes, exists) => {
  const frm = festivosSchema.detail!.frm as FormGroup;
  // The schema's form is shared by all the cases, so each starts from 31 January, a valid date,
  // and the result depends only on the pair patched next.
  frm.reset({ ...frm.value, dia: 31, mes: 1 });
  frm.patchValue({ dia, mes });
  expect(frm.valid).toBe(exists);
});

describe('blocked periods', () => {
  it.each([
    ['2030-01-01 00:00:00', '2030-01-01 00:00:00', false],
    ['2030-01-02 00:00', '2030-01-01 23:55', false],
    ['2030-01-01 10:00', '2030-01-01 10:05', true],
    ['', '2030-01-01 10:05', false],
  ])('end after they begin: %s to %s', (inicio, final, isValid) => {
    // Covers equal moments, an end before its start, the shortest step of five minutes and a
    // missing start.
    expect(isValidPeriod({ inicio, final })).toBe(isValid);
  });
});

it('two towns are one pair in either order', () => {
  const pair = (a: number, b: number) =>
    [a, b].map((id) => ({ id, poblacion: '' })) as RestriccionPoblaciones;
  // The second comparison shares town 1 only, which is not enough to be the same pair.
  expect([isSamePair(pair(1, 2), pair(2, 1)), isSamePair(pair(1, 2), pair(1, 3))]).toEqual([true, false]);
});
