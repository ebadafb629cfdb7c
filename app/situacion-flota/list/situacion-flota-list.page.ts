/*
 * Shows the rows that SituacionFlotaService holds and keeps them current. A finished reading
 * redraws the whole list; single changes go through showChanges, which tells a new look from a new
 * place and does no more than the change asks for. Changes that come while the page is out of
 * sight are dropped, and entering it draws everything afresh. A clock renewed by keepTime feeds
 * the minutes in the rows. Choosing a row leads to the map by way of locate, with the service
 * carrying the row's number across.
 */
import { Component, inject, ViewChild, ViewEncapsulation } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import { bloqueAtributos } from '@app/atributos/bloque-atributos.model';
import { AtributosChipsComponent } from '@app/atributos/shared/atributos-chips.component';
import { FlotasService } from '@app/flotas/flotas.service';
import { roleOrder, type Usuario } from '@app/usuarios/usuario.model';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { estadoLabel } from '@core/auth/driver-state';
import type { ListOrder } from '@core/entity/entity-schema';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListFrame, ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle, RowTone } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { compare } from '@core/util/compare';
import { serverClock } from '@core/util/server-clock';
import { TranslatePipe } from '@ngx-translate/core';
import {
  type EntradaZona,
  isAlarmed,
  minutesLabel,
  type SituacionFlotaRow,
  standMinutes,
  zoneMinutes,
  zoneName,
} from '../situacion-flota.model';
import { SituacionFlotaService } from '../situacion-flota.service';

/** Minutes go on by themselves this often. */
const REDRAW_EVERY_MS = 30_000;

/** Pixels of a list in a panel from which the fleet has a column. */
const FLEET_FROM = 840;

/** Rows without a value come last, whichever way the list is ordered. */
const LAST_WITHOUT_VALUE = new Set([
  ...['zonaActual.zona.descripcion', 'zonaActual.horaEntrada'],
  ...['paradaActual.zona.descripcion', 'paradaActual.horaEntrada'],
]);

/** The fleet as a departures board: who is free, where, and for how long. */
@Component({
  selector: 'app-situacion-flota-list',
  imports: [...ListParts, AtributosChipsComponent, TranslatePipe],
  encapsulation: ViewEncapsulation.None,
  styleUrl: '../situacion-flota.css',
  templateUrl: './situacion-flota-list.page.html',
  host: { '[class.by-zone]': "preferences.isGroupedBy('zona')" },
})
export class SituacionFlotaListPage extends AbstractListComponent<SituacionFlotaRow> {
  override readonly service = inject(SituacionFlotaService);
  readonly voiceIp = inject(VoiceIpService);
  private readonly atributos = inject(AtributosService);
  private readonly flotas = inject(FlotasService);
  /**
   * No width reaches this threshold.
   */
  override readonly menuBesideFrom = Infinity;
  override canDetail = false;
  override canCreate = false;
  readonly bloques = [
    bloqueAtributos('requisitos', ATTR_ENTIDAD.Cliente),
    bloqueAtributos('requisitos', ATTR_ENTIDAD.Persona),
    bloqueAtributos('capacidades', ATTR_ENTIDAD.Conductor),
  ];
  readonly bloquesVehiculo = [bloqueAtributos('capacidades', ATTR_ENTIDAD.Vehiculo)];
  /**
   * Members, because the template can't reach imported functions.
   */
  readonly isAlarmed = isAlarmed;
  readonly zoneName = zoneName;

  filterFueraServicio = true;
  /** By the server's clock, which says when somebody has come into a zone. */
  now = serverClock.now().getTime();
  /** Under the map, or under another page, nothing needs to be drawn. */
  private isShown = false;
  /** What each row showed last, and what had decided on its place. */
  private readonly seenRows = new WeakMap<SituacionFlotaRow, readonly [look: string, place: string]>();

