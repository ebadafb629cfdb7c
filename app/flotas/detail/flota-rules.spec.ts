/*
 * Runs the rules of FLOTA through fieldStates for eight situations and checks which fields of a
 * fleet can be changed, which are fixed and which are hidden. Each row spreads its differences
 * over a base situation and names the open and the fixed fields in two strings.
 */
import { fieldStates } from '@core/pages/detail/field-rules';
import { FLOTA } from './flota-rules';

const stored = { isNew: false, isSuper: true, singular: false, hasEmpresa: true, hadEmpresa: true };
const added = { ...stored, isNew: true, hasEmpresa: false, hadEmpresa: false };
const alone = { singular: true, hasEmpresa: false, hadEmpresa: false };
const staff = { isSuper: false };

it.each([
  ['a stored fleet with its company', stored, 'nombre', 'idEmpresa'],
  ['one that lost its company', { ...stored, hasEmpresa: false, hadEmpresa: false }, 'nombre idEmpresa', ''],
  ['a stored singular one', { ...stored, ...alone }, 'nombre', 'singular'],
  ['a new one', added, 'nombre idEmpresa singular', ''],
  ['a new one with a company', { ...added, hasEmpresa: true }, 'nombre idEmpresa', ''],
  ['a new singular one', { ...added, singular: true }, 'nombre singular', ''],
  ['one that a supervisor or its administrator sees', { ...stored, ...staff }, '', 'idEmpresa'],
  ['a singular one that they see', { ...stored, ...staff, ...alone }, '', ''],
])('%s shows what it is and who looks at it', (_, situation, open, fixed) => {
  // Hidden fields drop out here, so a name missing from both columns is expected not to show: the
  // first row leaves out singular.
  const shown = Object.entries(fieldStates(FLOTA, situation)).filter(([, state]) => state.shown);
  const names = (isFixed: boolean) =>
    shown.filter(([, state]) => state.fixed === isFixed).map(([name]) => name);
  expect([names(false).join(' '), names(true).join(' ')]).toEqual([open, fixed]);
});
