/*
 * Copies, merges and compares values member by member through one Operation, which holds the
 * resolved options and a record of the clones made and pairs compared so far. A merge walks the
 * source over the target by recursion and hands members that only one side holds to the copying
 * half, which works through a list of pending copies instead. The record travels inside the
 * options under a symbol, so an operation started with those same options, for instance by a hook,
 * goes on with the same clones. The host option changes while a record is merged and is put back
 * afterwards, so that copied functions are bound to the record being built.
 */
import type { CloneHandler, DeepMergeOptions, Path, ResolvedDeepMergeOptions } from './deep-types';
import { type AnyFunction, bindTo } from './functions';
import { type RowId, rowKey } from './rows';
import { copyMembers, isMember, memberNames } from './safe-members';
import { isObject, specialKind, valueKind } from './value-kinds';

/** What one operation has met so far: it ends cycles, and keeps shared objects shared. */
interface Traversal {
  clones: Map<object, unknown>;
  comparisons: Map<object, Set<object>>;
}
/**
 * A symbol keeps the state apart from the named options, and it is not exported, so other modules
 * cannot name the key.
 */
const TRAVERSAL = Symbol('traversal');
type RunningOptions = ResolvedDeepMergeOptions & { [TRAVERSAL]?: Traversal };

type Members = Record<PropertyKey, unknown>;
/** Copies whose members are still those of the source. */
type Work = [copy: Members, path: Path][];

const DEFAULTS: ResolvedDeepMergeOptions = {
  mergeInNewInstance: true,
  arrayMerge: 'combine',
  arrayCombine: combineArrays,
  copySourcePropertiesMissingOnTarget: true,
  copyTargetPropertiesMissingOnSource: true,
  supressTargetPropertiesMissingOnSource: false,
  supressSourcePropertiesMissingOnTarget: false,
  supressEqualProperties: false,
  propertyMerge: 'merge',
  host: undefined,
  customClone: [],
  customMerge: [],
  customIsDifferent: [],
  missingIsUndefined: false,
  isMergeableObject: (value) => !!value && typeof value === 'object' && valueKind(value) !== 'special',
};

/** The options with every default filled in; inside an operation they go on carrying its state. */
export function resolveDeepMergeOptions(options: DeepMergeOptions = {}): ResolvedDeepMergeOptions {
  // A new object for each operation: the host changes made while merging do not reach the options
  // the caller passed in.
  const resolved: RunningOptions = { ...DEFAULTS };
  // Reflect.ownKeys also lists symbols, which is how the TRAVERSAL entry comes along; Object.keys
  // would lose it and with it the clones already made.
  for (const name of Reflect.ownKeys(options) as (keyof DeepMergeOptions)[]) {
    // An option given as undefined counts as not given, so { arrayMerge: undefined } still means
    // 'combine'. A plain spread would overwrite the default.
    if (options[name] !== undefined) Object.assign(resolved, { [name]: options[name] });
  }
  return resolved;
}

/** The union of two lists: rows with the same key are merged, plain values stand once, nothing is lost. */
export function combineArrays(
  target: unknown,
  source: readonly unknown[],
  options?: DeepMergeOptions,
  path: Path = [],
): unknown[] {
  return new Operation(options).combine(Array.isArray(target) ? target : [], source, path);
}

/** One copy, merge or comparison, with everything it has met on its way. */
export class Operation {
  private readonly options: RunningOptions;
  private readonly traversal: Traversal;
  /** Hooks that look at more than objects take part in every single value. */
  private readonly hooksSeeAll: boolean;
  /**
   * When this holds, memberRule has nothing to decide and the merge tests no member.
   */
  private readonly keepsAll: boolean;
  /** No hook and no option touches plain values: the source's simply hold. */
  private readonly plain: boolean;

  constructor(options?: DeepMergeOptions) {
    this.options = resolveDeepMergeOptions(options);
    // A nested operation finds the maps of the outer one here and shares them; an outermost one
    // starts with empty maps.
    this.traversal = this.options[TRAVERSAL] ??= { clones: new Map(), comparisons: new Map() };
    const o = this.options;
    // A single hook without objectsOnly is enough to send plain values to the hooks and to have
    // paths written.
    this.hooksSeeAll = [...o.customClone, ...o.customMerge].some((hook) => !hook.objectsOnly);
    this.keepsAll =
      o.copySourcePropertiesMissingOnTarget &&
      o.copyTargetPropertiesMissingOnSource &&
      !o.supressSourcePropertiesMissingOnTarget &&
      !o.supressTargetPropertiesMissingOnSource &&
      !o.supressEqualProperties &&
      o.propertyMerge !== 'supress';
    this.plain = this.keepsAll && o.propertyMerge === 'merge' && !this.hooksSeeAll;
  }

