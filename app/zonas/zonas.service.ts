import { inject, Injectable } from '@angular/core';
import { answered, isUncertain } from '@core/api/api-error';
import { AuthService } from '@core/auth/auth.service';
import type { RequestOptions } from '@core/entity/abstract-model.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { ApiSearchClause } from '@core/entity/clauses';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import type { EntityRow } from '@core/entity/entity-schema';
import { fleetParam } from '@core/entity/fleet';
import { lookForCreated } from '@core/entity/lost-creation';
import { SharedRequest } from '@core/util/shared-request';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { firstValueFrom, type Observable, Subject } from 'rxjs';
import {
  type SummarizedRegla,
  summarizeZonaRegla,
  type ZonaReglaSummaryOptions,
  type ZonaReglaSummaryToken,
} from './regla-resumen';
import { bodyOf, isSameDrawing, isStored, type Zona, zonaTipoIcon } from './zona.model';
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
  private readonly catalogue = new SharedRequest(
    () => firstValue(this.api.get<Zona[]>('zonas')),
    (answer) => {
      this.cache.replace(zonesOf(answer));
      // Without network there was no answer at all: the next one asks again.
      if (answer === NO_VALUE) this.catalogue.clear();
    },
  );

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

  /** Those that are drawn in a fleet's name; the platform's own people draw those of everybody, too. */
  async getFleetZones(idFlota: number | null): Promise<Zona[]> {
    const search: ApiSearchClause | null = this.user.isDeveloper ? null : ['idFlota', 'is not', null];
    return this.read(`zonas-editor-${idFlota}`, idFlota, search);
  }

  /** Answers the saved rows in the order in which they were sent. */
  saveZones(zones: readonly Zona[], idFlota?: number | null): Observable<Zona[]> {
    return this.api.post(`zonas${idFlota ? `?${fleetParam({ idFlota })}` : ''}`, zones);
  }

  /**
   * Saves zones as they were drawn, in one request, and answers them as they are stored. Where the answer was lost, it
   * looks for them: nobody draws a zone twice.
   */
  async storeZones(zonas: readonly Zona[], idFlota: number | null): Promise<Zona[]> {
    try {
      const saved = await answered(this.saveZones(zonas.map(bodyOf), idFlota));
      return Array.isArray(saved) ? saved : [];
    } catch (error) {
      if (!isUncertain(error)) throw error;
      return lookForCreated(() => this.findStored(zonas, idFlota));
    }
  }

  /** As they are stored; nothing unless all of them are. */
  private async findStored(zonas: readonly Zona[], idFlota: number | null): Promise<Zona[] | undefined> {
    const rows = await this.getFleetZones(idFlota);
    const taken = new Set(zonas.map(({ idreg }) => idreg));
    const found = zonas.flatMap((zona) => {
      const isIt = ({ idreg }: Zona) => (isStored(zona) ? idreg === zona.idreg : !taken.has(idreg));
      const row = rows.find((one) => isIt(one) && isSameDrawing(one, zona));
      if (row) taken.add(row.idreg);
      return row ?? [];
    });
    return found.length === zonas.length ? found : undefined;
  }

  /** The first one comes to lie on top. */
  reorderZones(zoneIds: readonly number[], idFlota: number): Observable<Zona[]> {
    return this.api.post(`zonas.reorder?${fleetParam({ idFlota })}`, { zoneIds });
  }

  /** Settles once it is gone, whoever was first. */
  async deleteZone(zona: Zona, idFlota?: number | null): Promise<void> {
    const query = new EntityQuery(new EntityModel(zonasSchema, this.translate), 'zonas-editor');
    const params = idFlota ? { idFlota: String(idFlota) } : undefined;
    await firstValueFrom(this.removeRow(query, zona, { host: this, params }));
  }

  // The catalogue

  async requestZonas(): Promise<Zona[]> {
    return zonesOf(await this.catalogue.get());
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
    this.catalogue.clear();
    this.cache.clear();
  }

  // Zones to draw

  /** Those of everybody and the fleet's own; without a fleet all that the user may see. */
  getFleetMapContext(idFlota?: number | string | null): Promise<Zona[]> {
    const id = Number(idFlota);
    if (!(id > 0)) return this.read('situacion-flota-zonas-authorized');
    return this.read(`situacion-flota-zonas-${id}`, id, ofFleet(id));
  }

  private read(key: string, idFlota?: number | null, search?: ApiSearchClause | null): Promise<Zona[]> {
    // A query of its own: the rows that somebody edits are not these.
    const query = new EntityQuery(new EntityModel(zonasSchema, this.translate), key);
    return firstValueFrom(this.getRows(query, { host: { idFlota }, search, paginate: false }));
  }

  getZonaReglaSummaryTokens(
    rule: SummarizedRegla,
    options: ZonaReglaSummaryOptions = {},
  ): ZonaReglaSummaryToken[] {
    return summarizeZonaRegla(rule, options, (key) => this.translate.instant(key) as string);
  }

  // Nothing uses these at present.

  getZona(id: unknown): Zona | undefined {
    return this.cache.get(id);
  }

  getZonas(): Zona[] {
    return this.cache.getAll();
  }

  /** What surrounds the zone that is being edited. */
  getEditorContext(idZona: number, idFlota?: number | null): Promise<Zona[]> {
    const others: ApiSearchClause = { AND: [['idreg', '<>', idZona], ofFleet(idFlota ?? null)] };
    return this.read(`zona-editor-context-${idZona}-${idFlota ?? null}`, idFlota, others);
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

/** Those that are stored; none where there is no network. */
const zonesOf = (answer: Zona[] | typeof NO_VALUE): Zona[] =>
  Array.isArray(answer) ? answer.filter(({ idreg }) => Number(idreg) > 0) : [];
