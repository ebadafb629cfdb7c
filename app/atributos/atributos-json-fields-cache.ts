import type { ATTR_ENTIDAD } from '@core/constants/attributes';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import type { AtributosMode, FlotaIds } from './atributo.model';

/** The field definitions of a kind of entity, worked out once for each set of fleets. */
export class AtributosJsonFieldsCache {
  private readonly lists = new Map<string, JsonFieldDefinition[]>();

  set(
    entidad: ATTR_ENTIDAD,
    definitions: JsonFieldDefinition[],
    flotas?: FlotaIds,
    mode?: AtributosMode,
  ): JsonFieldDefinition[] {
    this.lists.set(keyOf(entidad, flotas, mode), definitions);
    return definitions;
  }

  get(entidad: ATTR_ENTIDAD, flotas?: FlotaIds, mode?: AtributosMode): JsonFieldDefinition[] | undefined {
    return this.lists.get(keyOf(entidad, flotas, mode));
  }

  delete(entidad: ATTR_ENTIDAD, flotas?: FlotaIds, mode?: AtributosMode): void {
    this.lists.delete(keyOf(entidad, flotas, mode));
  }

  clear(): void {
    this.lists.clear();
  }
}

/** With one fleet there is nothing to combine, so every mode shares its list. */
function keyOf(entidad: ATTR_ENTIDAD, flotas: FlotaIds, mode: AtributosMode = 'intersection'): string {
  if (flotas === null || flotas === undefined) return `${entidad}`;
  const ids = [...new Set([flotas].flat().map(Number))].sort((a, b) => a - b);
  return `${entidad}:${ids.join(',')}:${ids.length > 1 ? mode : 'single'}`;
}
