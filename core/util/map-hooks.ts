/*
 * Each hook looks at its values first and answers either a function that does the work or
 * undefined when no object of the maps library is involved. Copies go through `copyMapValue`, so
 * places and sizes come out new while maps and layers come back as the same instance.
 */
import { deepClone, isDifferent } from './deep-merge-engine';
import type { CloneResolver, DeepMergeOptions, DifferenceResolver, MergeResolver } from './deep-types';
import { type MapValue, copyMapValue, mapObjectType } from './map-values';

/** How objects of the maps library take part in copying, merging and comparing: maps and layers are shared. */

export const mapsObjectsCustomClone: CloneResolver = (value) =>
  mapObjectType(value) ? cloneMapObject : undefined;
mapsObjectsCustomClone.objectsOnly = true;

function cloneMapObject(value: unknown): unknown {
  if (!mapObjectType(value)) throw new Error('Unexpected value for custom clone.');
  return copyMapValue(value);
}

export const mapsObjectsCustomIsDifferent: DifferenceResolver = (a, b) =>
  mapObjectType(a) && mapObjectType(b) ? mapObjectsDiffer : undefined;
mapsObjectsCustomIsDifferent.objectsOnly = true;

function mapObjectsDiffer(a: unknown, b: unknown, options: DeepMergeOptions): boolean {
  const { equals } = b as Partial<MapValue>;
  // An object without `equals` goes back to the general comparison; the emptied list of hooks
  // keeps this one from being chosen again without end.
  if (!equals) return isDifferent(a, b, { ...options, customIsDifferent: [] });
  return mapObjectType(a) !== mapObjectType(b) || !equals.call(b, a);
}

export const mapsObjectsCustomMerge: MergeResolver = (target, source) =>
  mapObjectType(target) || mapObjectType(source) ? mergeMapObjects : undefined;
mapsObjectsCustomMerge.objectsOnly = true;

function mergeMapObjects(target: unknown, source: unknown, options: DeepMergeOptions): unknown {
  const preserve = options.propertyMerge === 'preserve';
  // With "preserve" the target wins: itself when merging in place, a copy when a new instance is
  // wanted. Otherwise the source wins, even if only the target is a map object.
  if (preserve && !options.mergeInNewInstance) return target;
  const winner = preserve ? target : source;
  return mapObjectType(winner) ? copyMapValue(winner) : deepClone(winner);
}
