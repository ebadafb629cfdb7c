/*
 * Joins two edited copies of one starting record and checks the result, and in the later tables
 * also which clashes are reported. Each case names only the members a side has changed; they are
 * spread over the full starting record, since `join` finds out who changed what by comparing both
 * sides with it. The tables go from plain members, linked rows and entries to fields that are
 * declared to belong together, and end with values a page fills in by itself.
 */
import { join, rebase } from './rebase';

const base = {
  name: 'A',
  open: 1,
  place: { town: 'X', street: 'Y' },
  towns: [{ id: 1 }, { id: 2 }],
  needs: { idreg: 'new', wheelchair: false, air: false },
  idNeeds: 'new',
  link: { idreg: 4, street: 'Y', town: 'X' },
  links: [
    { idreg: 1, of: 7, fee: 1 },
    { idreg: 2, of: 8, fee: 1 },
  ],
};
const [one, two] = base.links;
/**
 * Stored by the other side only, so the base doesn't know it. The new link with `of: '9'` and
 * `fee: true` has the same content, and is taken for this row instead of being added beside it.
 */
const three = { idreg: 3, of: 9, fee: 1 };

describe('what two people have made of one row', () => {
  // A list in a case stands for the whole list of that side, so a link that is left out there has
  // been removed. In "a link removed here, another there" the first is marked with -1 on top of
  // the other side's fee 2, the second is gone because they removed it and nobody wrote on it
  // here, and the third is added.
  it.each([
    ['different fields', { name: 'B' }, { open: 0 }, { name: 'B', open: 0 }],
    ['the same field: mine wins', { name: 'B' }, { name: 'C' }, { name: 'B' }],
    ['what is said to be empty, as for a row that is brought back', { gone: null }, {}, { gone: null }],
    ['a flag that only looks changed', { open: true }, { open: 0 }, { open: 0 }],
    [
      'members of a part',
      { place: { town: 'X', street: 'Z' } },
      { place: { town: 'W', street: 'Y' } },
      { place: { town: 'W', street: 'Z' } },
    ],
    [
      'a part that is another row by now',
      { link: { idreg: 5, street: 'Z', town: 'X' } },
      { link: { idreg: 4, street: 'Y', town: 'W' } },
      { link: { idreg: 5, street: 'Z', town: 'X' } },
    ],
    [
      'links added on both sides',
      { links: [one, two, { idreg: 'new', of: 5, fee: 1 }] },
      { links: [one, two, three] },
      { links: [one, two, { idreg: 'new', of: 5, fee: 1 }, three] },
    ],
    [
      'a link removed here, another there',
      { links: [{ ...one, idreg: -1 }, two] },
      { links: [{ ...one, fee: 2 }, three] },
      { links: [{ ...one, fee: 2, idreg: -1 }, three] },
    ],
    [
      'one link, in different members',
      { links: [{ ...one, fee: 3 }, two] },
      { links: [{ ...one, of: 6 }, two] },
      { links: [{ ...one, of: 6, fee: 3 }, two] },
    ],
    [
      'a new link whose answer was lost',
      { links: [one, two, { idreg: 'new', of: '9', fee: true, fleet: { name: 'F' } }] },
      { links: [one, two, three] },
      { links: [one, two, three] },
    ],
    [
      'a block of ticks that wasn’t there before',
      { needs: { idreg: 'new', wheelchair: true, air: false }, idNeeds: 'new' },
      { needs: { idreg: 7, wheelchair: false, air: true }, idNeeds: 7 },
      { needs: { idreg: 7, wheelchair: true, air: true }, idNeeds: 7 },
    ],
    [
      'towns of a setting, added here and there, and one removed',
      { towns: [{ id: 1 }, { id: 3 }] },
      { towns: [{ id: 1 }, { id: 2 }, { id: 4 }] },
      { towns: [{ id: 1 }, { id: 3 }, { id: 4 }] },
    ],
  ])('%s', (_case, mine, theirs, both) => {
    const merged = rebase<object>({ ...base, ...mine }, base, { ...base, ...theirs });
    // The order counts too: rows and entries of `mine` come first, then what only the other side
    // has added.
    expect(merged).toEqual({ ...base, ...both });
  });
});

// The first name of the group decides. Where `from` was changed, `to` comes from the same side, so
// 23:00 gives way to 21:45; where nobody touched `from`, both are joined one by one.
it.each([
  [
    'the pickup, with its arrival',
    { from: '21:15', to: '21:45' },
    { to: '23:00' },
    { from: '21:15', to: '21:45' },
  ],
  [
    'nothing, while they move the pickup',
    { note: 'x' },
    { from: '22:00', to: '22:30' },
    { from: '22:00', to: '22:30', note: 'x' },
  ],
  ['the arrival alone', { to: '22:00' }, { note: 'y' }, { from: '21:00', to: '22:00', note: 'y' }],
])('what belongs together comes from one side, when somebody changes %s', (_case, mine, theirs, both) => {
  const trip = { from: '21:00', to: '21:30', note: '' };
  const joined = rebase<object>(
    { ...trip, ...mine },
    trip,
    { ...trip, ...theirs },
    { together: [['from', 'to']] },
  );
  expect(joined).toEqual({ ...trip, ...both });
});

const hours = {
  label: 'Hours',
  // Joining only hands this on inside the clash and doesn't call it.
  as: ({ allDay, from, to }: typeof shift) => (allDay ? 'all day' : `${from}–${to}`),
};
const shift = { allDay: 0, from: '08:00', to: '14:00', name: 'A' };
// Whoever changed any of the three fields gives all three, and `mine` goes first. An end of 16:00
// here and a beginning of 07:00 there make 08:00 to 16:00, with the clash under `allDay`, the
// first of the group, though nobody changed that. In the last case `true` and 1 count as equal, so
// `join` returns the other side's record before it looks at groups.
it.each([
  ['who change different things', { name: 'B' }, { allDay: 1 }, { allDay: 1, name: 'B' }, []],
  [
    'of whom one says “all day” and the other an end',
    { allDay: 1 },
    { to: '16:00' },
    { allDay: 1 },
    ['allDay'],
  ],
  [
    'of whom one says an end and the other a beginning',
    { to: '16:00' },
    { from: '07:00' },
    { to: '16:00' },
    ['allDay'],
  ],
  ['who say the same', { allDay: true }, { allDay: 1 }, { allDay: 1 }, []],
])(
  'fields that mean something only together have one author: two people %s',
  (_, mine, theirs, both, asked) => {
    const joining = { whole: [['allDay', 'from', 'to']], written: { fields: { allDay: hours } } };
    const { clashes, value } = join<object>({ ...shift, ...mine }, shift, { ...shift, ...theirs }, joining);
    expect(value).toEqual({ ...shift, ...both });
    expect(clashes.map(({ path }) => path.join('.'))).toEqual(asked);
  },
);

it.each([
  ['mine', { air: 1 }, { air: 0 }],
  ['theirs', { air: 0 }, { air: 1 }],
])(
  'a "no" that a page has filled in for a new field gives way to a tick, unasked: %s',
  (_case, mine, theirs) => {
    // The base has no `air`, so a 0 on either side counts as not said and the 1 is taken without a
    // clash.
    expect(join<object>(mine, {}, theirs)).toEqual({ value: { air: 1 }, clashes: [] });
  },
);
