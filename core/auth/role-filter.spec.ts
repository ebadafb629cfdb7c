/*
 * Checks the clause that `roleFilter` builds for each kind of giver, one table row per case.
 * Clauses are compared whole, so the order of the conditions counts too.
 */
import { roleFilter } from './role-filter';

const role = 'getAbstractRole(idreg)';
const nobody = { mayTransmute: false, mayChange: false };

describe('roleFilter', () => {
  // Columns: title, record, giver, options, expected clause. In `isValidRole(idreg, 12, 1, 0)` the
  // 12 is the giver's `idRole`, 1 stands for accepted siblings and 0 for `acceptItself: false`;
  // without options the pair is 0, 1.
  it.each([
    ['a record without role', {}, { ...nobody, idRole: 12 }, {}, ['idreg', '=', null]],
    ['no right to change', { idAbstractRole: 5, idRole: 3 }, nobody, {}, { AND: [['idreg', '=', 3]] }],
    [
      'the right to change',
      { idAbstractRole: 5 },
      { ...nobody, mayChange: true, idRole: 12 },
      { acceptSiblings: true, acceptItself: false },
      {
        AND: [
          [role, '=', 5],
          ['isValidRole(idreg, 12, 1, 0)', '=', 1],
        ],
      },
    ],
    [
      'the right to transmute, a client',
      {},
      { mayTransmute: true, mayChange: true },
      { defaultIdAbstractRole: 6 },
      { AND: [[role, '=', 6]] },
    ],
    [
      'the right to transmute, anyone else',
      { idAbstractRole: 7 },
      { mayTransmute: true, mayChange: true, idRole: 2 },
      {},
      {
        AND: [
          [role, '<>', 6],
          [role, '<>', 2],
          [role, '<>', 1],
          ['isValidRole(idreg, 2, 0, 1)', '=', 1],
        ],
      },
    ],
  ])('%s', (_name, record, giver, options, clause) => {
    expect(roleFilter(record, giver, options)).toEqual(clause);
  });
});
