/*
 * Checks PermissionTree by toggling nodes and comparing the names it would store. One table covers
 * edits by one person and a second covers edits that are joined with somebody else's. In both, the
 * expected names are also opened as a new tree, which must show the same selection. Single tests
 * then cover folders, mixed branches, dependent permissions and undo.
 */
import type { PermissionGrants, PermissionTreeNode } from './permission.model';
import { type PermissionNode, PermissionTree } from './permission-tree';

/**
 * A plain string is short for a node that has only a name.
 */
type Tree = (PermissionTreeNode | string)[];

const trips: Tree = [
  {
    name: 'trips',
    children: ['trips.edit', { name: 'trips.pay', children: ['trips.pay.card', 'trips.pay.cash'] }],
  },
  'users',
];
/**
 * Without "!" each of these is ordinary, so it holds until it or a name above it is denied. They
 * stand in the order in which the tree is walked, which lets the undo test compare its selection
 * with a slice of this list.
 */
const TRIPS = ['trips', 'trips.edit', 'trips.pay', 'trips.pay.card', 'trips.pay.cash', 'users'];

const vip: Tree = [{ name: 'vip', children: ['vip.gold', 'vip.silver'] }];
/**
 * The "!" makes the branch and both leaves opt-in: with nothing granted, none of them is selected.
 */
const VIP = ['vip!', 'vip.gold!', 'vip.silver!'];

/**
 * Grants given by a test replace the empty lists one by one, so naming only `denied` leaves
 * `granted` empty.
 */
function open(tree: Tree, availables: string[], grants: Partial<PermissionGrants> = {}) {
  return new PermissionTree({ tree, availables, permissions: { denied: [], granted: [], ...grants } });
}

/**
 * Lists a node before what is below it, at any depth, whether or not its branch is open.
 */
function all(nodes: readonly PermissionNode[]): PermissionNode[] {
  return nodes.flatMap((node) => [node, ...all(node.children)]);
}
/**
 * The name has to be in the built tree. One that was left out as unavailable gives undefined, on
 * which `toggle` would throw.
 */
const find = (tree: PermissionTree, name: string) => all(tree.nodes).find((node) => node.name === name)!;
const selected = (tree: PermissionTree) =>
  all(tree.nodes)
    .filter((node) => node.selected)
    .map(({ name }) => name);