  /**
   * The first hook that answers a handler decides alone, even for identical values; the built-in
   * rules come after. These use ===, so NaN differs from itself, and two functions are equal only
   * when they are the same one.
   */
  differ(a: unknown, b: unknown): boolean {
    // Hooks for objects are passed over only when neither side is an object; an object against a
    // plain value is still shown to them.
    const plain = !isObject(a) && !isObject(b);
    for (const hook of this.options.customIsDifferent) {
      const handler = plain && hook.objectsOnly ? undefined : hook(a, b, this.options);
      if (handler) return handler(a, b, this.options);
    }
    if (a === b) return false;
    if (!isObject(a) || !isObject(b)) return true;
    const kind = valueKind(a);
    if (kind !== valueKind(b) || kind === 'function') return true;
    if (kind === 'special') {
      const special = specialKind(a);
      return special !== specialKind(b) || !special?.equal(a, b);
    }
    // The pair has to be noted before its members are compared, or a record that holds itself
    // would recurse without end. Assuming equality costs nothing, since the first real difference
    // ends the whole comparison.
    if (this.haveMet(a, b)) return false;
    if (Array.isArray(a) && Array.isArray(b)) {
      return a.length !== b.length || a.some((item, i) => this.differ(item, b[i]));
    }
    return this.membersDiffer(a as Members, b as Members);
  }

  private membersDiffer(a: Members, b: Members): boolean {
    const names = memberNames(a);
    // For { a: 1 } against { a: 1, b: undefined } this way compares b as undefined with undefined
    // and finds no difference; the strict way below sees one name against two and answers true.
    if (this.options.missingIsUndefined) {
      const isOnlyHere = (name: keyof Members) => !Object.hasOwn(a, name);
      const others = memberNames(b).filter(isOnlyHere);
      return [...names, ...others].some((name) => this.differ(a[name], b[name]));
    }
    // Equal counts, together with each name of a being present on b, prove that both hold the same
    // names, so b needs no walk of its own.
    return (
      names.length !== memberNames(b).length ||
      names.some((name) => !Object.hasOwn(b, name) || this.differ(a[name], b[name]))
    );
  }

  /** A pair met again inside its own comparison is equal so far; this ends cycles. */
  private haveMet(a: object, b: object): boolean {
    const { comparisons } = this.traversal;
    const others = comparisons.get(a);
    if (others?.has(b)) return true;
    if (others) others.add(b);
    else comparisons.set(a, new Set([b]));
    return false;
  }

  /** Walks by a list of work left, so that no depth is too deep. */
  clone(value: unknown, path: Path): unknown {
    const work: Work = [];
    const top = this.cloneOne(value, this.options.host, path, work);
    // New copies are pushed while the list is worked off, and it ends because cloneOne adds
    // nothing for an object it already knows.
    for (let next = work.pop(); next; next = work.pop()) {
      const [copy, at] = next;
      // The names come from the copy, whose object members still point into the source until they
      // are replaced here. Plain members already hold their final value.
      for (const name of [...Object.keys(copy), ...Object.getOwnPropertySymbols(copy)]) {
        const member = copy[name];
        if (isObject(member)) copy[name] = this.cloneOne(member, copy, this.enter(at, name), work);
      }
    }
    return top;
  }

  /** The copy of one value; what it holds is left as work. */
  private cloneOne(value: unknown, owner: unknown, path: Path, work: Work): unknown {
    if (!isObject(value)) return value;
    // The owner is the copy that holds the function, so a method reads the copy's members.
    // Functions are not noted in clones, because the same one may sit in several owners.
    if (typeof value === 'function') return bindTo(value as AnyFunction, owner);
    const { clones } = this.traversal;
    // Asking with has, not by the value, also respects a handler that answered undefined.
    if (clones.has(value)) return clones.get(value);
    const special = specialKind(value);
    if (special) return special.copy(value);

    const handler = this.cloneHook(value, path);
    const copy = handler
      ? handler(value, this.options, path)
      : valueKind(value) === 'array'
        ? (value as unknown[]).slice()
        : copyMembers(value);
    // Noted before the members are worked off: a member that leads back to this value then finds
    // the copy and the cycle closes.
    clones.set(value, copy);
    // What a handler returns is taken as finished, and its members are not walked. Other copies
    // are still shallow and must be queued.
    if (!handler) work.push([copy as Members, path]);
    return copy;
  }

  /**
   * Hooks are asked in order and the first handler wins, so an earlier hook hides later ones.
   */
  private cloneHook(value: unknown, path: Path): CloneHandler | undefined {
    for (const hook of this.options.customClone) {
      const handler = hook(value, this.options, path);
      if (handler) return handler;
    }
    return undefined;
  }