  override ngOnInit(): void {
    super.ngOnInit();
    const { service } = this;
    // The fleet is read by whoever shows it.
    this.follow(service.loadingChanged, (loading) => (this.loading = !!loading));
    // A reading has ended, well or badly: the page takes over its failure, if any, and asks for
    // the attribute definitions the new rows need.
    this.follow(service.situacionFlotaInitializedSubject, () => {
      this.answered = true;
      this.failure = service.failure;
      this.rowsChanged();
      void this.resolveAtributosDefinitions(this.rows);
    });
    this.follow(service.situacionFlotaChangedSubject, (rows) => this.showChanges(rows));
    this.follow(service.locateOnListSubject, (row) => void this.locate(row));
    // With several there is a column for them.
    this.follow(this.flotas.flotasLoadedSubject, () => this.live.redrawSoon());
    this.atributos.keepChips(this, () => this.resolveAtributosDefinitions(this.rows));
    // The service may have rows, or be reading, before this page exists, so the page starts from
    // its present state instead of waiting for the next event.
    this.loading = service.loading;
    this.answered = !!service.rows.length;
    void this.resolveAtributosDefinitions(this.rows);
    this.keepTime();
  }

  override retry(): void {
    void this.service.load();
  }

  private keepTime() {
    // Each turn books the next one, so this is called once, at the start.
    this.later(REDRAW_EVERY_MS, () => {
      this.now = serverClock.now().getTime();
      this.keepTime();
    });
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.isShown = true;
    // Clock and rows are brought up to date together, since showChanges has let changes pass while
    // the page was hidden.
    this.now = serverClock.now().getTime();
    this.rowsChanged();
  }
  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.isShown = false;
  }

  /** A position changes nothing here; a state redraws its row; only what has another place arranges the list. */
  private showChanges(rows: readonly SituacionFlotaRow[]) {
    if (!this.isShown) return;
    const redrawn: SituacionFlotaRow[] = [];
    let moves = false;
    for (const row of rows) {
      const { zonaActual, paradaActual, estado, icon, iconColor } = row;
      // What can move a row, or bring it in or out, as one string to compare. The alarm counts
      // here just for a row out of service, because isWanted then lets it past the filter: false
      // becomes true and the list is arranged anew.
      const place = [
        ...[estado, row.fueraServicio && isAlarmed(row)],
        ...[zonaActual?.idZona, zonaActual?.horaEntrada, paradaActual?.horaEntrada],
      ].join();
      const look = [icon, iconColor, row.dispositivoConectado, row.luzEncendida, isAlarmed(row)].join();
      const before = this.seenRows.get(row);
      this.seenRows.set(row, [look, place]);
      // A row not seen before has no place yet and so counts as moved. One with both a new place
      // and a new look isn't put in redrawn, as arranging the list covers it.
      if (before?.[1] !== place) moves = true;
      else if (before[0] !== look) redrawn.push(row);
    }
    if (redrawn.length) this.stage?.redraw(redrawn);
    if (moves) this.live.redrawSoon();
  }

  // Which rows, in what order

  protected override get hasOwnRows(): boolean {
    return false;
  }
  protected override displayState(): unknown {
    // The two values that isWanted depends on beside the row itself, as in 'true 7'; a change of
    // either gives another text.
    return `${this.filterFueraServicio} ${this.idFlota}`;
  }
  isWanted(row: SituacionFlotaRow): boolean {
    // An alarm shows a row even when those out of service are filtered away.
    if (this.filterFueraServicio && row.fueraServicio && !isAlarmed(row)) return false;
    // Numbers on both sides, so that '7' and 7 are the same fleet. With no fleet chosen all fleets
    // pass.
    return !this.idFlota || Number(row.empresa?.idFlota) === Number(this.idFlota);
  }
  toggleFueraServicio(): void {
    this.filterFueraServicio = !this.filterFueraServicio;
    void this.scrollToTop();
  }

  override resolveOrderByValue(order: ListOrder, row: SituacionFlotaRow, value: unknown): unknown {
    // Zero and false are values too and keep their place.
    if (value !== undefined && value !== null && value !== '') return value;
    // A column's field may be written with question marks, the set above has none:
    // '-paradaActual?.horaEntrada' becomes '-paradaActual.horaEntrada', and its minus is taken off
    // for the lookup.
    const field = String(order.pipe).replace(/[?]/g, '');
    if (!LAST_WITHOUT_VALUE.has(field.replace(/^-/, ''))) return null;
    return field.startsWith('-') ? '' : '\uffff';
  }

  override groupOrderValue(row: SituacionFlotaRow, page: this): unknown {
    // Preferences are read from the page handed in, not from this.
    if (page.preferences.isGroupedBy('role')) return roleOrder(row.user as Usuario);
    return page.preferences.isGroupedBy('zona') ? row.zonaAgrupacio : super.groupOrderValue(row, page);
  }

  /** Items have no titles to order them by: who is in service comes first, then by alias. */
  override groups(groups: RowGroup<SituacionFlotaRow>[]): RowGroup<SituacionFlotaRow>[] {
    if (this.preferences.isListItemsView) {
      for (const { rows } of groups) {
        // Sorts each group's own array in place. False counts 0 and true 1, so a difference of -1
        // puts the one in service first; 0 leaves it to the alias, where a missing one counts as
        // empty text.
        rows.sort(
          (a, b) =>
            Number(!!a.fueraServicio) - Number(!!b.fueraServicio) || compare(a.alias ?? '', b.alias ?? ''),
        );
      }
    }
    return groups;
  }

  override formatGroup({ key }: RowGroup<SituacionFlotaRow>): GroupTitle {
    // Drivers without a fleet get a title in words; in other groupings an empty key leaves the
    // title empty.
    if (!key && this.preferences.isGroupedBy('flota'))
      return { value: this.translate.instant('flota.supersSinFlota') };
    return { value: String(key ?? '') };
  }

  /** The fleet has a column of its own, where there is room for it. */
  get showFlotaColumn(): boolean {
    const { flotaPredeterminada, allFlotas } = this.flotas;
    // The column would say nothing new with a default fleet, with a single one, or under titles
    // that name the fleet already.
    const isWanted = !flotaPredeterminada && allFlotas.length > 1 && !this.preferences.isGroupedBy('flota');
    // Width matters in the panel alone. Until the frame exists it counts as 0, so the column
    // waits.
    return isWanted && (!this.callCenter || (this.frame?.width ?? 0) >= FLEET_FROM);
  }
  @ViewChild(ListFrame) private frame?: ListFrame;

  /** In a panel every column is as narrow as what stands in it. */
  get columns(): ListColumns<SituacionFlotaRow> {
    return this.callCenter ? this.briefColumns : this.wideColumns;
  }
  /**
   * Both sets are built once. What can change later, a title or whether a column is shown, is a
   * function in them and is asked anew.
   */
  private readonly wideColumns = this.columnsOf([
    ...['20px', 'minmax(216px, 18rem)', '116px', '36px'],
    ...['130px', '66px', 'minmax(118px, 14rem)', '72px'],
  ]);
  private readonly briefColumns = this.columnsOf([
    ...['18px', 'minmax(120px, 2fr)', '104px', '32px'],
    ...['104px', '48px', 'minmax(90px, 0.6fr)', '58px'],
  ]);

  /** Fixed, so that nothing moves where a value is missing. */
  private columnsOf(widths: readonly string[]): ListColumns<SituacionFlotaRow> {
    // Widths are taken by position, so both lists above must keep this order and give all eight.
    const [state, name, alias, lights, zone, inZone, stand, atStand] = widths;
    return {
      state: { title: 'listSettings.estado', icon: '', field: 'estado', width: state },
      name: { title: () => this.firstColumnLabel, field: 'user.nombre_apellidos', width: name },
      alias: { width: alias },
      lights: { width: lights },
      zone: {
        title: 'generic.zona',
        field: 'zonaActual?.zona?.descripcion',
        serverField: '',
        width: zone,
        // The group's title names the zone already.
        shown: () => !this.preferences.isGroupedBy('zona'),
      },
      inZone: {
        title: 'situacion-flota.minutosZona',
        icon: 'time-outline',
        word: 'generic.zona',
        field: 'zonaActual?.horaEntrada',
        serverField: '',
        width: inZone,
        isFigure: true,
      },
      stand: {
        title: 'zona.tipoParada',
        icon: 'assets/icon/parada-taxi.svg',
        word: 'situacion-flota.parada',
        field: 'paradaActual?.zona?.descripcion',
        serverField: '',
        width: stand,
      },
      atStand: {
        title: 'situacion-flota.minutosParada',
        icon: 'time-outline',
        word: 'situacion-flota.espera',
        field: 'paradaActual?.horaEntrada',
        serverField: '',
        width: atStand,
        isFigure: true,
      },
      // Where room is short, the fleet gives way before the driver's name.
      fleet: {
        title: 'generic.flota',
        field: 'empresa?.flota?.nombre',
        width: 'minmax(104px, 112px)',
        shown: () => this.showFlotaColumn,
      },
    };
  }

  /** Width of the list from which a table has room. */
  get tableFrom(): number | undefined {
    if (!this.callCenter) return undefined;
    // Grouped by zone, the zone column falls away and a table fits into 600 pixels instead of 780.
    return this.preferences.isGroupedBy('zona') ? 600 : 780;
  }
  /** Width of the list from which names have room in two columns. */
  get pairedFrom(): number {
    // The fleet column takes room from both halves, so with it the list must be wider before names
    // stand in pairs.
    if (!this.showFlotaColumn) return 1540;
    return this.preferences.isGroupedBy('zona') ? 1700 : 2000;
  }
  get firstColumnLabel(): string {
    const group = this.preferences.settings?.group?.current;
    const driver = this.translate.instant('role.conductor') as string;
    // Grouped by 'zona', the label is the translation of 'generic.zona', a slash and the word for
    // driver; without grouping the driver stands alone.
    return group ? `${this.translate.instant(`generic.${group}`)} / ${driver}` : driver;
  }

  // What a row shows

  override rowTone(row: SituacionFlotaRow): RowTone | undefined {
    return isAlarmed(row) ? 'wrong' : undefined;
  }

  conductorEstadoLabel(row: SituacionFlotaRow): string {
    return estadoLabel(row, row, (key) => this.translate.instant(key) as string);
  }
  colorOf({ iconColor }: SituacionFlotaRow): string {
    return `var(--ion-color-${iconColor})`;
  }
  hasDispositivos({ vehiculo }: SituacionFlotaRow): boolean {
    return !!vehiculo?.countDispositivos;
  }
  zonaMinutsLabel(entry?: EntradaZona): string {
    // Reckoned from now and not from the current instant, so all rows step on together when
    // keepTime renews it.
    return entry ? minutesLabel(zoneMinutes(entry, this.now)) : '';
  }
  paradaMinutsLabel(entry?: EntradaZona): string {
    return entry ? minutesLabel(standMinutes(entry, this.now)) : '';
  }

  resolveAtributosDefinitions(rows: readonly SituacionFlotaRow[]): Promise<void> {
    // One fleet for each row, repeated or undefined ones included.
    const flotas = rows.map((row) => this.resolveIdFlota(row));
    return this.atributos.requestForChips([...this.bloques, ...this.bloquesVehiculo], flotas);
  }
  resolveIdFlota({ empresa }: SituacionFlotaRow): number | undefined {
    // The row's own fleet goes first, then its company's fleet number, then the one chosen for the
    // list. A missing number gives NaN, which ends as undefined, and so does 0.
    return Number(empresa?.flota?.idreg ?? empresa?.idFlota ?? this.idFlota) || undefined;
  }

  // Where the list leads

  override selectRow(row?: SituacionFlotaRow | 'new' | null): void {
    // Choosing a row opens no record; it points the vehicle out on the map.
    if (row && row !== 'new') void this.locate(row);
  }

  async locate(row: SituacionFlotaRow): Promise<void> {
    this.opened = row.idreg;
    // Set before the map opens, so that the number is there for a map that comes up on the way;
    // the event follows once navigation has ended. In the panel no page changes, and the event
    // follows directly.
    this.service.toLocate = Number(row.idreg);
    if (!this.callCenter) await this.showMap();
    this.service.locateOnMapSubject.next();
  }
  showMap(): Promise<boolean> {
    // The map takes the list's place in the history, so going back doesn't step through the two in
    // turn.
    return this.navigate(['/situacion-flota/map'], { replaceUrl: true });
  }

  get canEditConductor(): boolean {
    const { user } = this.service;
    return user.isStaff && user.hasPermission('app.gestion.conductor');
  }
  makeCall({ user }: SituacionFlotaRow): void {
    void this.voiceIp.makeCall(user);
  }
  async goProveedor(row: SituacionFlotaRow): Promise<void> {
    // Asked here as well, so a call from elsewhere than the button is held to the same condition.
    if (!this.canEditConductor) return;
    this.opened = row.idreg;
    this.preloading = Number(row.idreg);
    try {
      await this.navigate(['/conductor', row.idreg]);
    } finally {
      // Runs after a failed navigation too, otherwise the row would stay marked as loading.
      this.preloading = false;
    }
  }
}
