/*
 * Lists people with their current state and, in pick mode, narrows them to the drivers who can
 * take a trip. Loaded rows first get the attribute definitions of their fleets, from which chips
 * and the texts about unmet requirements are made. `isCandidate` joins the duty filter and the
 * match with `requisitos`; what remains is counted in `shown`, and the getters for empty lists
 * compare that count with `rows` to tell why nobody is left. Grouping, order and creation of
 * people adapt the base list.
 */
import { Component, inject } from '@angular/core';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosChipsComponent } from '@app/atributos/shared/atributos-chips.component';
import { isOver } from '@app/usuarios/shared/cuenta-rules';
import { roleOrder, type Usuario } from '@app/usuarios/usuario.model';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import { estadoDisponibilidadColor, estadoIcon, estadoLabel } from '@core/auth/driver-state';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import {
  ROLE_ADMIN,
  ROLE_COLABORADOR,
  ROLE_CONDUCTOR,
  ROLE_OPERADOR,
  ROLE_SUPERVISOR,
} from '@core/constants/roles';
import type { EntityRowEvent } from '@core/entity/abstract-model.service';
import type { ListOrder } from '@core/entity/entity-schema';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListRequest, RowEventKind } from '@core/pages/list/list-core';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import type { GroupTitle } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { compare } from '@core/util/compare';
import { capitalize } from '@core/util/text';
import { momentOf } from '@core/util/wall-clock';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import {
  asksForSomething,
  CONDUCTOR_ATRIBUTOS,
  meetsTrip,
  unmetBy,
  VEHICULO_ATRIBUTOS,
} from '../conductor-needs';
import type { ConductorRow } from '../conductor.model';
import { ConductoresService } from '../conductores.service';
import { conductoresClauses } from '../search/conductores-clauses';
import { ConductoresSearchComponent } from '../search/conductores-search.component';

/**
 * The action sheet keeps this order after `chooseRole` has left out the roles that the user may
 * not give.
 */
const NEW_ROLES = [
  { role: ROLE_ADMIN, text: 'role.admin' },
  { role: ROLE_CONDUCTOR, text: 'role.conductor' },
  { role: ROLE_COLABORADOR, text: 'role.colaborador' },
  { role: ROLE_SUPERVISOR, text: 'role.supervisor' },
  { role: ROLE_OPERADOR, text: 'role.operador' },
];

/**
 * An unset `fueraServicio` counts as at work. Somebody off duty against somebody working gives 1 -
 * 0 = 1 and comes later; two alike give 0, which is falsy, so the alias decides.
 */
const atWorkFirst = (a: ConductorRow, b: ConductorRow) =>
  Number(!!a.fueraServicio) - Number(!!b.fueraServicio) || compare(a.alias, b.alias, { sensitive: true });