  /** The path is written only for hooks that read it. */
  private enter(path: Path, name: PropertyKey): Path {
    // Each step makes a new list, because paths waiting in the work list must not change. Without
    // a hook that reads paths, the starting path is passed on as it is.
    return this.hooksSeeAll ? [...path, String(name)] : path;
  }

  /** A copy made while merging: here hooks have a say in values of every kind. */
  private copy(value: unknown, path: Path): unknown {
    if (!isObject(value) && !this.hooksSeeAll) return value;
    const kind = valueKind(value);
    // Records and arrays meet the hooks inside cloneOne; asking here too would call them twice.
    // Plain values, functions and special kinds leave cloneOne before its hooks, so this is their
    // only chance.
    const handler = kind === 'record' || kind === 'array' ? undefined : this.cloneHook(value, path);
    return handler ? handler(value, this.options, path) : this.clone(value, path);
  }

  /**
   * Two records are merged by member, two arrays by arrayMerge, and for the rest one side wins:
   * the source, or the target under 'preserve'. Merge hooks are asked only for two records.
   */
  merge(target: unknown, source: unknown, path: Path): unknown {
    const { mergeInNewInstance, propertyMerge, customMerge } = this.options;
    const preserve = propertyMerge === 'preserve';
    if (!isObject(source) && !preserve && !this.hooksSeeAll) return source;

    const kind = valueKind(source);
    if (kind === 'record' && valueKind(target) === kind) {
      for (const hook of customMerge) {
        const handler = hook(target, source, this.options, path);
        if (handler) return handler(target, source, this.options, path);
      }
      return this.mergeRecords(target as Members, source as Members, path);
    }
    if (Array.isArray(source) && Array.isArray(target) && !preserve) {
      const merged = this.mergeArrays(target, source, path);
      // In place the target list itself is the answer, whichever list mergeArrays hands back.
      return mergeInNewInstance ? merged : target;
    }
    if (!preserve) return this.copy(source, path);
    return mergeInNewInstance ? this.copy(target, path) : target;
  }

  private mergeRecords(target: Members, source: Members, path: Path): unknown {
    const { options, plain } = this;
    const { clones } = this.traversal;
    const fresh = options.mergeInNewInstance;
    const known = clones.get(source);
    if (known !== undefined && (fresh || known !== target)) return known;

    const mergeable = options.isMergeableObject(target);
    // A new result starts as a shallow copy of the target, whose object members the loops below
    // replace. A target that is not mergeable gives nothing, so only source members fill the empty
    // record.
    const result = !fresh ? target : mergeable ? copyMembers(target) : {};
    // This must stand before the loops, so that a source holding itself finds the result instead
    // of being copied a second time.
    clones.set(source, result);
    if (fresh && mergeable) clones.set(target, result);
    const { host } = options;
    // Functions copied straight into this record are bound through options.host. The previous host
    // returns at the end, as the enclosing record may have more functions to bind.
    options.host = result;

    const keeps = this.memberRule(target, source);
    const dropped: string[] = [];
    // In place and with no rule, the target's own members simply stay, so the loop is needed only
    // for copying or dropping.
    if (mergeable && (fresh || keeps)) {
      for (const name in target) {
        if (!isMember(target, name)) continue;
        // Plain members came along with copyMembers, or never left the target, and no rule can
        // drop them here.
        if (plain && !isObject(target[name])) continue;
        const onSource = Object.hasOwn(source, name);
        if (keeps && !keeps(name, onSource, 'target')) dropped.push(name);
        else if (fresh && !onSource) result[name] = this.copy(target[name], this.enter(path, name));
      }
    }
    for (const name in source) {
      if (!isMember(source, name)) continue;
      const value = source[name];
      if (plain && !isObject(value)) {
        result[name] = value;
        continue;
      }
      // Members of a target that is not mergeable count as absent, so the source value is copied,
      // not merged.
      const onTarget = mergeable && Object.hasOwn(target, name);
      if (keeps && !keeps(name, onTarget, 'source')) continue;
      const at = this.enter(path, name);
      result[name] = onTarget ? this.merge(target[name], value, at) : this.copy(value, at);
    }
    // Deleting waits for the source loop because in place the result is the target. With
    // 'supress', { a: 1, b: 2 } and { b: 3, c: 4 } should give { a: 1, c: 4 }; had b gone earlier,
    // the source loop would take its b for a lone member and bring 3 in.
    for (const name of dropped) delete result[name];

    options.host = host;
    return result;
  }

