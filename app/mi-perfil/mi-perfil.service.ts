import { inject, Injectable } from '@angular/core';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import type { Persona } from '@app/personas/persona.model';
import { personasSchema } from '@app/personas/personas.schema';
import type { TripCliente, TripPerson } from '@app/servicios/servicio.model';
import { answered } from '@core/api/api-error';
import { AuthService } from '@core/auth/auth.service';
import { ALERTA_TIPO_43, ALERTA_TIPO_49, ALERTA_TIPO_50 } from '@core/constants/notifications';
import { AppEntityService } from '@core/entity/app-entity.service';
import { EntityQuery } from '@core/entity/entity-query';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import type { SaveRowOptions } from '@core/entity/model-service-options';
import { NotificationsService } from '@core/realtime/notifications.service';
import { rowActionsFor } from '@core/realtime/row-actions';
import { untilAnswered } from '@core/api/until-answered';
import { WebsocketService } from '@core/realtime/websocket.service';
import { deepMerge } from '@core/util/deep';
import type { RowId } from '@core/util/rows';
import { goOnWith } from '@core/util/told';
import { firstValueFrom, type Observable, tap } from 'rxjs';

const CLIENTE = 'user{idUser}(nombre,apellidos),empresa{idEmpresa}(razonSocial,entidad)';

/** What users keep for themselves: their addresses, passengers, billing data. */
@Injectable({ providedIn: 'root' })
export class MiPerfilService extends AppEntityService {
  private readonly push = inject(NotificationsService);

  /** A new coupon is announced; a new company to be billed, or a device that has signed in, waits in the list. */
  readonly cupones = this.push.own({
    types: [ALERTA_TIPO_50],
    attend: true,
    open: ({ idreg }) => this.navigate(['/mi-perfil/cupones'], { queryParams: { idreg } }),
  });
  readonly avisos = this.push.own({
    types: [ALERTA_TIPO_43, ALERTA_TIPO_49],
    silent: true,
    attend: true,
    open: ({ idDevice }) =>
      idDevice
        ? this.navigate(['/device', idDevice])
        : this.navigate(['/mi-perfil/mis-datos-facturacion'], { queryParams: { miPerfil: true } }),
  });

  constructor() {
    super();
    // Whoever is taken in by a company, or let go, books for it from then on, or no more.
    const { admission } = inject(AuthService);
    const links = rowActionsFor(admission, () => this.user.isCliente, inject(WebsocketService), 'clientes');
    const subscription = links.subscribe(({ data, isIncomplete }) => {
      const isOwn = isIncomplete || [data].flat().some(({ idUser }) => idUser === this.user.idreg);
      if (isOwn) void untilAnswered(this, () => this.user.refreshClientes());
    });
    this.subscriptions.push(subscription);
  }

  /** What users store of their own account, and of the address where they live, holds for the session at once. */
  override saveRow<Row extends object = EntityRow>(
    query: EntityQuery<Row>,
    row: Row,
    options?: SaveRowOptions,
  ): Observable<Row | number> {
    const { plural } = query.name;
    return super.saveRow(query, row, options).pipe(
      tap((answer) => {
        const own = this.user.instant;
        if (!own || typeof answer !== 'object') return;
        if (plural === 'users') void this.user.set(deepMerge(own, answer));
        const isHome = plural === 'direcciones' && (answer as EntityRow).idreg === own.idDireccion;
        if (isHome) void this.user.set({ ...own, direccion: answer });
      }),
    );
  }

  /** For whom something new is: the client that the user is, or one that staff choose; nothing without a choice. */
  selectUserCliente(origin?: string): Promise<TripCliente | undefined> {
    return selectUserCliente(this, { canCreate: false, origin });
  }

  /** A client's name and kind; nothing when they can't be read. */
  async requestCliente(idCliente: number): Promise<TripCliente | undefined> {
    const own = this.user.clientes.find(({ idreg }) => idreg === idCliente);
    if (own) return own;
    const read = this.api.get<TripCliente | null>(`cliente?id=${idCliente}&rel=${CLIENTE}`);
    const cliente = await firstValueFrom(read, { defaultValue: null }).catch(goOnWith(null));
    return cliente ?? undefined;
  }

  /** Another passenger of the same client, or of nobody, who has the number already. */
  findPasajeroCliente(
    idCliente: number | null,
    telefono: string,
    idPasajero: RowId | null | undefined,
  ): Promise<Persona | null> {
    const query = `idCliente=${idCliente}&telefono=${encodeURIComponent(telefono)}&idPasajero=${idPasajero}`;
    return firstValueFrom(this.api.get<Persona | null>(`findPasajeroCliente?${query}`));
  }

  /** The key of a passenger of nobody: of whoever has the number, who may have been looked for by now, or else of a new one. */
  async keep(
    { nombre = '', apellidos = '', telefono = '' }: TripPerson,
    sought?: Promise<Persona | null>,
  ): Promise<number> {
    const known = await (sought ?? this.findPasajeroCliente(null, telefono!, NEW));
    if (known) return Number(known.idreg);
    const persona: Persona = {
      idreg: NEW,
      idCliente: null,
      idFlota: Number(this.user.flota?.idreg) || null,
      nombre,
      apellidos,
      telefono,
      email: '',
      cargoPasajero: true,
      observaciones: null,
      idAtributosPersona: null,
      idRequisitosVehiculo: null,
      idRequisitosConductor: null,
    };
    const saved = await answered(this.saveRow(new EntityQuery(personasSchema), persona));
    return Number(typeof saved === 'object' ? saved.idreg : saved);
  }
}
