import { inject, Injectable } from '@angular/core';
import { answered, isRefusal } from '@core/api/api-error';
import { ASK_AGAIN_AFTER_MS } from '@core/api/until-answered';
import { AuthService } from '@core/auth/auth.service';
import { type ATTR_ENTIDAD, attrEntidadName } from '@core/constants/attributes';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { ClauseTerm, ClauseValue } from '@core/entity/clauses';
import type { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { SharedRequest } from '@core/util/shared-request';
import { goOnWith } from '@core/util/told';
import { merge, Subject } from 'rxjs';
import type {
  Atributo,
  AtributosMode,
  AtributosRecord,
  AtributosRelation,
  BooleanOperator,
  FlotaAtributo,
  FlotaIds,
} from './atributo.model';
import type { BloqueAtributos } from './bloque-atributos.model';
import { AtributosFlotaIndex } from './atributos-flota-index';
import * as helpers from './reglas/atributos';
import { AtributosJsonFieldsCache } from './atributos-json-fields-cache';

type Definitions = JsonFieldDefinition[];
type ChipsList = Pick<AbstractListComponent, 'follow' | 'rows' | 'stage'>;

/**
 * The attributes that vehicles, drivers, clients, passengers and zones can have, and which of them each fleet
 * uses. Lists of definitions are shared by everybody who asks: nobody changes them.
 */
@Injectable({ providedIn: 'root' })
export class AtributosService extends AppEntityService {
  static readonly isDefaultAtributos: (value: unknown, entidad?: ATTR_ENTIDAD) => boolean =
    helpers.isDefaultAtributos;
  static readonly matchAtributos = helpers.matchAtributos;
  static readonly resolveIcon = helpers.resolveIcon;

  /** Definitions read before this are out of date. */
  readonly cacheCleared = new Subject<void>();
  /** The catalogue as last loaded. */
  definidos?: Atributo[];
  readonly atributosFlota = new AtributosFlotaIndex();
  readonly atributosJsonFields = new AtributosJsonFieldsCache();

  private readonly catalogue = new SharedRequest(
    () => answered(this.api.get<Atributo[]>('atributos')),
    (atributos) => {
      this.definidos = [...atributos];
      this.catalogue.clear();
    },
  );
  private readonly activations = new SharedRequest(
    () =>
      Promise.all([
        answered(this.api.get<FlotaAtributo[]>('flotasAtributos')),
        this.requestDefinidos(),
      ] as const),
    (answers) => this.atributosFlota.replace(...answers),
  );
  /** Counts the clears: what was begun before one is not kept after it. */
  private generation = 0;

  constructor() {
    super();
    const { validated, silentlyRefreshedToken } = inject(AuthService);
    this.subscriptions.push(
      merge(validated, silentlyRefreshedToken).subscribe(() => this.clearAtributosCache()),
    );
  }

  /** Gives a row the values it shows or requires, complete; without definitions it loses them at the next save. */
  static hydrateAtributosEntidad(
    row: object | null | undefined,
    relation: AtributosRelation,
    entidad: ATTR_ENTIDAD,
    definitions: readonly JsonFieldDefinition[],
  ): void {
    if (!row) return;
    const name = `${relation === 'requisitos' ? 'requisitos' : 'atributos'}${attrEntidadName(entidad)}`;
    const idName = `id${name[0].toUpperCase()}${name.slice(1)}`;
    const target = row as Record<string, unknown>;
    const values = target[name] as AtributosRecord | null | undefined;
    // A stored value keeps its key whichever way the definitions come and go before the next save.
    const stored = typeof values?.idreg === 'number' ? Math.abs(values.idreg) : undefined;
    if (definitions.length) {
      const hydrated = helpers.hydrateAtributos(stored ? { ...values, idreg: stored } : values, definitions);
      target[name] = hydrated;
      target[idName] = hydrated.idreg;
    } else if (typeof target[idName] === 'number') {
      if (values && stored) values.idreg = -stored;
    } else {
      target[idName] = null;
      delete target[name];
    }
  }

  static generateApiSerachClause(
    key: string,
    value: ClauseValue,
    indexado: boolean,
    column: string,
    alias?: string,
  ): ClauseTerm {
    const prefix = alias ? `${alias}.` : '';
    if (indexado) return [`${prefix}${key}`, '=', value];
    const text = typeof value === 'boolean' ? String(value) : value;
    return [`JSON_EXTRACT(${prefix}${column}, '$.${key}')`, '=', text];
  }

  async requestDefinidos(): Promise<Atributo[]> {
    return this.definidos?.length ? this.definidos : this.catalogue.get();
  }

  async requestFlotasAtributos(): Promise<void> {
    await this.activations.get();
  }

  getDefaultAtributos(entidad: ATTR_ENTIDAD, flotas?: FlotaIds, mode?: AtributosMode): AtributosRecord {
    const definitions = this.getCachedAtributosJsonFields(entidad, flotas, mode);
    if (!definitions) throw new Error(`Els atributs de l'entitat ${entidad} no estan precarregats`);
    return helpers.hydrateAtributos(null, definitions);
  }

  clearAtributosCache(): void {
    this.forget();
    this.cacheCleared.next();
  }

  override clearCache(): Promise<true> {
    this.forget();
    return super.clearCache();
  }

  private forget() {
    this.generation++;
    this.definidos = undefined;
    this.catalogue.clear();
    this.activations.clear();
    this.atributosFlota.clear();
    this.atributosJsonFields.clear();
  }

  /**
   * The definitions of one kind of entity or several, for the fleets that count. A row that brings its own fleet's
   * activations spares the request of everybody's.
   */
  async requestAtributosJsonFields(
    entidad: ATTR_ENTIDAD | readonly ATTR_ENTIDAD[],
    flotas?: FlotaIds,
    modeOrActivations?: AtributosMode | readonly FlotaAtributo[] | null,
    rowActivations?: readonly FlotaAtributo[] | null,
  ): Promise<Definitions> {
    const own = typeof modeOrActivations === 'object' ? modeOrActivations : undefined;
    const mode = typeof modeOrActivations === 'string' ? modeOrActivations : 'intersection';
    const request = (kind: ATTR_ENTIDAD) => this.definitions(kind, flotas, mode, own ?? rowActivations);
    if (typeof entidad === 'number') return request(entidad);
    const lists: Definitions[] = [];
    for (const kind of entidad) lists.push(await request(kind));
    return lists.flat();
  }

  /** What is loaded, if anything; without fleets only what every fleet has. */
  getCachedAtributosJsonFields(
    entidad: ATTR_ENTIDAD,
    flotas?: FlotaIds,
    mode?: AtributosMode,
  ): Definitions | undefined {
    const definitions = this.atributosJsonFields.get(entidad, flotas, mode);
    return flotas === null || flotas === undefined ? definitions && globalOnes(definitions) : definitions;
  }

  getAtributosJsonFields(entidad: ATTR_ENTIDAD, flotas?: FlotaIds, mode?: AtributosMode): Definitions {
    const definitions = this.getCachedAtributosJsonFields(entidad, flotas, mode);
    if (definitions?.length) return definitions;
    const given = flotas !== null && flotas !== undefined;
    return (given ? this.atributosJsonFields.get(entidad) : definitions) ?? NONE;
  }

  /** Loads ahead what a list needs whose rows belong to several fleets. */
  async requestAtributosJsonFieldsByFlotas(
    entidad: ATTR_ENTIDAD,
    flotas: readonly (number | string)[],
  ): Promise<void> {
    const keys = [undefined, ...flotaIds(flotas)];
    await Promise.all(keys.map((idFlota) => this.requestAtributosJsonFields(entidad, idFlota)));
  }

  /** The same for all that the rows show as chips; a list without them is still a list. */
  async requestForChips(
    bloques: readonly Pick<BloqueAtributos, 'entidad'>[],
    flotas: readonly (number | undefined)[] = [],
  ): Promise<void> {
    const ids = [...new Set(flotas)].filter((id) => id !== undefined);
    await Promise.all(
      bloques.map(({ entidad }) => this.requestAtributosJsonFieldsByFlotas(entidad, ids)),
    ).catch((error: unknown) => {
      console.warn('AtributosService: a list has no attributes =>', error);
      if (!isRefusal(error)) this.askAgainSoon();
    });
  }

  /** Loads them again for a list, and draws its rows anew, when they have changed or were late. */
  keepChips(list: ChipsList, load: () => Promise<void>): void {
    list.follow(this.cacheCleared, () => void load().then(() => list.stage?.redraw(list.rows), goOnWith()));
  }

  /** All lists that show some do so together: each by itself would wake the others. */
  private askAgainSoon(): void {
    this.askingAgain ??= setTimeout(() => {
      this.askingAgain = undefined;
      this.cacheCleared.next();
    }, ASK_AGAIN_AFTER_MS);
  }
  private askingAgain?: ReturnType<typeof setTimeout>;

  private async definitions(
    entidad: ATTR_ENTIDAD,
    flotas: FlotaIds,
    mode: AtributosMode,
    rowActivations?: readonly FlotaAtributo[] | null,
  ): Promise<Definitions> {
    const known = this.atributosJsonFields.get(entidad, flotas, mode);
    if (known) return known;
    const { generation } = this;
    const given = flotas !== null && flotas !== undefined;
    const activated = given && !rowActivations && this.requestFlotasAtributos();
    const [catalogue] = await Promise.all([this.requestDefinidos(), activated]);
    // The answers may be another user's by now.
    if (generation !== this.generation) return this.definitions(entidad, flotas, mode, rowActivations);
    if (!given) return this.atributosJsonFields.set(entidad, definitionsOf(catalogue, entidad));

    const ids = flotaIds(flotas);
    if (rowActivations) this.activateOwn(entidad, ids, rowActivations);
    const active = this.atributosFlota.getMerged(entidad, ids, mode);
    const used = catalogue.filter(({ idreg, requerido }) => requerido || active.has(Number(idreg)));
    return this.atributosJsonFields.set(entidad, definitionsOf(used, entidad), flotas, mode);
  }

  private activateOwn(
    entidad: ATTR_ENTIDAD,
    [idFlota, ...others]: readonly number[],
    activations: readonly FlotaAtributo[],
  ): void {
    if (!idFlota || others.length) {
      throw new Error("Les relacions flotasAtributos d'una fila només es poden aplicar a una única flota");
    }
    const ids = activations.map(({ idAtributo }) => idAtributo);
    this.atributosFlota.set(entidad, idFlota, ids);
    this.atributosJsonFields.delete(entidad, idFlota);
  }

  // Nothing uses these at present.

  static readonly defaultAtributoValue = helpers.defaultAtributoValue;
  static readonly formatIconoAtributo = helpers.formatIconoAtributo;
  static readonly hydrateAtributos = helpers.hydrateAtributos;
  static readonly parseAtributos = helpers.parseAtributos;
  static readonly resolveJsonFieldType = helpers.resolveJsonFieldType;

  static async parseAtributosJsonFields(
    atributos: readonly Atributo[],
    entidad?: ATTR_ENTIDAD,
  ): Promise<Definitions> {
    return definitionsOf(atributos, entidad);
  }

  static hydrateAtributo(atributo: Atributo, small = false): Atributo {
    const { icono } = atributo;
    const own = icono && typeof icono === 'object' ? { ...icono, size: { ...icono.size } } : icono;
    return { ...atributo, icono: helpers.formatIconoAtributo(own, small) };
  }

  static mergeAtributos(
    list: readonly unknown[] | null | undefined,
    _entidad?: ATTR_ENTIDAD,
    mode?: AtributosMode,
    options?: { boolean?: BooleanOperator },
  ): AtributosRecord {
    return helpers.mergeAtributos(list, mode, options);
  }

  requestAtributosByFlotaOrReferido(body: unknown): Promise<unknown> {
    return answered(this.api.post('atributos.getByFlotaOrReferido', body));
  }
}

const NONE: Definitions = [];

const definitionsOf = (atributos: readonly Atributo[], entidad?: ATTR_ENTIDAD): Definitions =>
  atributos.filter((one) => !entidad || one.entidad === entidad).map(helpers.fieldDefinition);

const globals = new WeakMap<Definitions, Definitions>();

/** The same list each time, so that a screen showing it has nothing to redraw. */
function globalOnes(definitions: Definitions): Definitions {
  const known = globals.get(definitions) ?? definitions.filter(({ required }) => required);
  globals.set(definitions, known);
  return known;
}

/** The fleets that exist, each once. */
const flotaIds = (flotas: FlotaIds): number[] =>
  [...new Set([flotas].flat().map(Number))]
    .filter((id) => Number.isFinite(id) && id > 0)
    .sort((a, b) => a - b);