/** A fleet's people and what they are doing now; also where a driver is chosen for a trip. */
@Component({
  selector: 'app-conductores-list',
  imports: [...ListParts, AtributosChipsComponent, IonButton, LocalizePipe, TranslatePipe],
  templateUrl: './conductores-list.page.html',
  styles: `
    .asked-for {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-2);
      padding-inline: var(--space-4);
    }
    .faded {
      opacity: var(--faded);
    }

    /* Filled ones weigh more than outlined ones. */
    .state[track] {
      justify-self: center;
      font-size: var(--text-body);
    }

    /* Two lines on a telephone: who, and below for whom they drive and what they offer, each from one edge. */
    @container list (width < 36rem) {
      h3.name {
        grid-column: main / arrow;
        overflow: hidden;
        text-overflow: ellipsis;
        white-space: nowrap;
      }
      .fleet[end] {
        grid-area: 2 / main;
        margin: 0;
        text-align: start;
      }
      .marks[rest] {
        grid-area: 2 / main / auto / arrow;
      }
      .fleet ~ .marks[rest] {
        grid-area: 2 / end;
        width: 42cqi;
      }
      .about small {
        display: none;
      }
      /* What the taxi offers begins in one place, whatever its driver does. */
      .marks > atributos-chips:not(:last-child) {
        display: flex;
        min-width: 8rem;
      }
    }

    /* One line beside other panels, with as many marks as there is room for. */
    @container panel (width > 0) {
      :host(.picks) ::ng-deep .list-row {
        display: flex;
        flex-wrap: wrap;
      }
      :host(.picks) h3.name {
        flex: 0 1 18.5rem;
        overflow: hidden;
        text-overflow: ellipsis;
        white-space: nowrap;
      }
      :host(.picks) .fleet[end] {
        flex: 0 0 7.5rem;
        text-align: start;
      }
      :host(.picks) .marks {
        flex: 1 1 0;
        margin-inline-start: var(--space-2);
      }
      :host(.picks) .about {
        display: none;
      }
      :host(.picks) .reason {
        flex: 1 0 100%;
      }
    }
  `,
  host: { '[class.picks]': 'isPickRowMode' },
})
export class ConductoresListPage extends AbstractListComponent<ConductorRow> {
  override readonly service = inject(ConductoresService);
  readonly voiceIp = inject(VoiceIpService);
  private readonly atributos = inject(AtributosService);
  readonly bloques = CONDUCTOR_ATRIBUTOS;
  readonly bloquesVehiculo = VEHICULO_ATRIBUTOS;

  /** Without the one by which the list is grouped. */
  readonly columns: ListColumns<ConductorRow> = {
    kind: { title: 'generic.role', icon: '', field: 'empresa?.entidad', width: '1.125rem' },
    state: { title: 'listSettings.estado', icon: '', field: 'estado', width: '1.125rem' },
    name: { title: 'generic.nombreApellidos', field: 'user.nombre_apellidos', width: 'minmax(17rem, 20rem)' },
    needs: { width: 'minmax(0, 12rem)' },
    taxi: { width: 'minmax(0, 12rem)' },
    role: {
      title: 'generic.role',
      field: 'user?.role?.name',
      cell: ({ user }) => user?.role?.name,
      width: '11rem',
      isRepeated: true,
      shown: () => !this.preferences.isGroupedBy('role'),
    },
    fleet: {
      title: 'generic.flota',
      field: 'empresa?.flota?.nombre',
      cell: ({ empresa }) => empresa?.flota?.nombre,
      width: 'minmax(8.5rem, 14rem)',
      isRepeated: true,
      shown: () => !this.preferences.isGroupedBy('flota'),
    },
    since: {
      title: 'generic.alta',
      field: 'mesCreacion',
      cell: ({ mesCreacion }) => mesCreacion,
      width: '8.5rem',
      isFigure: true,
      shown: () => !this.preferences.isGroupedBy('mesCreacion'),
    },
  };

  /** What a trip asks of its driver and vehicle. */
  requisitos?: RequisitosAtributos;
  /** Whose attributes it names. */
  requestedFlotas: readonly number[] = [];
  /** Only those who meet it are offered. */
  matchAtributos = true;
  /**
   * Off at first: drivers out of service stay among the candidates until this is set.
   */
  filterFueraServicio = false;

  override ngOnInit(): void {
    super.ngOnInit();
    // Whoever chooses a driver finds the free ones first.
    if (this.isPickRowMode) this.preferences.fixedGroup = 'estado';
    this.subscriptions.push(this.service.followTracking());
    this.follow(this.service.conductoresChangedSubject, () => this.live.redrawSoon());
    // The callback reads `rows` when it runs, so it covers the people listed by then and not those
    // of the start.
    this.atributos.keepChips(this, () => this.resolveAtributosDefinitions(this.rows));
  }

  override async request(options?: ListRequest): Promise<ConductorRow[]> {
    const rows = await super.request(options);
    // Uses the rows just fetched and waits for their definitions before handing them on, so that
    // attributes can be named when the rows appear.
    await this.resolveAtributosDefinitions(rows);
    return rows;
  }

