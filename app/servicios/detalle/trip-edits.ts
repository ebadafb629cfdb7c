/*
 * Corrects a stored trip. Each correction first settles what is to change, often by asking the
 * user, and sends nothing if the question is closed without a choice. Changes to the trip itself
 * go through `edit`, those to one vehicle through `prestacionDoAction`, both under an action's
 * name. Client, kind of passenger and `cargoPasajero` depend on each other, so whatever changes
 * one of the first two works out the third anew with `passengerPays`.
 */
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import {
  estadosServicio,
  IMPORTE_TAXIMETRO,
  PASAJERO_ANONIMO,
  PASAJERO_CLIENTE,
  PASAJERO_PERSONA,
  SERVICIO_CONFIRMADO,
  SERVICIO_PENDIENTE,
  TIPO_SERVICIO_CALLE,
  TIPO_SERVICIO_PARADA,
  TIPO_SERVICIO_SOLICITUD,
} from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { passengerPays } from '../reglas/payments';
import { isKept, usaTarifas } from '../reglas/prices';
import { isCancelled } from '../reglas/times';
import type { Pasajero, Prestacion, Servicio, TripPerson } from '../servicio.model';
import { removePasajeros } from '../servicio/guardado';
import type { ServiciosService } from '../servicios.service';
import type { TripActions } from './trip-acting';

/**
 * The kinds a trip can be switched to. One whose own kind is not among them is offered all three,
 * any other the remaining two.
 */
const KINDS = [
  { tipo: TIPO_SERVICIO_SOLICITUD, text: 'reservar.solicitud' },
  { tipo: TIPO_SERVICIO_CALLE, text: 'home.servicio_calle' },
  { tipo: TIPO_SERVICIO_PARADA, text: 'home.servicio_parada' },
];
const REVIVED = [SERVICIO_PENDIENTE, SERVICIO_CONFIRMADO];

/** What can be corrected of a trip: its kind, its state, its client, and who travels. */
export class TripEdits {
  /**
   * The trip comes as a function, so that each call reads the current row and not the one from
   * when this object was made.
   */
  constructor(
    private readonly servicios: ServiciosService,
    private readonly trip: () => Servicio,
    private readonly actions: TripActions,
  ) {}

  /**
   * Sends the key with the changed fields alone. `changes` is spread last, so an `idreg` in it
   * would replace the trip's own.
   */
  edit(action: string, changes: Partial<Servicio>): Promise<Servicio | false> {
    const { idreg } = this.trip();
    return this.actions.run(action, () => this.servicios.servicioDoAction(action, { idreg, ...changes }));
  }

  async cambiarTipoServicio(): Promise<void> {
    const others = KINDS.filter(({ tipo }) => tipo !== this.trip().tipo);
    const tipo = await this.servicios.showActionSheet<number | undefined>(
      others.map((kind) => ({ text: kind.text, handler: () => kind.tipo })),
      { header: 'servicio.cambiarTipoServicio', cancelHandler: () => undefined },
    );
    if (tipo) await this.edit('servicios.cambiarTipo', { tipo });
  }

  /** A cancelled trip comes back to life. */
  async cambiarEstadoServicio(): Promise<boolean> {
    // Checked here as well as by whatever offers it: only a super user may do this, and only with
    // a cancelled trip.
    if (!this.servicios.user.isSuper || !isCancelled(this.trip())) return false;
    const offered = estadosServicio.filter(({ value }) => REVIVED.includes(value));
    const estado = await this.servicios.showActionSheet<number | undefined>(
      offered.map(({ display: text, icon, value }) => ({ text, icon, handler: () => value })),
      { header: 'servicios.cambiarEstadoServicio', cancelHandler: () => undefined },
    );
    // Compared with undefined, so that a state with the value 0 would still count as a choice.
    // True means that the edit was answered with a trip.
    return estado !== undefined && !!(await this.edit('servicios.edit.estado', { estado }));
  }

  async changeCliente(): Promise<void> {
    const { servicios } = this;
    if (!servicios.clienteEsModificable(this.trip())) {
      await servicios.showAlert({ message: 'servicio.noPuedeCambiarCliente' });
      return;
    }
    const cliente = await selectUserCliente(servicios);
    if (!cliente) return;
    // A client without a user account travels as anonymous.
    const tipoPasajero = cliente.idUser ? PASAJERO_CLIENTE : PASAJERO_ANONIMO;
    const cargoPasajero = passengerPays(cliente, tipoPasajero);
    // Every vehicle starts afresh under the new client: no passengers, and the price by taximeter.
    const anew = { pasajeros: [], tipoImporte: IMPORTE_TAXIMETRO, cargoPasajero, tipoPasajero };
    // Read after the choice, so what changed while the list was open is not overwritten with older
    // data.
    const trip = this.trip();
    await this.edit('servicios.edit.changeCliente', {
      ...trip,
      cliente,
      idCliente: cliente.idreg,
      idCreador: servicios.user.proveedor?.idreg ?? null,
      prestaciones: trip.prestaciones?.map((one) => ({ ...one, ...anew })),
    });
  }

  /** From a named person back to the client, and from the client, or nobody known, to a person. */
  async changePasajero(prestacion: Prestacion): Promise<void> {
    const { idCliente, cliente } = this.trip();
    const tipoPasajero = idCliente ? PASAJERO_CLIENTE : PASAJERO_ANONIMO;
    const changes =
      prestacion.tipoPasajero === PASAJERO_PERSONA
        ? {
            pasajeros: removePasajeros(prestacion.pasajeros),
            tipoPasajero,
            cargoPasajero: passengerPays(cliente, tipoPasajero),
          }
        : await this.selectPasajero(prestacion);
    // Picking nobody leaves `changes` undefined, and the vehicle as it was.
    const action = 'servicios.edit.pasajero';
    if (changes) await this.actions.prestacionDoAction(action, { ...prestacion, ...changes });
  }

  private async selectPasajero(prestacion: Prestacion): Promise<Partial<Prestacion> | undefined> {
    const { idCliente, cliente, prestaciones = [] } = this.trip();
    // Nobody is offered twice on one trip. Vehicles without a person add nothing: persons 4, none
    // and 9 give [4, 9], and with an empty list the filter is dropped altogether.
    const travelling = prestaciones
      .filter(isKept)
      .flatMap(({ pasajeros }) => pasajeros?.find(isKept)?.idPersona ?? []);
    const person = await this.servicios.pickRow<TripPerson & { cargoPasajero?: unknown }>({
      route: 'mi-perfil/personas',
      canCreate: true,
      filter: travelling.length ? { AND: [['idreg', 'not in', travelling as number[]]] } : undefined,
      initialize: { idCliente: idCliente ?? null },
      queryParamsForDetail: { idCliente, usaTarifas: usaTarifas(cliente) },
    });
    if (!person?.idreg) return undefined;
    // The link is new even where the person is not, hence `NEW` as its key beside the person's
    // real one.
    const link: Pasajero = { idreg: NEW, idPersona: person.idreg, persona: person };
    return {
      pasajeros: [...removePasajeros(prestacion.pasajeros), link],
      tipoPasajero: PASAJERO_PERSONA,
      cargoPasajero: passengerPays(cliente, PASAJERO_PERSONA, person),
    };
  }
}
