import { Directive, inject, Input } from '@angular/core';
import { failureText, isRefusal } from '@core/api/api-error';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { ZONA_CUSTOM } from '@core/constants/places';
import { type RowAction, RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { ServerPresence } from '@core/api/server-presence';
import { ASK_AGAIN_AFTER_MS, untilAnswered } from '@core/api/until-answered';
import { escapeHtml } from '@core/util/html';
import { Latest } from '@core/util/latest';
import { goOnWith } from '@core/util/told';
import { hasName, isStored, type Zona } from '../zona.model';
import { ZonasService } from '../zonas.service';
import { ZoneDrawing } from './drawing';

const MESSAGES = {
  nameless: 'Cal indicar una descripció per a totes les zones abans de desar.',
  tooFew:
    'No es poden eliminar els nodes seleccionats perquè algun polígon quedaria amb menys de tres nodes.',
};

/** The lower half of the zones' editor: what comes from the back-end and goes there. */
@Directive()
export abstract class ZoneRecords extends AbstractComponent {
  @Input() set idFlota(idFlota: number | null | undefined) {
    const isOther = this.fleet !== undefined && this.fleet !== (idFlota ?? null);
    this.fleet = idFlota ?? null;
    if (isOther && this.selector) void this.reloadZones();
  }
  get idFlota(): number | null {
    return this.fleet ?? null;
  }
  private fleet?: number | null;

  private readonly service = inject(ZonasService);
  private readonly user = inject(UserService);

  readonly drawing = new ZoneDrawing((zona) => this.isEditable(zona));
  loading = false;
  saving = false;
  deleting = false;
  failure?: unknown;
  saveInProgress?: Promise<boolean>;

  private readonly loads = new Latest();
  private around?: { idFlota: number | null; zonas: Promise<Zona[]> };
  /** News that come while a pointer holds something, or a save is on its way. */
  private news: RowAction[] = [];
  protected told: ReadonlySet<number> = new Set();

  /** Zones of all fleets are seen, too. */
  protected abstract readonly showsOthers: boolean;
  /** A pointer holds something. */
  protected abstract readonly isHolding: boolean;
  protected abstract finishDescriptionEdit(): void;
  /** The fleet's zones are there. */
  protected abstract fitFleet(): void;
  abstract publish(): void;

  override ngOnInit(): void {
    super.ngOnInit();
    void this.reloadZones();
    this.follow(this.injector.get(ServerPresence).returned, () => this.failure && this.retry());
    this.follow(rowActionsOf(this.injector.get(RowActionChannel), 'zonas'), (action) => {
      this.news.push(action);
      this.takeNews();
    });
  }

  override ngOnDestroy(): void {
    this.loads.forget();
    super.ngOnDestroy();
  }

  // What there is

  isEditable({ tipo, idFlota }: Zona): boolean {
    return this.user.isDeveloper || (tipo === ZONA_CUSTOM && !!idFlota);
  }
  get canEditActiveZone(): boolean {
    return !!this.drawing.primary;
  }
  get hasChanges(): boolean {
    return this.drawing.pending.length > 0;
  }
  get canSaveChanges(): boolean {
    return this.hasChanges && !this.saving && this.drawing.pending.every(hasName);
  }
  /** Whoever leaves is only offered to save what can be saved. */
  get canSaveAndLeave(): boolean {
    return this.canSaveChanges && !this.brokenZones.length;
  }
  private get brokenZones(): Zona[] {
    return this.drawing.pending.filter(({ idreg }) => this.drawing.invalid.has(idreg));
  }
  get canDeleteActiveZone(): boolean {
    return this.canEditActiveZone && !this.saving && !this.deleting;
  }

  // Loading

  retry(): void {
    void this.reloadZones();
  }

  async reloadZones(): Promise<void> {
    const { idFlota } = this;
    const isNewest = this.loads.begin();
    this.failure = undefined;
    this.loading = true;
    this.around = undefined;
    // Nobody draws on another fleet's zones, not even while the own ones are on their way.
    this.drawing.load([]);
    this.publish();
    try {
      const rows = await this.service.getFleetZones(idFlota);
      if (!isNewest()) return;
      this.drawing.load(rows);
      this.told = this.drawing.invalid;
      this.fitFleet();
    } catch (error) {
      if (isNewest()) this.failure = error;
    } finally {
      if (isNewest()) this.loading = false;
    }
    if (!isNewest()) return;
    this.publish();
    this.takeNews();
    if (!this.failure && this.showsOthers) void this.loadSupplementaryZones();
  }

  /** Those of all fleets, once for each fleet: they are seen, and corners are drawn onto theirs. */
  async loadSupplementaryZones(): Promise<void> {
    const { idFlota } = this;
    if (this.loading || this.failure) return;
    if (this.around?.idFlota !== idFlota) {
      this.around = { idFlota, zonas: this.service.getFleetMapContext(idFlota) };
    }
    const asked = this.around;
    try {
      const zonas = await asked.zonas;
      if (this.destroyed || this.around !== asked) return;
      this.drawing.add(zonas);
      this.publish();
    } catch (error) {
      // The fleet's own can be drawn without them.
      console.warn('ZoneRecords: no zones around =>', error);
      if (this.around !== asked) return;
      this.around = undefined;
      if (!isRefusal(error))
        this.later(ASK_AGAIN_AFTER_MS, () => this.showsOthers && void this.loadSupplementaryZones());
    }
  }

  private get isBusy(): boolean {
    return this.loading || this.saving || this.deleting || this.isHolding;
  }

  /** What others have changed, when nobody holds anything. */
  protected takeNews() {
    if (this.isBusy) return;
    for (const told of this.news.splice(0)) {
      const { data, isIncomplete } = told;
      if (isIncomplete) void this.readAgain(told);
      const rows = [data].flat() as object[] as Zona[];
      this.takeRows(
        rows.filter((zona) => zona.idreg > 0),
        rows.filter(({ idreg }) => idreg < 0).map(({ idreg }) => -idreg),
      );
    }
  }

  /** More may have changed than the channel could tell. Whoever saves hears at once that the server is away. */
  private async readAgain(told?: RowAction) {
    const isNewest = this.loads.begin();
    const read = () => this.service.getFleetZones(this.idFlota);
    const rows = await (this.saving ? read().catch(goOnWith()) : untilAnswered(this, read, isNewest));
    if (!rows || !isNewest()) return;
    // However late the answer comes, nothing moves under a hand.
    if (told && this.isBusy) return void this.news.push(told);
    const there = new Set(rows.map(({ idreg }) => idreg));
    const gone = this.drawing.zones.filter(
      (zona) => isStored(zona) && zona.idFlota && !there.has(zona.idreg),
    );
    this.takeRows(
      rows,
      gone.map(({ idreg }) => idreg),
    );
  }

  private takeRows(rows: readonly Zona[], gone: readonly number[]) {
    const isHere = ({ idreg, idFlota }: Zona) =>
      this.drawing.zone(idreg) ?? (idFlota === this.idFlota || (!idFlota && this.showsOthers));
    const news = rows.filter((zona) => isHere(zona) && !this.drawing.knows(zona));
    const lost = gone.filter((key) => this.drawing.zone(key));
    if (!news.length && !lost.length) return;
    const changed = this.drawing.take(news);
    const deleted = this.drawing.drop(lost);
    if (changed.length) this.tellOthers('zonas.modificadasPorOtro', changed);
    if (deleted.length) this.tellOthers('zonas.eliminadasPorOtro', deleted);
    this.publish();
  }

  private tellOthers(message: string, zonas: readonly Zona[]) {
    const names = zonas.map((zona) => nameOf(zona)).join(', ');
    void this.showToast({ message, interpolateMessage: { zonas: names }, duration: 8_000 });
  }

  // Shapes

  /** Makes a step of new shapes, and names those that are broken now. */
  finishShapes() {
    const { drawing, told } = this;
    drawing.commit();
    const broken = drawing.zones.filter(({ idreg }) => drawing.invalid.has(idreg) && !told.has(idreg));
    this.told = drawing.invalid;
    this.publish();
    if (broken.length) void this.showInvalidZonesAlert(broken);
  }

  showInvalidZonesAlert(zonas: readonly Zona[]): Promise<boolean> {
    const what =
      zonas.length === 1 ? 'La zona següent ha quedat malmesa' : 'Les zones següents han quedat malmeses';
    const names = zonas.map((zona) => `«${escapeHtml(nameOf(zona))}»`).join(', ');
    return this.showAlert({
      header: 'common.Atencion',
      message: `${what}: ${names}. Corregiu-ne la geometria o desfeu l’última operació abans de desar.`,
    });
  }

  // Saving and deleting

  /** Whole zones go at once, and for good. */
  async deleteSelectedVertices(): Promise<void> {
    const { drawing } = this;
    if (!drawing.vertices.size || this.deleting || this.saving) return;
    const removal = drawing.withoutChosen();
    if (!removal) return this.warn(MESSAGES.tooFew);
    const { gone, left } = removal;
    if (gone.length) {
      const message =
        gone.length === 1
          ? `La selecció elimina tots els nodes de la zona «${escapeHtml(gone[0].descripcion ?? '')}». Voleu eliminar la zona?`
          : `La selecció elimina tots els nodes de ${gone.length} zones. Voleu eliminar-les?`;
      if (!(await this.ask(message, gone))) return;
    }
    drawing.commit();
    const isDone = await this.deleteZones(gone);
    drawing.vertices.clear();
    if (isDone) drawing.reshape(left);
    this.finishShapes();
    if (gone.some(({ idreg }) => !drawing.zone(idreg))) drawing.restart();
  }

  /** Only what is stored is lost for good; nothing else needs to be said. */
  protected ask(question: string, zonas: readonly Zona[]): Promise<boolean> {
    const isFinal = zonas.some(isStored);
    const message = isFinal ? `${question}<br><br>${this.translate.instant('zonas.sinVuelta')}` : question;
    return this.showAlert({ header: 'common.Atencion', message, YesNo: true, isRisky: true });
  }

  /** Answers whether all are gone; whatever could be deleted is, also on the map. */
  protected async deleteZones(zonas: readonly Zona[]): Promise<boolean> {
    this.deleting = true;
    try {
      for (const zona of zonas) {
        if (isStored(zona)) await this.service.deleteZone(zona, this.idFlota);
        this.drawing.remove([zona.idreg]);
      }
      return true;
    } catch (error) {
      void this.warn(failureText(error));
      return false;
    } finally {
      this.deleting = false;
      this.takeNews();
    }
  }

  /** Answers whether nothing is left to be saved. */
  saveChanges(): Promise<boolean> {
    return (this.saveInProgress ??= this.save().finally(() => (this.saveInProgress = undefined)));
  }

  private async save(): Promise<boolean> {
    const { drawing } = this;
    this.finishDescriptionEdit();
    drawing.commit();
    if (!this.hasChanges) return true;
    const nameless = drawing.pending.find((zona) => !hasName(zona));
    if (nameless) {
      drawing.select([nameless.idreg]);
      this.publish();
      await this.warn(MESSAGES.nameless);
      return false;
    }
    const { brokenZones } = this;
    if (brokenZones.length) {
      await this.showInvalidZonesAlert(brokenZones);
      return false;
    }
    this.saving = true;
    try {
      // The channel may have been silent for longer than it knows.
      if (drawing.pending.some(isStored)) await this.readAgain();
      // Two sound shapes may have become one that isn't.
      if (this.brokenZones.length) {
        void this.showInvalidZonesAlert(this.brokenZones);
        return false;
      }
      const sent = drawing.pending;
      const answer = await this.service.storeZones(sent, this.idFlota);
      drawing.saved(sent, answer);
    } catch (error) {
      // Nobody waits for the answer to a question that is still open.
      void this.warn(failureText(error));
      return false;
    } finally {
      this.saving = false;
      this.publish();
      this.takeNews();
    }
    return !this.hasChanges;
  }

  async deleteActiveZone(): Promise<void> {
    if (!this.canDeleteActiveZone) return;
    this.finishDescriptionEdit();
    const zona = this.drawing.primary!;
    const question = `Voleu eliminar la zona «${escapeHtml(zona.descripcion ?? '')}»?`;
    if (!(await this.ask(question, [zona])) || !(await this.deleteZones([zona]))) return;
    this.drawing.select([]);
    this.drawing.restart();
    this.publish();
  }

  /** The order that was given by hand: it is stored already, or about to be. */
  setOrder(zonas: readonly Pick<Zona, 'idreg' | 'zIndex'>[]): void {
    this.drawing.order(new Map(zonas.map(({ idreg, zIndex }) => [idreg, zIndex])));
    this.publish();
  }

  async warn(message: string): Promise<void> {
    await this.showAlert({ header: 'common.Atencion', message });
  }
}

const nameOf = (zona: Zona): string =>
  zona.descripcion?.trim() || (isStored(zona) ? `#${zona.idreg}` : 'nova zona');
