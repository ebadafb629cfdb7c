/*
 * Checks the life of a drawing: edits that become steps, undo and redo, saving, changes that come
 * from others, crossing shapes and the removal of corners. The helpers make a drawing from plain
 * zones and read back names and unsaved keys. An edit shows at once but is a step only after
 * `commit`, so whether a test commits before it goes on is often the very point. Answers and news
 * from others are passed in by hand through `saved`, `take` and `drop`, in the order in which they
 * would arrive.
 */
import { readRings, writeRings } from '../shared/rings';
import { bodyOf, isStored, type Zona } from '../zona.model';
import { ZoneDrawing } from './drawing';

const square = (lat: number, lng: number, size = 1) =>
  writeRings([
    [
      { lat, lng },
      { lat, lng: lng + size },
      { lat: lat + size, lng: lng + size },
      { lat: lat + size, lng },
    ],
  ]);
/**
 * The edges from (0, 0) to (1, 1) and from (1, 0) to (0, 1) cross in the middle.
 */
const BOW_TIE = 'POLYGON((0 0,1 1,1 0,0 1,0 0))';

/**
 * Zone n covers latitudes n to n + 1 and longitudes 0 to 1, so zones with consecutive numbers
 * share a border. The name stands in the middle.
 */
const zona = (idreg: number, more: Partial<Zona> = {}): Zona => ({
  idreg,
  tipo: 10,
  idFlota: 1,
  descripcion: `Zona ${idreg}`,
  color: '#16A085',
  zIndex: idreg,
  polygon: square(idreg, 0),
  labelPoint: `POINT(0.5 ${idreg + 0.5})`,
  ...more,
});

function drawing(...zonas: Zona[]): ZoneDrawing {
  const made = new ZoneDrawing(({ tipo }) => tipo === 10);
  // The third is of a kind that `isEditable` refuses, so it never counts as pending or invalid.
  made.load(zonas.length ? zonas : [zona(1), zona(2), zona(3, { tipo: 3, idFlota: null })]);
  return made;
}
/**
 * Only edits; the caller decides whether it becomes a step.
 */
const rename = (made: ZoneDrawing, key: number, descripcion: string) =>
  made.edit(new Map([[key, { descripcion }]]));
const names = (made: ZoneDrawing) => made.zones.map(({ descripcion }) => descripcion);
const pending = (made: ZoneDrawing) => made.pending.map(({ idreg }) => idreg);

describe('the steps of a drawing', () => {
  it('lead back and forth, each with what was chosen in it, and share what didn’t change', () => {
    const made = drawing();
    made.select([1]);
    rename(made, 1, 'Port');
    expect(made.commit()).toBe(true);
    // Choosing is no step of its own: it is written into the current one, here the step with
    // 'Port'. That is why two steps back [1] is chosen again, and at the end [1, 2].
    made.select([1, 2]);
    rename(made, 2, 'Nucli');
    made.commit();
    const [, , airport] = made.zones;
    made.undo();
    made.undo();
    expect([names(made), made.active, pending(made), made.canUndo]).toEqual([
      ['Zona 1', 'Zona 2', 'Zona 3'],
      [1],
      [],
      false,
    ]);
    // The very same object: an edit copies just the zones that it changes, and the steps share the
    // rest.
    expect(made.zones[2]).toBe(airport);
    made.redo();
    made.redo();
    expect([names(made), made.active, made.canRedo]).toEqual([['Port', 'Nucli', 'Zona 3'], [1, 2], false]);
    made.undo();
    rename(made, 1, 'Llevant');
    made.commit();
    // Committing after an undo cuts off the steps that lay ahead, so 'Nucli' can't come back.
    expect(made.canRedo).toBe(false);
  });

  it('are made of what is another one at the end, and give back what is still being typed', () => {
    const made = drawing();
    rename(made, 1, 'P');
    rename(made, 1, 'Zona 1');
    // The order counts: `commit` finds the content unchanged and puts the step's own list back,
    // and `canUndo` compares the lists by identity.
    expect([made.commit(), made.canUndo]).toEqual([false, false]);
    rename(made, 1, 'Po');
    made.revert();
    expect(made.rows[0].descripcion).toBe('Zona 1');
    rename(made, 1, 'Por');
    // Nothing was committed, but `undo` does so first, which is why `redo` can find 'Por' again.
    made.undo();
    expect(names(made)[0]).toBe('Zona 1');
    made.redo();
    expect(names(made)[0]).toBe('Por');
  });

  it('keep the list’s rows, whatever becomes of the zones', () => {
    const made = drawing();
    const [first] = made.rows;
    rename(made, 1, 'Port');
    made.commit();
    made.undo();
    // Identity is compared by hand, since `toEqual` would also accept an equal copy.
    expect([made.rows[0] === first, first.descripcion]).toEqual([true, 'Zona 1']);
  });
});

