/*
 * Checks when a creation search may be sent and which clause it becomes.
 */
import { createdClauses, type CreatedSearch, isUsable } from './created-search';

const march = { creacion: true, creacionDesde: '2024-03-01', creacionHasta: '2024-03-31' };
const since: [string, string, string] = ['DATE(created)', '>=', '2024-03-01'];
const words = { OR: [['flota', 'like', '%sur%']] } as const;

// Two cases give no clause for different reasons: a switch without days is unusable, a switch that
// is off is usable and restricts nothing.
it.each<[string, CreatedSearch, boolean, unknown]>([
  ['both days', march, true, { AND: [since, ['DATE(created)', '<=', '2024-03-31']] }],
  ['an open end', { ...march, creacionHasta: '' }, true, { AND: [since] }],
  ['no day at all', { ...march, creacionDesde: null, creacionHasta: null }, false, undefined],
  ['days that are switched off', { ...march, creacion: false }, true, undefined],
])('finds by %s', (_name, search, usable, clauses) => {
  expect(isUsable(search)).toBe(usable);
  // The null stands for absent words and must leave no trace in the `AND`.
  expect(createdClauses(search, null)).toEqual(clauses);
});

it('takes the words as one clause, however they are joined', () => {
  expect(createdClauses({ ...march, creacionHasta: null }, words as never)).toEqual({ AND: [since, words] });
});
