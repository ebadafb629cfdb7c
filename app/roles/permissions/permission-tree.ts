import type { PermissionGrants, PermissionsResponse, PermissionTreeNode } from './permission.model';

export interface PermissionNode extends PermissionTreeNode {
  isFolder: boolean;
  expanded: boolean;
  children: PermissionNode[];
  parent?: PermissionNode;
  level: number;
  selected: boolean;
  /** Of a branch whose nodes differ: neither. */
  selectedState: boolean | 'indeterminate';
  /** What it depends on is selected. */
  enabled: boolean;
}

/**
 * The permissions that a role or user may hold, as a tree of checks. An ordinary one holds unless its name, or one
 * above it, is denied; an opt-in one only when its name, or one above it, is granted. So a whole branch is withheld
 * or given by its top name alone.
 */
export class PermissionTree {
  nodes: PermissionNode[];
  grants: PermissionGrants;
  private pristine: PermissionGrants;
  private readonly availables: ReadonlySet<string>;

  constructor({ availables, permissions, tree }: Omit<PermissionsResponse, 'role'>) {
    this.availables = new Set(availables);
    this.pristine = this.grants = sorted(permissions);
    this.nodes = this.build(tree);
    // Where the server says nothing, the first level is open.
    for (const node of this.nodes) node.expanded = !node.expanded;
    this.settle();
  }

  get hasChanges(): boolean {
    const { denied, granted } = this.pristine;
    return !isSame(denied, this.grants.denied) || !isSame(granted, this.grants.granted);
  }

  /** Selects or deselects the node with all below it. */
  toggle(node: PermissionNode): void {
    this.change(node, !node.selected);
    this.settle();
  }

  /** These grants are stored. */
  saved(grants = this.grants): void {
    this.pristine = grants;
  }

  /** What somebody else has stored meanwhile, with each permission that was changed here. */
  onNewest(newest: Omit<PermissionsResponse, 'role'>): PermissionTree {
    const stored = new PermissionTree({
      availables: [...this.availables],
      permissions: this.pristine,
      tree: this.nodes,
    });
    const [before, mine] = [stored, this].map(
      ({ nodes }) => new Map(flatten(nodes).map((one) => [one.name, one])),
    );
    const tree = new PermissionTree(newest);
    // From the leaves up: a branch is held for what is left in it.
    for (const node of flatten(tree.nodes).reverse()) {
      const { expanded, selected } = mine.get(node.name) ?? node;
      node.expanded = expanded;
      if (node.isFolder || selected === (before.get(node.name) ?? node).selected) continue;
      if (!node.children.length) tree.change(node, selected);
      else if (tree.isOptIn(node)) node.selected = selected && tree.isStillHeld(node);
      else node.selected = selected || tree.isStillHeld(node);
    }
    tree.settle();
    tree.nodes = tree.build(tree.nodes);
    return tree;
  }

  undo(): void {
    this.grants = this.pristine;
    this.nodes = this.build(this.nodes);
    this.settle();
  }

  expandAll(expanded: boolean): void {
    for (const node of flatten(this.nodes)) if (node.children.length) node.expanded = expanded;
  }

  private isOptIn({ name }: PermissionTreeNode): boolean {
    return this.availables.has(`${name}!`);
  }

  /** What the role or user can't hold is left out, and so are folders with nothing in them. */
  private build(items: readonly (PermissionTreeNode | string)[], parent?: PermissionNode): PermissionNode[] {
    const nodes: PermissionNode[] = [];
    for (const item of items) {
      const given: PermissionTreeNode = typeof item === 'string' ? { name: item } : item;
      const { name, isFolder = false, expanded = false } = given;
      if (!isFolder && !this.availables.has(name) && !this.isOptIn(given)) continue;
      const selected = this.isHeld(given);
      const node: PermissionNode = {
        ...given,
        isFolder,
        expanded,
        parent,
        selected,
        selectedState: selected,
        enabled: true,
        children: [],
        level: parent ? parent.level + 1 : 0,
      };
      node.children = this.build(given.children ?? [], node);
      if (isFolder) {
        if (!node.children.length) continue;
        node.selected = node.children.some(({ selectedState }) => selectedState !== false);
      }
      judge(node);
      nodes.push(node);
    }
    return nodes;
  }

  private isHeld(item: PermissionTreeNode): boolean {
    const { denied, granted } = this.grants;
    const within = (names: readonly string[]) => names.some((name) => covers(name, item.name));
    return this.isOptIn(item) ? within(granted) : !within(denied);
  }

  private change(node: PermissionNode, selected: boolean) {
    for (const one of flatten([node])) one.selected = one.selectedState = selected;
    for (let above = node.parent; above; above = above.parent) {
      if (!selected) above.selected &&= this.isStillHeld(above);
      // An opt-in name would give everything below it, not only what was selected.
      else if (!this.isOptIn(above)) above.selected = true;
      judge(above);
    }
  }

  /** Something below it is; of an opt-in one all that its name gives. */
  private isStillHeld(node: PermissionNode): boolean {
    return this.isOptIn(node)
      ? flatten(node.children).every((below) => below.selected || !this.isOptIn(below))
      : node.children.some(({ selectedState }) => selectedState !== false);
  }

  private settle() {
    while (this.releaseDependents(this.nodes));
    this.record();
  }

  /** Deselects what depends on a sibling that isn't selected; answers whether there was any. */
  private releaseDependents(siblings: readonly PermissionNode[]): boolean {
    let released = false;
    for (const node of siblings) {
      const needed = siblings.find(({ name }) => name === node.dependsOn);
      node.enabled = !needed || needed.selected;
      if (!node.enabled && node.selected) {
        this.change(node, false);
        released = true;
      }
      released = this.releaseDependents(node.children) || released;
    }
    return released;
  }

  private record() {
    const permissions = flatten(this.nodes).filter(({ isFolder }) => !isFolder);
    const names = (optIn: boolean, selected: boolean) =>
      permissions
        .filter((node) => this.isOptIn(node) === optIn && node.selected === selected)
        .map(({ name }) => name);
    this.grants = {
      denied: rewrite(this.pristine.denied, names(false, false), names(false, true)),
      granted: rewrite(this.pristine.granted, names(true, true), names(true, false)),
    };
  }
}

/**
 * A list of names that covers all of `inside` and none of `outside`. What the list held before stays, also names
 * that this tree doesn't know.
 */
function rewrite(before: readonly string[], inside: readonly string[], outside: readonly string[]): string[] {
  const held = before.filter((name) => !outside.some((other) => covers(name, other)));
  const missing = inside.filter((name) => !held.some((other) => covers(other, name)));
  const tops = missing.filter((name) => !missing.some((other) => other !== name && covers(other, name)));
  return [...held.filter((name) => !tops.some((top) => covers(top, name))), ...tops].sort();
}

const covers = (name: string, other: string) => other === name || other.startsWith(`${name}.`);

function judge(node: PermissionNode): void {
  const { children, selected } = node;
  const agree = children.every((child) => child.selectedState === selected);
  node.selectedState = agree ? selected : 'indeterminate';
}

const flatten = (nodes: readonly PermissionNode[]): PermissionNode[] =>
  nodes.flatMap((node) => [node, ...flatten(node.children)]);

const sorted = ({ denied, granted }: PermissionGrants): PermissionGrants => ({
  denied: [...denied].sort(),
  granted: [...granted].sort(),
});

const isSame = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((name, place) => name === b[place]);