describe('a new zone', () => {
  it('fills the middle of the map, and never has somebody’s key', () => {
    const made = drawing(zona(57));
    made.create({ north: 10, south: 0, east: 20, west: 0 }, 1);
    const [, created] = made.zones;
    // A fifth is left free on each side: 2 of the 10 degrees of latitude and 4 of the 20 of
    // longitude, which leaves 2 to 8 and 4 to 16.
    expect(created.polygon).toBe('POLYGON((16 8,4 8,4 2,16 2,16 8))');
    expect([created.labelPoint, made.active, isStored(created)]).toEqual([
      'POINT(10 5)',
      [created.idreg],
      false,
    ]);
    made.take([zona(58)]);
    expect(names(made)).toEqual(['Zona 57', '', 'Zona 58']);
    expect(bodyOf(created)).not.toHaveProperty('idreg');
    made.undo();
    // Zone 58 arrived after the new zone was made, but it was put into the earlier step as well,
    // so it outlasts the undo.
    expect([names(made), made.active]).toEqual([['Zona 57', 'Zona 58'], []]);
  });

  it('gets its number from the back-end, stays chosen, and starts afresh', () => {
    const made = drawing();
    made.create({ north: 10, south: 0, east: 20, west: 0 }, 1);
    const key = made.primary!.idreg;
    rename(made, key, 'Platja');
    // The key holds zone, path and vertex, so it has to be rewritten when the zone gets its
    // number.
    made.vertices.add(`${key}:0:1`);
    rename(made, 1, 'Port');
    made.commit();
    const sent = made.pending;
    expect(sent.map(({ descripcion }) => descripcion)).toEqual(['Port', 'Platja']);
    // Heard of on the channel before the answer came.
    made.take([{ ...sent[1], idreg: 203 }]);
    // The unnumbered zone takes the first answer left whose number wasn't among those sent, 203.
    // The copy heard of before is removed from the steps first; otherwise two zones would end up
    // with that key.
    made.saved(sent, [
      { ...sent[0], zIndex: 9 },
      { ...sent[1], idreg: 203, zIndex: 1 },
    ]);
    expect(made.zones.map(({ idreg, zIndex }) => [idreg, zIndex])).toEqual([
      [1, 9],
      [2, 2],
      [3, 3],
      [203, 1],
    ]);
    // Choice, corners and visibility all hang on the key, and all must follow it from the
    // provisional one to 203.
    expect([made.active, [...made.vertices], made.revealed.has(203)]).toEqual([[203], ['203:0:1'], true]);
    expect([pending(made), made.canUndo]).toEqual([[], false]);
  });

  // `meanwhile` runs between sending and answering. An undo can't unsave the zone, so it comes
  // back as a stored one; a new colour stays as one unsaved change, with a single step back to
  // what was stored.
  it.each([
    [
      'is there when it was taken back while it was being saved',
      (made: ZoneDrawing) => made.undo(),
      ['', 203, 0],
    ],
    [
      'keeps what was changed while it was being saved',
      (made: ZoneDrawing) => {
        made.edit(new Map([[made.primary!.idreg, { color: '#000000' }]]));
        made.commit();
      },
      ['#000000', 203, 1],
    ],
  ])('%s', (_name, meanwhile, [color, key, count]) => {
    const made = drawing(zona(1));
    made.create({ north: 10, south: 0, east: 20, west: 0 }, 1);
    const sent = made.pending;
    meanwhile(made);
    made.saved(sent, [{ ...sent[0], idreg: 203 }]);
    expect([made.zones[1].idreg, made.pending.length]).toEqual([key, count]);
    if (color) expect(made.zones[1].color).toBe(color);
    made.undo();
    expect(pending(made)).toEqual([]);
  });

  it('can be written on meanwhile, and that alone is taken back', () => {
    const made = drawing(zona(1));
    rename(made, 1, 'Port');
    made.commit();
    const sent = made.pending;
    // Left uncommitted, so it belongs to no step when the answer comes. It must survive the
    // answer, and `revert` must then lead to the saved 'Port' and not to 'Zona 1'.
    rename(made, 1, 'Moll');
    made.saved(sent, [zona(1, { descripcion: 'Port' })]);
    expect(names(made)).toEqual(['Moll']);
    made.revert();
    expect([names(made), pending(made)]).toEqual([['Port'], []]);
  });

  it('without an answer is still to be saved', () => {
    const made = drawing(zona(1));
    made.create({ north: 10, south: 0, east: 20, west: 0 }, 1);
    rename(made, 1, 'Port');
    // Two zones are sent and one is answered. The answer for 1 is used up by zone 1, so the new
    // zone finds none and keeps its provisional key.
    made.saved(made.pending, [zona(1, { descripcion: 'Port' })]);
    expect(made.pending.map(isStored)).toEqual([false]);
  });
});