describe('the tree of permissions', () => {
  // Columns: title, tree, available names, stored grants, names to toggle in turn, and the grants
  // expected. In the second row "trips" is denied and "trips.pay.card" comes back: "trips" can no
  // longer stay, as it would cover the card, so "trips.edit" and "trips.pay.cash" are denied in
  // its place.
  it.each<[string, Tree, string[], Partial<PermissionGrants>, string[], PermissionGrants]>([
    [
      'a withheld branch is its top name alone',
      trips,
      TRIPS,
      { denied: ['trips.edit'] },
      ['trips'],
      { denied: ['trips'], granted: [] },
    ],
    [
      'one permission back in a withheld branch names its neighbours',
      trips,
      TRIPS,
      { denied: ['trips'] },
      ['trips.pay.card'],
      { denied: ['trips.edit', 'trips.pay.cash'], granted: [] },
    ],
    [
      'the last one that goes takes its branch along',
      trips,
      TRIPS,
      { denied: ['trips.edit'] },
      ['trips.pay'],
      { denied: ['trips'], granted: [] },
    ],
    ['an opt-in one is granted', ['x'], ['x!'], {}, ['x'], { denied: [], granted: ['x'] }],
    [
      'and withdrawn without being denied',
      ['x'],
      ['x!'],
      { granted: ['x'] },
      ['x'],
      { denied: [], granted: [] },
    ],
    [
      'a given branch is its top name alone',
      vip,
      VIP,
      { granted: ['vip.gold'] },
      ['vip'],
      { denied: [], granted: ['vip'] },
    ],
    [
      'one opt-in permission never gives those beside it',
      vip,
      VIP,
      {},
      ['vip.gold'],
      { denied: [], granted: ['vip.gold'] },
    ],
    [
      'nor stays when the branch was given',
      vip,
      VIP,
      { granted: ['vip'] },
      ['vip.gold'],
      { denied: [], granted: ['vip.silver'] },
    ],
    [
      'a name that stands for a folder gives way to what is in it',
      [{ name: 'app', isFolder: true, children: ['app.a', 'app.b', 'app.c'] }],
      ['app.a', 'app.b', 'app.c'],
      { denied: ['app'] },
      ['app.b'],
      { denied: ['app.a', 'app.c'], granted: [] },
    ],
    [
      'names of elsewhere stay',
      ['x'],
      ['x'],
      { denied: ['y'], granted: ['z'] },
      ['x'],
      { denied: ['x', 'y'], granted: ['z'] },
    ],
  ])('%s', (_, items, availables, grants, toggled, expected) => {
    const tree = open(items, availables, grants);
    // Opening alone must not count as a change, although the constructor already works out the
    // grants anew.
    expect(tree.hasChanges).toBe(false);
    for (const name of toggled) tree.toggle(find(tree, name));
    expect(tree.grants).toEqual(expected);
    expect(tree.hasChanges).toBe(true);
    // What is stored shows the same when it is read again.
    expect(selected(open(items, availables, expected))).toEqual(selected(tree));
  });

  // After the toggled names comes what the other person has stored, then the joined result. In the
  // second row both sides touch "trips": they deny all of it while the card is given back here, so
  // only "trips.edit" and "trips.pay.cash" stay denied.
  it.each<
    [string, Tree, string[], Partial<PermissionGrants>, string[], Partial<PermissionGrants>, PermissionGrants]
  >([
    [
      'both withdraw something',
      trips,
      TRIPS,
      {},
      ['users'],
      { denied: ['trips.pay.card'] },
      { denied: ['trips.pay.card', 'users'], granted: [] },
    ],
    [
      'one withdraws a branch in which the other gives something back',
      trips,
      TRIPS,
      { denied: ['trips.pay.card'] },
      ['trips.pay.card'],
      { denied: ['trips'] },
      { denied: ['trips.edit', 'trips.pay.cash'], granted: [] },
    ],
    [
      'one gives a branch of which the other has withdrawn a part',
      vip,
      VIP,
      { granted: ['vip.gold'] },
      ['vip.silver'],
      {},
      { denied: [], granted: ['vip.silver'] },
    ],
    [
      'one gives back a branch that has been withdrawn',
      trips,
      TRIPS,
      { denied: ['trips'] },
      ['trips'],
      { denied: ['trips', 'users'] },
      { denied: ['users'], granted: [] },
    ],
  ])('two people change them: %s', (_, items, availables, stored, toggled, theirs, expected) => {
    const tree = open(items, availables, stored);
    for (const name of toggled) tree.toggle(find(tree, name));
    const permissions = { denied: [], granted: [], ...theirs };
    // `joined` takes their grants as the stored ones, so `hasChanges` below measures against them
    // and not against what this tree was opened with.
    const joined = tree.onNewest({ tree: items, availables, permissions });
    expect(joined.grants).toEqual(expected);
    expect(selected(joined)).toEqual(selected(open(items, availables, expected)));
    expect(joined.hasChanges).toBe(true);
  });

  // "gone" isn't available, so it disappears together with the "a" below it, and "empty" goes
  // because nothing is left in it. Only the "a" in "full" remains, one level down.
  it('shows what can be held, in folders that hold something', () => {
    const tree = open(
      [
        { name: 'full', isFolder: true, expanded: true, children: ['a', 'gone'] },
        { name: 'empty', isFolder: true, children: ['gone'] },
        { name: 'gone', children: ['a'] },
      ],
      ['a'],
    );
    expect(all(tree.nodes).map(({ name, level }) => [name, level])).toEqual([
      ['full', 0],
      ['a', 1],
    ]);
    // The constructor reverses the flag on the first level, so `expanded: true` in the description
    // arrives as closed.
    expect(tree.nodes[0].expanded).toBe(false);
  });

  // The denied card makes "trips.pay" mixed, and a mixed child makes "trips" mixed in turn. Both
  // become true again once the card is back.
  it('shows a branch whose permissions differ as neither', () => {
    const tree = open(trips, TRIPS, { denied: ['trips.pay.card'] });
    const states = () =>
      ['trips', 'trips.pay', 'trips.pay.cash'].map((name) => find(tree, name).selectedState);
    expect(states()).toEqual(['indeterminate', 'indeterminate', true]);
    tree.toggle(find(tree, 'trips.pay.card'));
    expect(states()).toEqual([true, true, true]);
  });

  // Dropping "get" takes "track" along, and losing "track" takes "map". When "get" returns,
  // "track" can be chosen but stays off, so "map" remains out of reach.
  it('lets go of what depends on a permission, and offers it again without giving it back', () => {
    const items: Tree = ['get', { name: 'track', dependsOn: 'get' }, { name: 'map', dependsOn: 'track' }];
    const tree = open(items, ['get', 'track', 'map']);
    const offered = () => tree.nodes.map(({ enabled }) => enabled);
    tree.toggle(tree.nodes[0]);
    expect([selected(tree), offered()]).toEqual([[], [true, false, false]]);
    tree.toggle(tree.nodes[0]);
    expect([selected(tree), offered()]).toEqual([['get'], [true, true, false]]);
  });

  // Only "get" is denied in store, yet "track" can't hold without it. The tree denies "track" as
  // well on opening, so there is something to save before anyone has toggled.
  it('mends a stored dependent without what it needs, which is a change', () => {
    const tree = open(['get', { name: 'track', dependsOn: 'get' }], ['get', 'track'], { denied: ['get'] });
    expect([tree.grants.denied, tree.hasChanges]).toEqual([['get', 'track'], true]);
  });

  // Releasing only ever deselects, so the repeated passes end even in a circle: "a" goes, "b"
  // follows, and the next pass finds nothing more.
  it('survives permissions that depend on each other', () => {
    const tree = open(
      [
        { name: 'a', dependsOn: 'b' },
        { name: 'b', dependsOn: 'a' },
      ],
      ['a', 'b'],
    );
    tree.toggle(tree.nodes[0]);
    expect(selected(tree)).toEqual([]);
  });

  // `saved` moves the point to which `undo` returns, so "users" stays denied and only the later
  // toggle of "trips" is taken back. The closed branches survive because `undo` rebuilds from the
  // present nodes.
  it('goes back to what was stored last, with the branches open as they are', () => {
    const tree = open(trips, TRIPS);
    tree.toggle(find(tree, 'users'));
    tree.saved();
    expect(tree.hasChanges).toBe(false);
    tree.toggle(find(tree, 'trips'));
    tree.expandAll(false);
    tree.undo();
    expect([tree.grants.denied, tree.hasChanges, tree.nodes[0].expanded]).toEqual([['users'], false, false]);
    expect(selected(tree)).toEqual(TRIPS.slice(0, -1));
  });
});
