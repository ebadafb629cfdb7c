import { inject, Injectable } from '@angular/core';
import { selectUserCliente, type SelectUserClienteOptions } from '@app/clientes/shared/select-user-cliente';
import type { TripCliente } from '@app/servicios/servicio.model';
import { answered } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import {
  ENTIDAD_FISICA,
  TIPO_AUTONOMO,
  TIPO_CLIENTE,
  TIPO_EMPRESA_PROVEEDOR,
} from '@core/constants/companies';
import { ALERTA_TIPO_44 } from '@core/constants/notifications';
import { AppEntityService } from '@core/entity/app-entity.service';
import { type ApiSearchClause, combineClauses } from '@core/entity/clauses';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { NotificationsService } from '@core/realtime/notifications.service';
import { WebsocketService } from '@core/realtime/websocket.service';
import { firstValueFrom } from 'rxjs';
import type { Empresa, EmpresaCliente } from './empresa.model';
import { empresasClienteSchema, empresasProveedorSchema } from './empresas.schema';

/** The screens on which companies are made, as translation keys. */
const MADE_ON = { clientes: 'generic.clientes', proveedores: 'proveedores.proveedores' };
const LIVE: ApiSearchClause = ['deleted', 'is', null];

interface OpenOptions {
  showLoader?: boolean;
  refresh?: boolean;
}

/** Companies of every kind: who chooses one, what is done with its people, and the platform's own. */
@Injectable({ providedIn: 'root' })
export class EmpresasService extends AppEntityService {
  override readonly schema = empresasClienteSchema;
  private readonly ws = inject(WebsocketService);
  private ownCompany?: Empresa;

  readonly notificaciones = inject(NotificationsService).own({
    types: [ALERTA_TIPO_44],
    silent: true,
    open: ({ idEmpresa }) => this.openEmpresa(Number(idEmpresa)),
    attend: true,
  });

  constructor() {
    super();
    this.subscriptions.push(
      this.ws.empresaAppChanged.subscribe((empresa) => (this.ownCompany = empresa as unknown as Empresa)),
    );
  }

  override clearCache(): Promise<true> {
    this.ownCompany = undefined;
    return super.clearCache();
  }

  /** The company that runs the platform. */
  get empresaApp(): Promise<Empresa> {
    this.ownCompany ??= this.ws.empresaApp as Empresa | undefined;
    return this.ownCompany ? Promise.resolve(this.ownCompany) : this.requestEmpresaApp();
  }

  private async requestEmpresaApp(): Promise<Empresa> {
    const query = this.registerQuery(empresasProveedorSchema);
    const read = await firstValueFrom(this.getRow(query, AppConfig.idEmpresa));
    // What the channel has told meanwhile is newer.
    return (this.ownCompany ??= read);
  }

  // Choosing

  /** Clients choose among their own companies, everybody else in the list. */
  async selectEmpresaCliente({ filter, ...picker }: PickRowWishes = {}): Promise<Empresa | undefined> {
    const { user } = this;
    if (!user.isCliente) {
      const own: ApiSearchClause = { AND: [LIVE, ['tipo', '=', TIPO_CLIENTE]] };
      const title = 'generic.clientes';
      return this.pickEmpresa(MADE_ON.clientes, { ...picker, title, filter: combine(filter, own) });
    }
    const companies = user.empresas as unknown as Empresa[];
    if (companies.length === 1) return companies[0];
    return this.showActionSheet<Empresa | undefined>(
      companies.map((empresa) => ({
        icon: empresa.entidad === ENTIDAD_FISICA ? 'person' : 'business',
        text: empresa.razonSocial,
        handler: () => empresa,
      })),
      { header: 'clientes.select_cliente', cancelHandler: () => undefined },
    );
  }

