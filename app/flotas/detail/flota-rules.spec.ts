import { flotaView } from './flota-rules';

const stored = {
  ...{ isNew: false, isSuper: true, isAdmin: false },
  ...{ singular: false, hasEmpresa: true, hadEmpresa: true },
};
const added = { ...stored, isNew: true, hasEmpresa: false, hadEmpresa: false };
const staff = { isSuper: false };

it.each([
  ['a stored fleet with its company', stored, 'nombre empresa'],
  [
    'one that lost its company',
    { ...stored, hasEmpresa: false, hadEmpresa: false },
    'nombre empresa editEmpresa',
  ],
  [
    'a stored singular one',
    { ...stored, singular: true, hasEmpresa: false, hadEmpresa: false },
    'nombre singular editEmpresa',
  ],
  ['a new one', added, 'nombre empresa editEmpresa singular'],
  ['a new one with a company', { ...added, hasEmpresa: true }, 'nombre empresa editEmpresa'],
  ['a new singular one', { ...added, singular: true }, 'nombre editEmpresa singular'],
  ["an administrator's own", { ...stored, ...staff, isAdmin: true }, 'heading empresa'],
  ['one that a supervisor sees', { ...stored, ...staff }, 'empresa'],
  [
    'a singular one that a supervisor sees',
    { ...stored, ...staff, singular: true, hasEmpresa: false, hadEmpresa: false },
    '',
  ],
])('%s shows what it is and who looks at it', (_, situation, shown) => {
  const view = Object.entries(flotaView(situation)).filter(([, isShown]) => isShown);
  expect(view.map(([name]) => name).sort()).toEqual(shown.split(' ').filter(Boolean).sort());
});
