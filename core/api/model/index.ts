/**
 * The definitions that everything around the back-end's interface shares, for use outside the console too. Inside,
 * import the file itself.
 */
export * from './decompose-url';
export * from './error-codes';
export * from './errors';
export * from './search-clause-guards';
export { ApiEntity } from '../../entity/api-entity';
export { EntityName } from '../../entity/entity-name';
export { AliasName, sanitizePropertyName } from '../../entity/names';
export { isOrderByDirectionType, normalizeDirection, resolveDirection } from '../../entity/order';
export { findRowIndex } from '../../util/rows';
