/** How values are copied, merged and compared; every field has a default. */
export interface DeepMergeOptions {
  /** true: the result is a new structure; false: the target is changed in place and is the result. */
  mergeInNewInstance?: boolean;
  /** "combine" matches the rows of both lists by their key and keeps them all. */
  arrayMerge?: 'combine' | 'clone' | 'overwrite' | 'concat';
  arrayCombine?: ArrayCombine;
  copySourcePropertiesMissingOnTarget?: boolean;
  copyTargetPropertiesMissingOnSource?: boolean;
  supressTargetPropertiesMissingOnSource?: boolean;
  supressSourcePropertiesMissingOnTarget?: boolean;
  supressEqualProperties?: boolean;
  /** Who wins where both sides hold a value; "supress" drops what both hold. */
  propertyMerge?: 'merge' | 'preserve' | 'supress';
  /** What copied top-level functions see as `this`. */
  host?: unknown;
  customClone?: readonly CloneResolver[];
  customMerge?: readonly MergeResolver[];
  customIsDifferent?: readonly DifferenceResolver[];
  /** A member that one side lacks is compared as `undefined`; otherwise it makes them different. */
  missingIsUndefined?: boolean;
  isMergeableObject?: (value: unknown) => boolean;
}
export type ResolvedDeepMergeOptions = Required<DeepMergeOptions>;

/** Member names from the top value to the current one. */
export type Path = readonly string[];
type ArrayCombine = (
  target: unknown,
  source: readonly unknown[],
  options: ResolvedDeepMergeOptions,
  path: Path,
) => unknown[];

export type CloneHandler = (value: unknown, options: ResolvedDeepMergeOptions, path: Path) => unknown;
type MergeHandler = (
  target: unknown,
  source: unknown,
  options: ResolvedDeepMergeOptions,
  path: Path,
) => unknown;
type DifferenceHandler = (a: unknown, b: unknown, options: ResolvedDeepMergeOptions) => boolean;

/**
 * A hook looks at the values of one step and answers the function that takes charge of it, or nothing.
 * One that minds objects only, and no path, says so: it then costs nothing on lists of plain rows.
 */
type Resolver<Handler extends (...step: never[]) => unknown> = ((
  ...step: Parameters<Handler>
) => Handler | undefined) & { objectsOnly?: true };
export type CloneResolver = Resolver<CloneHandler>;
export type MergeResolver = Resolver<MergeHandler>;
export type DifferenceResolver = Resolver<DifferenceHandler>;
