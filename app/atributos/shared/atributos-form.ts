import type { FormGroup } from '@angular/forms';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import type { AbstractComponent } from '@core/base/abstract-component';
import { deepClone } from '@core/util/deep';
import { goOnWith } from '@core/util/told';
import type { FlotaAtributo } from '../atributo.model';
import { AtributosService } from '../atributos.service';
import type { BloqueAtributos } from '../bloque-atributos.model';

type Definitions = readonly JsonFieldDefinition[];

/**
 * The attribute blocks of a record page: which fields each of them has under the fleet that counts, and the
 * record's values for them. Until new definitions are here the old ones hold.
 */
export class AtributosForm {
  private definitions = new Map<BloqueAtributos, Definitions>();
  /** Those of the blocks that have fields. */
  shown: readonly BloqueAtributos[] = [];
  private offered = new Map<BloqueAtributos, Definitions>();
  private asked = 0;
  /** Chosen on the screen, and not stored yet. */
  private chosen?: { idFlota?: number | null };

  constructor(
    private readonly service: AtributosService,
    readonly bloques: readonly BloqueAtributos[],
    /** Attributes that whoever looks at the record doesn't decide. They keep their values. */
    private readonly withheld: () => readonly string[] = () => [],
  ) {}

  /**
   * Without a fleet there are the fields that every fleet has, and none at all for null: no fleet counts yet. One that
   * came with its own activations spares the request of everybody's. Where another fleet was chosen on the screen, its
   * fields hold until that is stored: the record is read meanwhile, and still has the old one.
   */
  async resolve(
    idFlota?: number | null,
    activations?: readonly FlotaAtributo[],
    isChosen = false,
  ): Promise<void> {
    if (isChosen) this.chosen = { idFlota };
    else if (this.chosen && this.chosen.idFlota !== idFlota) return;
    else this.chosen = undefined;
    const asked = ++this.asked;
    const definitions = new Map<BloqueAtributos, Definitions>();
    for (const bloque of idFlota === null ? [] : this.bloques) {
      await this.service.requestAtributosJsonFields(bloque.entidad, idFlota, activations);
      definitions.set(bloque, this.service.getCachedAtributosJsonFields(bloque.entidad, idFlota) ?? []);
    }
    // Another fleet was chosen meanwhile.
    if (asked !== this.asked) return;
    this.definitions = definitions;
    const withheld = this.withheld();
    this.offered = new Map(
      [...definitions].map(([bloque, all]) => [bloque, all.filter(({ key }) => !withheld.includes(key))]),
    );
    this.shown = this.bloques.filter((bloque) => this.of(bloque).length);
  }

  of(bloque: BloqueAtributos): Definitions {
    return this.definitions.get(bloque) ?? NONE;
  }

  /** The fields that can be filled in. */
  offeredOf(bloque: BloqueAtributos): Definitions {
    return this.offered.get(bloque) ?? NONE;
  }

  /** Where fields have changed, and can't be read, those of before hold. */
  keep(page: Pick<AbstractComponent, 'follow'>, resolve: () => Promise<void>): void {
    page.follow(this.service.cacheCleared, () => void resolve().catch(goOnWith()));
  }

  /** Gives a row that was read its values, once its fields are here. One that is being stored isn't refused for them. */
  async complete(row: object, fields: Promise<void>, { isSaving }: { isSaving: boolean }): Promise<void> {
    await (isSaving ? fields.catch(goOnWith()) : fields);
    this.hydrate(row);
  }

  /** Gives the row a value for every field; a block without fields loses its values at the next save. */
  hydrate(row: object): void {
    for (const bloque of this.bloques) {
      const { entidad, relation } = bloque;
      AtributosService.hydrateAtributosEntidad(row, relation, entidad, this.of(bloque));
    }
  }

  /** The same for a record whose fleet was changed on the screen. */
  refill(row: object, frm: FormGroup): void {
    this.hydrate(row);
    const values = row as Record<string, unknown>;
    const names = this.bloques.flatMap(({ name, idName }) => [name, idName]);
    // At once, since the row follows the form, and as copies: what is read before a save is written into the row.
    frm.patchValue(Object.fromEntries(names.map((name) => [name, deepClone(values[name] ?? null)])));
  }

  /** Takes out of what is sent the blocks without fields, and requirements of 0: no vehicle has 0 seats. */
  dropEmpty(saved: object): void {
    const values = saved as Record<string, unknown>;
    for (const bloque of this.bloques) {
      if (!this.of(bloque).length) {
        delete values[bloque.name];
        values[bloque.idName] = null;
      } else if (bloque.relation === 'requisitos' && values[bloque.name]) {
        const required = Object.entries(values[bloque.name] as object);
        values[bloque.name] = Object.fromEntries(
          required.map(([key, value]) => [key, value === 0 ? null : value]),
        );
      }
    }
  }
}

const NONE: Definitions = [];
