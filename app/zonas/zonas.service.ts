import { inject, Injectable } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import type { RequestOptions } from '@core/entity/abstract-model.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { ApiSearchClause } from '@core/entity/clauses';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import type { EntityRow } from '@core/entity/entity-schema';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { type Observable, Subject } from 'rxjs';
import {
  type SummarizedRegla,
  summarizeZonaRegla,
  type ZonaReglaSummaryOptions,
  type ZonaReglaSummaryToken,
} from './regla-resumen';
import { type Zona, zonaTipoIcon } from './zona.model';
import { ZonasCache } from './zonas-cache';
import { zonasSchema } from './zonas.schema';

/**
 * The zones of the map. Screens that only name them or draw them take them from a catalogue that lasts until the
 * next sign-in; whoever changes them works on the rows of a query.
 */
@Injectable({ providedIn: 'root' })
export class ZonasService extends AppEntityService {
  override readonly schema = zonasSchema;
  readonly cacheCleared = new Subject<void>();
  readonly zonasInitializedSubject = new Subject<void>();

  private readonly cache = new ZonasCache();
  /** An answer to a question of an earlier version is not for the catalogue. */
  private version = 0;
  private catalogue?: Promise<Zona[]>;

  constructor() {
    super();
    const { validated, silentlyRefreshedToken } = inject(AuthService);
    this.subscriptions.push(
      validated.subscribe(() => this.clearZonasCache()),
      silentlyRefreshedToken.subscribe(() => this.clearZonasCache()),
    );
  }

  override async request<R extends object = EntityRow>(
    query: EntityQuery<R>,
    options?: RequestOptions,
  ): Promise<R[]> {
    try {
      return await super.request(query, options);
    } finally {
      this.zonasInitializedSubject.next();
    }
  }

  /** Answers the saved rows in the order in which they were sent. */
  saveZones(zones: readonly Zona[], idFlota?: number | null): Observable<Zona[]> {
    return this.api.post(`zonas${idFlota ? `?idFlota=${idFlota}` : ''}`, zones);
  }

  /** The first one comes to lie on top. */
  reorderZones(zoneIds: readonly number[], idFlota: number): Observable<Zona[]> {
    return this.api.post(`zonas.reorder?idFlota=${idFlota}`, { zoneIds });
  }

  // The catalogue

  requestZonas(): Promise<Zona[]> {
    return (this.catalogue ??= this.readCatalogue());
  }

  private async readCatalogue(): Promise<Zona[]> {
    const { version } = this;
    try {
      const answer = await firstValue(this.api.get<Zona[]>('zonas'));
      const rows = Array.isArray(answer) ? answer : [];
      if (version !== this.version) return rows;
      this.cache.replace(rows);
      // Without network there was no answer at all: the next one asks again.
      if (answer === NO_VALUE) this.catalogue = undefined;
      return this.cache.getAll();
    } catch (error) {
      if (version === this.version) this.catalogue = undefined;
      throw error;
    }
  }

  getZona(id: unknown): Zona | undefined {
    return this.cache.get(id);
  }
  getZonas(): Zona[] {
    return this.cache.getAll();
  }

  clearZonasCache(): void {
    this.forget();
    this.cacheCleared.next();
  }

  override clearCache(): Promise<true> {
    this.forget();
    return super.clearCache();
  }

  private forget() {
    this.version++;
    this.catalogue = undefined;
    this.cache.clear();
  }

  // Zones to draw

  /** Those of everybody and the fleet's own; without a fleet all that the user may see. */
  getFleetMapContext(idFlota?: number | string | null): Promise<Zona[]> {
    const id = Number(idFlota);
    if (!(id > 0)) return this.read('situacion-flota-zonas-authorized');
    return this.read(`situacion-flota-zonas-${id}`, id, ofFleet(id));
  }

  /** What surrounds the zone that is being edited. */
  getEditorContext(idZona: number, idFlota?: number | null): Promise<Zona[]> {
    const others: ApiSearchClause = { AND: [['idreg', '<>', idZona], ofFleet(idFlota ?? null)] };
    return this.read(`zona-editor-context-${idZona}-${idFlota ?? null}`, idFlota, others);
  }

  private async read(key: string, idFlota?: number | null, search?: ApiSearchClause): Promise<Zona[]> {
    // A query of its own: the rows that somebody edits are not these.
    const query = new EntityQuery(new EntityModel(zonasSchema, this.translate), key);
    const rows = await firstValue(this.getRows(query, { host: { idFlota }, search, paginate: false }));
    return rows === NO_VALUE ? [] : rows;
  }

  getZonaReglaSummaryTokens(
    rule: SummarizedRegla,
    options: ZonaReglaSummaryOptions = {},
  ): ZonaReglaSummaryToken[] {
    return summarizeZonaRegla(rule, options, (key) => this.translate.instant(key) as string);
  }

  zonaTipoIcon(tipo?: number | null): string | undefined {
    return zonaTipoIcon(tipo);
  }
}

const ofFleet = (id: number | null): ApiSearchClause => ({
  OR: [
    ['idFlota', 'is', null],
    ['idFlota', '=', id],
  ],
});