  /** Somebody new may be of a fleet of which nobody else is here. */
  override async notifyCacheRow(event: EntityRowEvent, kind: RowEventKind): Promise<void> {
    // The order matters: the base class deals with the event, then the definitions are requested
    // for the resulting rows, and only then `rowsChanged` reports them.
    await super.notifyCacheRow(event, kind);
    await this.resolveAtributosDefinitions(this.rows);
    this.rowsChanged();
  }

  async resolveAtributosDefinitions(rows: readonly ConductorRow[]): Promise<void> {
    // One entry for each row, with repeats, and undefined where no fleet is known. For a trip,
    // `flatMap` drops the undefined ones and the Set the repeats: [3, undefined, 3, 5] becomes [3,
    // 5].
    const flotas = rows.map((row) => this.resolveIdFlota(row));
    const bloques = [...this.bloques, ...this.bloquesVehiculo];
    await this.atributos.requestForChips(bloques, flotas);
    if (!this.hasRequisitos) return;
    // A trip names no fleet: it may ask for what any of those drivers' fleets has.
    const all = [...new Set(flotas.flatMap((id) => id ?? []))];
    const kinds = bloques.map(({ entidad }) => entidad);
    await this.atributos.requestAtributosJsonFields(kinds, all, 'union');
    // Set after the wait, so these fleets are named only once their joint definitions have been
    // requested.
    this.requestedFlotas = all;
  }

  resolveIdFlota({ empresa }: Pick<ConductorRow, 'empresa'>): number | undefined {
    // The company's linked fleet goes before its plain `idFlota`, and the fleet of the list comes
    // last. `Number` also accepts text, so "7" gives 7, while 0 and NaN both end as undefined.
    return Number(empresa?.flota?.idreg ?? empresa?.idFlota ?? this.idFlota) || undefined;
  }

  // Choosing a driver for a trip

