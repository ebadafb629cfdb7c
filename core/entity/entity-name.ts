import type { EntityNames } from './entity-schema';

/** Whatever names an entity: a text, its names, a model, a schema, or what holds a model (a query, a page). */
export type EntityNameSource =
  string | EntityNames | { name: EntityNames | string } | { model: { name: EntityNames } } | null | undefined;

export const EntityName = {
  resolve(value: EntityNameSource): EntityNames | undefined {
    if (!value) return undefined;
    if (typeof value === 'string') {
      return { singular: value.endsWith('s') ? value.slice(0, -1) : value, plural: value };
    }
    if ('name' in value) return EntityName.resolve(value.name);
    if ('plural' in value) return { singular: value.singular, plural: value.plural };
    return EntityName.resolve(value.model);
  },

  plural: (value: EntityNameSource) => EntityName.resolve(value)?.plural,
  singular: (value: EntityNameSource) => EntityName.resolve(value)?.singular,

  /** "Optimistic": one of the two names is the same; "Pessimistic": both are. */
  equals(
    a: EntityNameSource,
    b: EntityNameSource,
    mode: 'Optimistic' | 'Pessimistic' = 'Optimistic',
  ): boolean {
    const [one, other] = [a, b].map((value) =>
      typeof value === 'string' ? { singular: value, plural: value } : EntityName.resolve(value),
    );
    if (!one || !other) return false;
    const singular = one.singular === other.singular;
    const plural = one.plural === other.plural;
    return mode === 'Optimistic' ? singular || plural : singular && plural;
  },
};
