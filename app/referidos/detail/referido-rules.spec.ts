/*
 * Puts each viewer and kind of code through the rules in two steps. The fields that are shown and
 * not fixed are gathered by name, then the actions that hold, and both lists are compared with the
 * row's expectation. The last test follows the exclusive mark as the number of fleets changes.
 */
import { fieldStates } from '@core/pages/detail/field-rules';
import {
  canDelete,
  canLink,
  exclusivoAfter,
  REFERIDO,
  type ReferidoSituation,
  showsFleets,
} from './referido-rules';

/**
 * autoDerivar is left out because its rule fixes it for everybody.
 */
const open = ['codigoReferido', 'comisionDerivacion', 'comisionLiberacion', 'autoLiberar'];

it.each<[string, Partial<ReferidoSituation>, boolean, string[], string]>([
  ['an administrator, of the own code', {}, true, open, 'deletes'],
  ['an administrator, of a shared one', { isLocked: true }, false, [], 'fleets'],
  ['a supervisor, of an exclusive one', { isSupervisor: true }, true, open, 'links fleets deletes'],
  [
    'a supervisor, of a shared one',
    { isSupervisor: true, isLocked: true },
    false,
    [],
    'links fleets deletes',
  ],
  [
    'a super user, of an exclusive one',
    { isSuper: true },
    true,
    [...open, 'exclusivo'],
    'links fleets deletes',
  ],
  ['a super user, of a shared one', { isSuper: true, fleets: 2 }, false, open, 'links fleets deletes'],
])('%s', (_who, given, exclusivo, free, may) => {
  // `given` comes last so that a row overrides the defaults: with fleets at 2, even a super user
  // finds exclusivo fixed.
  const of = {
    isSuper: false,
    isSupervisor: false,
    isLocked: false,
    fleets: 1,
    row: { exclusivo },
    ...given,
  };
  const states = Object.entries(fieldStates(REFERIDO, of));
  expect(states.flatMap(([name, { shown, fixed }]) => (shown && !fixed ? [name] : [])).sort()).toEqual(
    free.sort(),
  );
  const does = { links: canLink(of), fleets: showsFleets(of), deletes: canDelete(of) };
  // The words in `may` have to keep the key order of `does`: links, fleets, deletes.
  expect(Object.entries(does).flatMap(([name, holds]) => (holds ? [name] : []))).toEqual(may.split(' '));
});

it('is exclusive with one fleet, and shared from the second on', () => {
  // From 1 to 2 the mark falls and from 2 to 1 it returns; 0 to 1 and 3 to 2 leave it as it was.
  expect([exclusivoAfter(1, 2), exclusivoAfter(2, 1), exclusivoAfter(0, 1), exclusivoAfter(3, 2)]).toEqual([
    false,
    true,
    undefined,
    undefined,
  ]);
});