  /** Drivers have one; administrators choose among those of their fleet. */
  async selectEmpresaProveedor({
    filter,
    title = 'proveedores.proveedores',
    ...picker
  }: PickRowWishes = {}): Promise<Empresa | undefined> {
    const { user } = this;
    if (user.isConductor) return (user.proveedor?.empresa as unknown as Empresa) ?? undefined;
    const kinds: ApiSearchClause = {
      OR: [
        ['tipo', '=', TIPO_AUTONOMO],
        ['tipo', '=', TIPO_EMPRESA_PROVEEDOR],
      ],
    };
    const ofFleet: ApiSearchClause[] = user.isAdmin ? [['idFlota', '=', user.idFlota ?? null]] : [];
    const own: ApiSearchClause = { AND: [LIVE, kinds, ...ofFleet] };
    // Suppliers have a page of their own, on which one can be made on the way.
    const canCreate = picker.canCreate && user.hasPermission('app.administracion.proveedores');
    const route = canCreate ? 'proveedores' : 'empresas-selector';
    const wishes = { ...picker, canCreate, route, title, filter: combine(filter, own) };
    return this.pickEmpresa(MADE_ON.proveedores, wishes);
  }

  private async pickEmpresa(
    madeOn: string,
    options: PickRowWishes & { route?: string },
  ): Promise<Empresa | undefined> {
    const initialize = { madeOn, ...options.initialize };
    try {
      const usual = { route: 'empresas-selector', canCreate: false };
      return await this.pickRow<Empresa>({ ...usual, ...options, initialize });
    } catch (error) {
      void this.showError({ error });
      return undefined;
    }
  }

  /** For whom something is done: a person, a company, or a person for a company. */
  selectUserCliente(options: SelectUserClienteOptions = {}): Promise<TripCliente | undefined> {
    return selectUserCliente(this, options);
  }

  // A company's people; what the back-end refuses has been told when these fail

  desvincularCodigoReferido(idEmpresa: number): Promise<unknown> {
    const row = { idreg: idEmpresa };
    return this.act('empresas.desvincularCodigoReferido', row, { isPlain: true, showLoader: true });
  }
  toggleAdminEmpresa({ idreg, esAdminEmpresa }: EmpresaCliente): Promise<unknown> {
    return this.put(`clientes/${idreg}`, { idreg, esAdminEmpresa: !esAdminEmpresa });
  }
  vincularUsuario(email: string, idEmpresa: number): Promise<unknown> {
    return this.act('empresas.vincularUsuario', null, { body: { email, idEmpresa }, showLoader: true });
  }
  desvincularUsuario(idUser: number, idEmpresa: number): Promise<unknown> {
    return this.act('empresas.desvincularUsuario', null, { body: { idUser, idEmpresa }, showLoader: true });
  }

  /** The answer says no more than that it is done. */
  private async put(url: string, body: object): Promise<unknown> {
    try {
      return await answered(this.api.put(url, body, { showLoader: true }));
    } catch (error) {
      await this.tellFailure(error);
      throw error;
    }
  }

  /** Opens the company's page, or has it read again where it is in front. */
  async navegarEmpresa(idEmpresa: number, options: OpenOptions = {}): Promise<void> {
    try {
      await this.openEmpresa(idEmpresa, options);
    } catch (error) {
      await this.tellFailure(error);
    }
  }

  /** Answers whether its page is there. */
  private async openEmpresa(idEmpresa: number, { showLoader = false, refresh = true }: OpenOptions = {}) {
    const path = `/cliente/${idEmpresa}`;
    const isThere = () => this.router.url.split(/[?#]/)[0] === path;
    if (!isThere()) {
      const query = this.registerQuery(empresasClienteSchema);
      await this.preloadRow(query, idEmpresa, { showLoader, navigate: path });
    } else if (refresh) {
      this.refreshDetail.next(idEmpresa);
    }
    return isThere();
  }

  // Nothing uses this at present.

  delegarUsuario(email: string): Promise<unknown> {
    return this.act('empresas.delegarUsuario', null, { body: { email }, showLoader: true });
  }
}

const combine = (given: unknown, own: ApiSearchClause) => combineClauses(given as ApiSearchClause, own);