describe('what others do', () => {
  it('is put under every step, and never over what was changed here', () => {
    const made = drawing();
    rename(made, 1, 'Port');
    made.commit();
    // Merged field by field: the name was changed here and stays 'Port', while the colour wasn't
    // and becomes theirs. Zone 2 had no unsaved changes, so it isn't among the answered ones.
    const touched = made.take([
      zona(1, { descripcion: 'Moll', color: '#FF0000' }),
      zona(2, { descripcion: 'Nucli' }),
      zona(9),
    ]);
    expect(touched.map(({ idreg }) => idreg)).toEqual([1]);
    expect([names(made), made.zones[0].color, pending(made)]).toEqual([
      ['Port', 'Nucli', 'Zona 3', 'Zona 9'],
      '#FF0000',
      [1],
    ]);
    made.undo();
    // The earlier step had no change of its own in zone 1, so there their name shows and nothing
    // is left to save.
    expect([names(made), pending(made)]).toEqual([['Moll', 'Nucli', 'Zona 3', 'Zona 9'], []]);
  });

  it('leaves no gap where a corner of the border was drawn to two places', () => {
    const made = drawing(zona(1), zona(2));
    // Longitude first: '0 2' is the corner at longitude 0 and latitude 2, where the west side
    // passes from zone 1 to zone 2.
    const [border, mine, theirs] = ['0 2', '-0.1 2', '-0.2 2'];
    const drawn = (key: number, place: string) =>
      zona(key, { polygon: zona(key).polygon!.replace(border, place) });
    // Here in one of the two zones that meet there, elsewhere in both.
    made.edit(new Map([[1, { polygon: drawn(1, mine).polygon }]]));
    made.commit();
    made.take([drawn(1, theirs), drawn(2, theirs)]);
    // Zone 2 was never edited here, but its corner follows the one that won in zone 1. It now
    // differs from what is stored and has to be saved as well.
    for (const { polygon } of made.zones) expect(polygon).toContain(mine);
    expect(pending(made)).toEqual([1, 2]);
    made.undo();
    expect(pending(made)).toEqual([]);
  });

  it('takes zones away, but what was changed in them becomes a new one', () => {
    const made = drawing();
    made.select([1, 2]);
    rename(made, 1, 'Port');
    made.commit();
    // The changed zone gets a new key before the dropped keys are removed; the other way round it
    // would go with them. Zone 2 had no changes and disappears.
    expect(made.drop([1, 2]).map(({ idreg }) => idreg)).toEqual([1]);
    expect([names(made), made.pending.map(isStored), made.active]).toEqual([
      ['Zona 3', 'Port'].sort(() => -1),
      [false],
      [made.zones[0].idreg],
    ]);
  });
});

describe('shapes', () => {
  it('that cross themselves are told, unless they are others’ affair', () => {
    const made = drawing(zona(1), zona(2, { tipo: 3, polygon: BOW_TIE }));
    // Zone 2 crosses itself, but it isn't editable here, so it isn't reported.
    expect(made.invalid.size).toBe(0);
    made.reshape(new Map([[1, readRings(BOW_TIE)]]));
    made.commit();
    expect([...made.invalid]).toEqual([1]);
    made.undo();
    expect(made.invalid.size).toBe(0);
  });

  it('keep their names inside, or take them along', () => {
    const made = drawing(zona(1));
    made.reshape(new Map([[1, readRings(square(5, 5))]]));
    // The old place, (0.5, 1.5), lies outside the new square, so the name goes to its middle. With
    // an offset, as below, it is simply shifted along: 5.5 + 1 = 6.5.
    expect(made.zones[0].labelPoint).toBe('POINT(5.5 5.5)');
    made.reshape(new Map([[1, readRings(square(6, 6))]]), { lat: 1, lng: 1 });
    expect(made.zones[0].labelPoint).toBe('POINT(6.5 6.5)');
  });

  // Expected are the zones that go and those that keep a smaller shape. Three corners still make a
  // shape and two don't, and then nothing is removed from any zone. Chosen corners of a zone that
  // can't be edited are passed over.
  it.each([
    ['one of four', ['1:0:1'], [[], [1]]],
    ['two of four', ['1:0:1', '1:0:2'], undefined],
    ['all of one and one of another', ['1:0:0', '1:0:1', '1:0:2', '1:0:3', '2:0:0'], [[1], [2]]],
    ['of somebody else’s zone', ['3:0:0'], [[], []]],
  ])('lose corners: %s', (_name, chosen, expected) => {
    const made = drawing();
    for (const vertex of chosen) made.vertices.add(vertex);
    const removal = made.withoutChosen();
    // Lets `undefined` through as it is, for the case that is refused as a whole.
    expect(removal && [removal.gone.map(({ idreg }) => idreg), [...removal.left.keys()]]).toEqual(expected);
  });
});
