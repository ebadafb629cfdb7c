/*
 * Lists saved addresses, grouped by owner, and serves as a picker too. Outside an overlay
 * `readAddress` takes the owners from the route's parameters; `owners` then hands them to the
 * schema's search. A new address needs an owner first: `createFor` takes the one of the list or
 * asks for a client, and passes it on in the query parameters, where the record page looks for it.
 */
import { Component, inject } from '@angular/core';
import type { Params } from '@angular/router';
import { ClienteBanner } from '@app/clientes/shared/cliente-banner.component';
import type { TripCliente } from '@app/servicios/servicio.model';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { MiPerfilService } from '../mi-perfil.service';
import { isDomicilio, type MiDireccion, textsOf } from './direccion.model';
import { direccionesSchema } from './direcciones.schema';
import type { AddressOwners } from './owners';

/** The addresses that a client or a passenger keeps; as a picker, the way to one of them. */
@Component({
  selector: 'app-mis-direcciones-list',
  imports: [...ListParts, ClienteBanner],
  template: `
    <list-frame [list]="this" help="mis-direcciones">
      @if (cliente; as cliente) {
        <ng-template listSlot="toolbar">
          <cliente-banner [cliente]="cliente" />
        </ng-template>
      }
      <ng-template [listRow]="this" let-direccion>
        @let texts = textsOf(direccion);
        @if (!isPopover) {
          <i start [rowIcon]="isDomicilio(direccion) ? 'home' : 'location'"></i>
        }
        <h3 [colorized]="filter">{{ texts.descripcion }}</h3>
        <p [colorized]="filter">{{ texts.direccion }}</p>
        @if (direccion.direccion && filterProperty(direccion.ubicacion?.direccion)) {
          <p [colorized]="filter">{{ direccion.ubicacion?.direccion }}</p>
        }
        @if (filterProperty(direccion.observaciones)) {
          <p [colorized]="filter">{{ direccion.observaciones }}</p>
        }
        @if (direccion.favorito && !isPickRowMode) {
          <i end rowIcon="star" label="generic.favorita"></i>
        }
      </ng-template>
    </list-frame>
  `,
})
export class MisDireccionesListPage extends AbstractListComponent<MiDireccion> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = direccionesSchema;
  /**
   * The template reaches only members of the class, so the two imported functions are held as
   * fields.
   */
  readonly isDomicilio = isDomicilio;
  readonly textsOf = textsOf;

  idCliente?: number;
  idPersona?: number;
  /** The home address of the user whose list it is. */
  idDireccionUser?: number;
  /** The user's own list: nobody needs to be told whose addresses these are. */
  miPerfil = false;
  /** For whom a client of several companies keeps these. */
  cliente?: TripCliente;

  override ngOnInit(): void {
    const { user } = this.service;
    // Only the default title is replaced in a client's picker; one that the asker gave stays.
    if (this.isPickRowMode && user.isCliente && !this.hasOwnTitle) {
      this.list.headerTitle = this.translate.instant('generic.direccion');
    }
    super.ngOnInit();
  }

  protected override readAddress(params: Params): void {
    super.readAddress(params);
    // In an overlay the route's parameters aren't used for the owners, and the fields keep what
    // they already hold.
    if (this.isOverlay) return;
    const { idCliente, idPersona, idDireccionUser, miPerfil } = params;
    // A missing parameter gives NaN and '0' gives 0; both become undefined here, so that `owners`
    // carries either a usable key or nothing.
    this.idCliente = Number(idCliente) || undefined;
    this.idPersona = Number(idPersona) || undefined;
    this.idDireccionUser = Number(idDireccionUser) || undefined;
    this.miPerfil = miPerfil === 'true';
    const { user } = this.service;
    if (this.idCliente && user.isFlota) {
      this.list.headerTitle = this.translate.instant('mis-direcciones.direcciones_del_cliente');
    }
    // The banner is for clients of several companies. If none of theirs has this key, `cliente` is
    // undefined and the template leaves the banner out.
    if (!user.isCliente || !user.multiEmpresa) return;
    this.cliente = user.clientes.find(({ idreg }) => idreg === this.idCliente) as TripCliente;
  }

  /** A picker's title may be the asker's. */
  private get hasOwnTitle(): boolean {
    // The default is recognised by its translated text, since the title is held as text and not as
    // a key.
    return this.list.headerTitle !== this.translate.instant('mis-direcciones.listTitle');
  }

  /** Whose addresses the back-end is asked for. */
  get owners(): AddressOwners {
    const { idCliente, idPersona, idDireccionUser, initialFilter: filter } = this;
    const { user } = this.service;
    // A client's home comes from the user's own record, anybody else's from the parameters.
    // Without a home `Number` gives NaN or 0, which `ownersClause` drops.
    const idDomicilio = user.isCliente ? Number(user.user?.['idDireccion']) : idDireccionUser;
    return { idCliente, idPersona, idDomicilio, filter };
  }

  override get isDivided(): boolean {
    // The user's own list is never divided, whatever the base class would say.
    return !this.miPerfil && super.isDivided;
  }

  /**
   * The base method returns nothing, whereas finding the owner may have to wait for an answer, so
   * the work goes on in `createFor`.
   */
  override createNewRow(options: SelectRowOptions = {}): void {
    void this.createFor(options);
  }

  private async createFor(options: SelectRowOptions): Promise<void> {
    const { idCliente, idPersona } = this;
    // The client of the list goes before its passenger, and the question comes only if there is
    // neither. Without an answer no row is created.
    const owner = idCliente ? { idCliente } : idPersona ? { idPersona } : await this.chooseCliente();
    if (!owner) return;
    // A picker's own parameters need the owner as well, and get it before the base class goes on.
    if (this.isPickRowMode) this.pickRowParams = { ...this.pickRowParams, ...owner };
    // The owner is spread last, so it wins over one of the same name in the caller's parameters.
    const queryParams = { ...options.extras?.queryParams, ...owner };
    super.createNewRow({ ...options, extras: { ...options.extras, queryParams } });
  }

  private async chooseCliente(): Promise<{ idCliente: number } | undefined> {
    const cliente = await this.service.selectUserCliente();
    // No choice stays undefined, which `createFor` takes as the sign to stop.
    return cliente && { idCliente: Number(cliente.idreg) };
  }
}
