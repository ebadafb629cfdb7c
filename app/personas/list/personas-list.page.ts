/*
 * Lists passengers and lets one be picked or a new one be made. The field idCliente steers nearly
 * all of it: it comes from the address, or from whoever opens the page over or inside another, and
 * decides on paging, on where the filter works, on the client banner and on which area a record
 * opens in. Rows pass through request, which has the definitions of their attributes fetched
 * before it hands them over, so the chips can be drawn with them. Whenever idCliente changes,
 * chooseFilter has to run again.
 */
import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosChipsComponent } from '@app/atributos/shared/atributos-chips.component';
import { ClienteBanner } from '@app/clientes/shared/cliente-banner.component';
import { MiPerfilService } from '@app/mi-perfil/mi-perfil.service';
import type { TripCliente } from '@app/servicios/servicio.model';
import { NEW } from '@core/entity/entity-schema';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListParts } from '@core/pages/list/list-parts';
import { ATRIBUTOS_PERSONA, type Persona } from '../persona.model';
import { personasSchema } from '../personas.schema';

/** The passengers of a client, of nobody, or of everybody; also where one is chosen for a trip. */
@Component({
  selector: 'app-personas-list',
  imports: [...ListParts, AtributosChipsComponent, ClienteBanner],
  template: `
    <list-frame
      [list]="this"
      help="pasajeros"
      tracks="'icon name phone needs purse' / 18px minmax(0, 22rem) 7.5rem minmax(0, 1fr) 18px"
      smallTracks="'icon name needs phone purse' / 18px minmax(0, 1fr) auto auto 18px"
    >
      @if (showsCliente && cliente; as cliente) {
        <ng-template listSlot="toolbar"><cliente-banner [cliente]="cliente" /></ng-template>
      }
      <ng-template [listRow]="this" let-persona>
        <i track="icon" rowIcon="person-outline"></i>
        <b track="name" [colorized]="filter">{{ persona.nombre }} {{ persona.apellidos }}</b>
        <span track="phone" class="row-number" [colorized]="filter">{{ persona.telefono }}</span>
        @if (filterProperty(persona.email)) {
          <p whole [colorized]="filter">{{ persona.email }}</p>
        }
        @if (service.user.isSuper && filterProperty(persona.flota?.nombre)) {
          <p whole [colorized]="filter">{{ persona.flota?.nombre }}</p>
        }
        @if (hasAtributos(persona)) {
          <atributos-chips track="needs" [bloques]="bloques" [idFlota]="flotaOf(persona)" [row]="persona" />
        }
        @if (persona.cargoPasajero) {
          <i track="purse" rowIcon="wallet-outline" label="reservar.cargoPasajero"></i>
        }
      </ng-template>
    </list-frame>
  `,
})
export class PersonasListPage extends AbstractListComponent<Persona> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = personasSchema;
  private readonly atributos = inject(AtributosService);
  readonly bloques = ATRIBUTOS_PERSONA;

  /** Whose passengers these are: null for those of nobody, undefined for everybody's. */
  idCliente?: number | null;
  cliente?: TripCliente;
  /** What a trip asks of its passenger. */
  requisitos?: RequisitosAtributos;

  /**
   * The filter is chosen before the base class starts, so that it starts with the paging and
   * filter mode that suit idCliente.
   */
  override ngOnInit(): void {
    this.chooseFilter();
    super.ngOnInit();
    // The callback reads this.rows when it is called, so it resolves for the rows held then and
    // not for those of today.
    this.atributos.keepChips(this, () => this.resolveAtributosDefinitions(this.rows));
  }

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    // Whoever opens it over or inside another page says whose.
    if (this.isOverlay || this.embeded) return;
    const { idCliente } = params;
    // A parameter left out stays undefined, for everybody. '42' gives 42, while 'null' becomes NaN
    // and then null, for nobody; '0' ends as null too.
    this.idCliente = idCliente === undefined ? undefined : Number(idCliente) || null;
    // Emptied first, or the banner would go on naming the former client until the new one arrives.
    this.cliente = undefined;
    this.chooseFilter();
    if (this.showsCliente) void this.findCliente(this.idCliente!);
  }

  /** Those of one client are few: they are all here at once. */
  private chooseFilter() {
    // Both null and undefined count as many passengers here: they are paged, and the back-end
    // filters them.
    this.list.paginate = !this.idCliente;
    // A new filter object is built instead of changing the present one, so that whoever else holds
    // that one keeps its mode.
    this.list.filter = { ...this.list.filter, filterBehavior: this.idCliente ? 'local' : 'backend' };
  }

  /** Clients of one company, and whoever chooses for a trip, know whose passengers these are. */
  get showsCliente(): boolean {
    const { user } = this.service;
    return !!this.idCliente && !this.isOverlay && (user.isCliente ? user.multiEmpresa : user.isFlota);
  }

  private async findCliente(idCliente: number): Promise<void> {
    const cliente = await this.service.requestCliente(idCliente);
    // The address may change during the request: if client 5 answers when the page already shows
    // 7, the answer is dropped.
    if (idCliente === this.idCliente) this.cliente = cliente;
  }

  // What passengers are like

  override async request(options?: ListRequest): Promise<Persona[]> {
    const rows = await super.request(options);
    // Waited for on purpose: rows reach the caller after their definitions, and a failure here
    // fails the request as well.
    await this.resolveAtributosDefinitions(rows);
    return rows;
  }

  resolveAtributosDefinitions(rows: readonly Persona[]): Promise<void> {
    return this.atributos.requestForChips(
      this.bloques,
      rows.map((row) => this.flotaOf(row)),
    );
  }

  /**
   * The row's own fleet goes before that of the list. Null falls through to the list's, and 0 or
   * something that is no number becomes undefined.
   */
  flotaOf({ idFlota }: Persona): number | undefined {
    return Number(idFlota ?? this.idFlota) || undefined;
  }
  hasAtributos(row: Persona): boolean {
    return !!(row.atributosPersona || row.requisitosVehiculo || row.requisitosConductor);
  }

  // Their records

  /** The back office has a place of its own for passengers of nobody in particular. */
  private get area(): string {
    // Undefined and null differ here: staff who see everybody's passengers work in the back
    // office, but with null the area is the profile.
    return this.idCliente === undefined && !this.service.user.isCliente ? 'administracion' : 'mi-perfil';
  }

  override navigateToDetail(
    row: Persona,
    route: SelectRowOptions['route'] = [`/${this.area}/persona`, row.idreg],
    extras?: SelectRowOptions['extras'],
  ): Promise<void> {
    return super.navigateToDetail(row, route, extras);
  }

  override createNewRow(options: SelectRowOptions = {}): void {
    if (this.isPickRowMode) super.createNewRow(options);
    else void this.createFor(options);
  }

  private async createFor(options: SelectRowOptions): Promise<void> {
    // The word 'null' is text, so it passes the check below and readAddress of this page would
    // turn it back into null. In the profile, an idCliente of null or undefined leads to asking
    // for a client.
    const idCliente =
      this.area === 'administracion' ? 'null' : (this.idCliente ?? (await this.chooseCliente()));
    // Choosing takes time: nothing is made if no client was chosen or the page has gone meanwhile.
    if (!idCliente || this.destroyed) return;
    super.createNewRow({ ...options, extras: { queryParams: { idCliente } } });
  }

  private async chooseCliente(): Promise<number | undefined> {
    // Marks the making of a new row as under way while the choice is open; the finally clears it
    // also when choosing fails.
    this.preloading = NEW;
    try {
      return Number((await this.service.selectUserCliente())?.idreg) || undefined;
    } finally {
      this.preloading = false;
    }
  }
}