  get hasRequisitos(): boolean {
    return this.isPickRowMode && asksForSomething(this.requisitos);
  }
  /** Changes what the rows are filtered by. */
  protected override displayState(): unknown {
    // Both flags go into one text, "true false" at the start, so switching either gives another
    // value. A new flag read by `isCandidate` belongs here too, or its change would leave this
    // text as it was.
    return `${this.matchAtributos} ${this.filterFueraServicio}`;
  }
  /** Drivers say when they are; whoever doesn't drive sits at a desk. */
  isAtWork({ esConductor, fueraServicio }: ConductorRow): boolean {
    return !esConductor || !fueraServicio;
  }
  isCandidate(row: ConductorRow): boolean {
    // Outside pick mode nobody is dropped, whatever the flags and requirements say.
    if (!this.isPickRowMode) return true;
    return this.isAvailable(row) && this.matchingAtributos(row);
  }
  private isAvailable({ fueraServicio }: ConductorRow): boolean {
    return !this.filterFueraServicio || !fueraServicio;
  }
  matchingAtributos(row: ConductorRow): boolean {
    // With matching switched off everybody passes and the requirements aren't looked at.
    return !this.matchAtributos || meetsTrip(row, this.requisitos);
  }
  toggleMatchAtributos(): void {
    this.matchAtributos = !this.matchAtributos;
  }
  get showsCapable(): boolean {
    return this.hasRequisitos && this.matchAtributos;
  }
  /** Of all drivers those who can. */
  override get isLocalFiltered(): boolean {
    // With 20 rows of which 8 are shown, the list counts as filtered; if all 20 meet the trip,
    // only the base class decides.
    return super.isLocalFiltered || (this.showsCapable && this.shown.count !== this.rows.length);
  }
  override preFilteredLength(): number {
    // The total to compare with is then every loaded row, including those the requirements hide.
    return this.showsCapable ? this.rows.length : super.preFilteredLength();
  }
  /** There are drivers, and none of them has what the trip asks for. */
  get lacksCapable(): boolean {
    // A search text could empty the list by itself, so the requirements are blamed only without
    // one. Somebody must also be available, otherwise the cause is the duty filter or a list
    // without rows.
    const isEmpty = this.hasRequisitos && this.matchAtributos && !this.shown.count && !this.search.match;
    return isEmpty && this.rows.some((row) => this.isAvailable(row));
  }
  /** What nobody here has, under the headings where drivers and vehicles are given it. */
  get unmet(): { title: string; names: string }[] {
    // Drivers hidden by the duty filter don't count: what only they could offer is still missing
    // among those who can be chosen.
    const asked = unmetBy(
      this.rows.filter((row) => this.isAvailable(row)),
      this.requisitos,
    );
    return [...this.bloques, ...this.bloquesVehiculo].flatMap(({ entidad, kind, title }) => {
      const values = asked[kind] ?? {};
      const definitions = this.atributos.atributosJsonFields.get(entidad) ?? [];
      const names = definitions.flatMap(({ key, label, type }) => {
        // Tests for the key and not for its value, so that a requirement of 0 or false is named as
        // well.
        if (!(key in values)) return [];
        const name = this.translate.instant(label) as string;
        // A yes-or-no attribute needs just its label; others add what was asked, as a label
        // "Seats" with the value 7 gives "Seats 7".
        return type === 'boolean' ? name : `${name} ${String(values[key])}`;
      });
      // An empty array vanishes in `flatMap`, so a heading without names isn't shown.
      return names.length ? { title, names: names.join(', ') } : [];
    });
  }
  /** Why there is nobody to choose, where it isn't for what the trip asks. */
  get nobody(): string | undefined {
    // `lacksCapable` is excluded, so the two explanations never hold together. Rows that exist but
    // aren't shown lead to the text about service, and no rows at all to the other.
    const isEmpty = this.isPickRowMode && !this.search.match && !this.shown.count && !this.lacksCapable;
    if (!isEmpty) return undefined;
    return this.rows.length ? 'conductores.todosFueraServicio' : 'conductores.seOfrecen';
  }
  /** The requirements as a row of chips. */
  get requested(): Record<string, unknown> {
    // Without requirements the empty object makes all four entries undefined instead of failing.
    const { Cliente, Persona, Conductor, Vehiculo } = this.requisitos ?? {};
    return {
      requisitosCliente: Cliente,
      requisitosPersona: Persona,
      atributosConductor: Conductor,
      atributosVehiculo: Vehiculo,
    };
  }

  // What a row shows

  kindIcon({ esConductor, user }: ConductorRow): string {
    // Driving is tested first, so a driver gets the driver's icon with or without a `user`; among
    // the rest, a row without `user` is drawn as a company.
    if (esConductor) return 'assets/icon/conductor.svg';
    return `assets/icon/entidad-${user ? 'fisica' : 'juridica'}.svg`;
  }
  stateIcon(row: ConductorRow): string {
    return row.esConductor ? estadoIcon(row) : 'settings-outline';
  }
  stateColor(row: ConductorRow): string | null {
    // Only drivers have a state to colour; null leaves the icon without a colour of its own.
    return row.esConductor ? `var(--ion-color-${estadoDisponibilidadColor(row, row)})` : null;
  }
  stateLabel(row: ConductorRow): string {
    return row.esConductor ? estadoLabel(row, row, (key) => this.translate.instant(key)) : '';
  }
  tone({ user }: ConductorRow): string | null {
    return isOver(user?.banned) ? null : 'var(--red)';
  }
  standing(row: ConductorRow): string | null {
    // Red from `tone` wins: somebody who is banned and also not validated shows red, and orange
    // appears only when the ban gives no colour.
    return this.tone(row) ?? (row.validated ? null : 'var(--orange)');
  }
  /** What says why a row was found, each thing once. */
  reasons({ empresa, user }: ConductorRow): unknown[] {
    // Contact data stands on both company and user. A company mail equal to the user's is left
    // out, and so is a user's telephone equal to the company's. Those comparisons leave false in
    // the array, which the filter drops before `filterProperty` sees the value as text.
    const { razonSocial, codigo, nif, email, telefono, entidad } = empresa ?? {};
    return [
      ...[razonSocial, codigo, nif, entidad === ENTIDAD_FISICA && user?.email],
      ...[email !== user?.email && email, telefono, user?.telefono !== telefono && user?.telefono],
    ].filter((value) => value && this.filterProperty(String(value)));
  }

