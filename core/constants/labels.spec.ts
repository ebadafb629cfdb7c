/*
 * Checks that label functions give the text of a known code and throw for an unknown one.
 */
import { ATTR_ENTIDAD, ATTR_TIPO, attrEntidadName, cabDeviceModelLabel, zonaTipoLabel } from './index';

describe('labels of codes', () => {
  it.each([
    [zonaTipoLabel, 10, 'zona.tipoCustom'],
    [attrEntidadName, ATTR_ENTIDAD.Zona, 'Zona'],
    [cabDeviceModelLabel, 2, 'vehiculoDispositivo.otro'],
  ])('%o of %s is %s', (label, code, text) => expect(label(code)).toBe(text));

  // The call sits in an arrow function so that expect can catch what it throws.
  it.each([
    [zonaTipoLabel, 1, "Zona '1' desconeguda."],
    [attrEntidadName, 0, "Entidad '0' no implementada."],
    [cabDeviceModelLabel, 3, "Dispositivo '3' no implementado."],
  ])('%o refuses %s', (label, code, message) => expect(() => label(code)).toThrow(message));

  // DateTime counts on from Boolean = 1 to 4, and a numeric enum also maps 4 back to its name.
  it('names kinds of attributes both ways', () => {
    expect([ATTR_TIPO.DateTime, ATTR_TIPO[4]]).toEqual([4, 'DateTime']);
  });
});
