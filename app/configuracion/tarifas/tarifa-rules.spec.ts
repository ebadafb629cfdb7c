/*
 * Checks the rules for prices and tariffs without a page: which place controls `PRECIO` shows and
 * requires for given kinds of ends, and which flags make `everHolds` true.
 */
import {
  TIPO_UBICACION_DIRECCION,
  TIPO_UBICACION_POBLACION,
  TIPO_UBICACION_ZONA,
} from '@core/constants/places';
import { fieldStates } from '@core/pages/detail/field-rules';
import type { PrecioTarifa } from './tarifa.model';
import { everHolds, PRECIO } from './tarifa-rules';

it.each([
  ['from a zone to an address', TIPO_UBICACION_ZONA, true, 'recogidaIdZona destinoIdUbicacion'],
  ['from a town', TIPO_UBICACION_POBLACION, true, 'recogidaIdPoblacion destinoIdUbicacion'],
  ['from a town, where those are no longer used', TIPO_UBICACION_POBLACION, false, 'destinoIdUbicacion'],
])('a price %s asks for the places that show, and for no other', (_, recogidaTipo, usesTowns, expected) => {
  // The kinds of both ends are all that the place rules read from the row, hence the cast.
  const row = { recogidaTipo, destinoTipo: TIPO_UBICACION_DIRECCION } as PrecioTarifa;
  const fields = Object.entries(fieldStates(PRECIO, { row, usesTowns, ofEmpresa: false }));
  expect(
    fields
      .filter(([, { shown }]) => shown)
      .map(([name]) => name)
      .join(' '),
  ).toBe(expected);
  // Each place rule says `required: true`, so this also proves that a hidden control is not asked
  // for.
  expect(
    fields
      .filter(([, { required }]) => required)
      .map(([name]) => name)
      .join(' '),
  ).toBe(expected);
});

// Flags occur as 0 and 1 and as booleans; both forms must count.
it.each([
  [{}, false],
  [{ lunes: 0, usarEnFestivos: 0 } as const, false],
  [{ domingo: 1 } as const, true],
  [{ usarEnFestivos: true }, true],
])('a tariff of %j holds on some day: %s', (tarifa, holds) => expect(everHolds(tarifa)).toBe(holds));
