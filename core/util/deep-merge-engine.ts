/** How values are copied, merged and compared; every field has a default. */
export interface DeepMergeOptions {
  /** true: the result is a new structure; false: the target is changed in place and is the result. */
  mergeInNewInstance?: boolean;
  arrayMerge?: 'combine' | 'clone' | 'overwrite' | 'concat';
  arrayCombine?: ArrayCombine;
  copySourcePropertiesMissingOnTarget?: boolean;
  copyTargetPropertiesMissingOnSource?: boolean;
  supressTargetPropertiesMissingOnSource?: boolean;
  supressSourcePropertiesMissingOnTarget?: boolean;
  supressEqualProperties?: boolean;
  propertyMerge?: 'merge' | 'preserve' | 'supress';
  host?: unknown;
  customClone?: CloneResolver[];
  customMerge?: MergeResolver[];
  customIsDifferent?: DifferenceResolver[];
  isMergeableObject?: (value: unknown) => boolean;
}
export type ResolvedDeepMergeOptions = Required<DeepMergeOptions>;

export type Path = readonly string[];
export type ArrayCombine = (
  target: unknown,
  source: unknown[],
  options: ResolvedDeepMergeOptions,
  path: Path,
) => unknown[];

type CloneHandler = (value: unknown, options: ResolvedDeepMergeOptions, path: Path) => unknown;
type MergeHandler = (
  target: unknown,
  source: unknown,
  options: ResolvedDeepMergeOptions,
  path: Path,
) => unknown;
type DifferenceHandler = (a: unknown, b: unknown, options: ResolvedDeepMergeOptions) => boolean;

/** A hook looks at the values of one step and answers the function that takes charge of it, or nothing. */
export type CloneResolver = (...step: Parameters<CloneHandler>) => CloneHandler | undefined;
export type MergeResolver = (...step: Parameters<MergeHandler>) => MergeHandler | undefined;
export type DifferenceResolver = (...step: Parameters<DifferenceHandler>) => DifferenceHandler | undefined;