  /** Which members stay in the merged record, by which sides hold them; nothing when all of them do. */
  private memberRule(target: Members, source: Members) {
    if (this.keepsAll) return undefined;
    const { options } = this;
    const shared = options.propertyMerge !== 'supress';
    const alone = {
      target: options.copyTargetPropertiesMissingOnSource && !options.supressTargetPropertiesMissingOnSource,
      source: options.copySourcePropertiesMissingOnTarget && !options.supressSourcePropertiesMissingOnTarget,
    };
    // A lone member goes if its copy option is off or its supress option is on. The comparison,
    // which walks deep, runs only for members that passed this first test.
    return (name: string, onBoth: boolean, side: 'target' | 'source') =>
      (onBoth ? shared : alone[side]) &&
      !(options.supressEqualProperties && this.equal(target, source, name));
  }

  private equal(target: Members, source: Members, name: string): boolean {
    // Pairs met in an earlier comparison may have been found different: each one starts anew.
    this.traversal.comparisons.clear();
    return !this.differ(target[name], source[name]);
  }

  private mergeArrays(target: unknown[], source: unknown[], path: Path): unknown[] | undefined {
    const { arrayMerge, arrayCombine, mergeInNewInstance } = this.options;
    // The built-in way copies and matches by itself, so it gets the raw lists. A custom
    // arrayCombine receives items already copied.
    if (arrayMerge === 'combine' && arrayCombine === combineArrays) return this.combine(target, source, path);

    const copies = this.copyItems(source, path);
    const result = mergeInNewInstance ? this.copyItems(target, path) : target;
    switch (arrayMerge) {
      case 'combine':
        return arrayCombine(result, copies, this.options, path);
      case 'overwrite':
        copies.forEach((copy, i) => (result[i] = copy));
        return result;
      case 'clone':
      case 'concat':
        // The copies sit in a list of their own, so emptying the target loses nothing even when
        // both sides are the same list.
        if (arrayMerge === 'clone') result.length = 0;
        for (const copy of copies) result.push(copy);
        return result;
      default:
        return undefined;
    }
  }

  private copyItems(items: readonly unknown[], path: Path): unknown[] {
    return items.map((item, i) => this.copy(item, this.enter(path, i)));
  }

  /**
   * Rows of the source are merged into the row with their key or appended. With keys 1 and 2
   * against 2 and 3, row 2 is merged at position 1 and row 3 lands at position 2. Rows without a
   * key are always appended, and functions in the source are left out.
   */
  combine(target: unknown[], source: readonly unknown[], path: Path): unknown[] {
    const fresh = this.options.mergeInNewInstance;
    const result = fresh ? target.slice() : target;
    /** Whether the item at a position has been made anew. */
    const made: boolean[] = [];
    const positions = rowPositions(result);
    const plain = new Set(result.filter((item) => !isObject(item)));
    source.forEach((item, i) => {
      const at = this.enter(path, i);
      if (!isObject(item)) {
        // Undefined and symbols are left out, and a value already there is not repeated: [1, 2]
        // with [2, 3] gives [1, 2, 3]. Null is exempt, so [null] with [null] gives two.
        if (item === undefined || typeof item === 'symbol' || (item !== null && plain.has(item))) return;
        plain.add(item);
        result.push(this.copy(item, at));
      } else if (typeof item !== 'function') {
        const key = ownRowKey(item);
        const position = key === undefined ? undefined : positions.get(key);
        if (position !== undefined) {
          made[position] = true;
          // A source row already copied elsewhere is known to mergeRecords, which would answer
          // that copy and leave out the row standing here. Handing over the copy itself lets the
          // two be merged.
          result[position] = this.merge(result[position], this.traversal.clones.get(item) ?? item, at);
        } else {
          // The length before the push is the position the row will take. Noting it merges a later
          // source row of the same key into this one.
          if (key !== undefined) positions.set(key, result.length);
          result.push(this.copy(item, at));
        }
      }
    });
    // Only target rows that met no partner are still the originals. Merged ones were made anew by
    // merge, and copying them again would be wasted work.
    for (let i = 0; fresh && i < target.length; i++) {
      if (!made[i]) result[i] = this.copy(result[i], this.enter(path, i));
    }
    return result;
  }
}

function ownRowKey(item: unknown): RowId | null | undefined {
  return isObject(item) && Object.hasOwn(item, 'idreg') ? rowKey(item) : undefined;
}

/** Where each row stands; the first one of a key counts. */
function rowPositions(items: readonly unknown[]): Map<RowId | null, number> {
  const positions = new Map<RowId | null, number>();
  items.forEach((item, i) => {
    const key = Array.isArray(item) ? undefined : ownRowKey(item);
    if (key !== undefined && !positions.has(key)) positions.set(key, i);
  });
  return positions;
}