  // Groups and order

  override groups(groups: RowGroup<ConductorRow>[]): RowGroup<ConductorRow>[] {
    // Sorts the rows of each group in place, and only in the view of list items; the groups
    // themselves keep their order.
    if (this.preferences.isListItemsView) for (const { rows } of groups) rows.sort(atWorkFirst);
    return groups;
  }
  override get isDivided(): boolean {
    return !this.isPickRowMode && super.isDivided;
  }
  override groupOrderValue(row: ConductorRow, page: this): unknown {
    // Goes with the fixed group `estado` set in `ngOnInit`. For months the order comes from
    // `created`, since `mesCreacion` is the text for the heading.
    if (page.isPickRowMode) return row.estado;
    if (page.preferences.isGroupedBy('role')) return roleOrder(row.user as Usuario);
    return page.preferences.isGroupedBy('mesCreacion')
      ? String(row.created)
      : super.groupOrderValue(row, page);
  }
  override formatGroup(group: RowGroup<ConductorRow>): GroupTitle {
    // A missing key becomes empty text, which under grouping by fleet gets a heading of its own
    // instead of a blank one.
    const text = String(group.key ?? '');
    if (this.preferences.isGroupedBy('flota') && !text)
      return { value: this.translate.instant('flota.supersSinFlota') };
    return { value: this.preferences.isGroupedBy('mesCreacion') ? capitalize(text) : text };
  }
  override resolveOrderByValue(order: ListOrder, row: ConductorRow, value: unknown, page: this): unknown {
    // An order without a pipe becomes the text "undefined", which doesn't match, and so goes to
    // the base class.
    if (!String(order.pipe).includes('mesCreacion'))
      return super.resolveOrderByValue(order, row, value, page);
    // Runs from year to second with fixed widths, so the values sort in order of time even within
    // one month. A row without `created` returns that empty value unformatted.
    return row.created && momentOf(row.created).format('YYYYMMDDHHmmss');
  }

  // New people, and searching

  override createNewRow(): void {
    void this.chooseRole().then((idAbstractRole) => {
      // Compared with null exactly, because 0 is a valid answer: it goes on to the new record
      // without a role in the address. A closed sheet only ends the loading state.
      if (idAbstractRole === null) return this.service.loadingChanged.next(false);
      super.createNewRow({ extras: { queryParams: idAbstractRole ? { idAbstractRole } : {} } });
    });
  }

  /** Whoever may change a role later needs not choose one now: 0. Null when the sheet was closed. */
  private async chooseRole(): Promise<number | null> {
    if (this.service.user.hasPermission('users.transmuteRole')) return 0;
    // Nobody gives away more than their own role.
    const own = Number(this.service.user.user?.idAbstractRole);
    // A larger number counts as a lesser role. With an own role of 3, roles numbered 3 and above
    // would be offered, and 2 would not.
    const buttons = NEW_ROLES.filter(({ role }) => role >= own).map(({ role, text }) => ({
      icon: 'person-circle-outline',
      text: this.translate.instant(text) as string,
      handler: () => role,
    }));
    return this.showActionSheet<number | null>(buttons, {
      header: 'roles.selectRole',
      cancelHandler: () => null,
    });
  }

  protected override readonly advanced = {
    form: () => ConductoresSearchComponent,
    // A function, so the fleet is read when the inputs are asked for and not while the page is
    // being constructed.
    inputs: () => ({ idFlota: this.idFlota }),
    clauses: conductoresClauses,
  };
}
