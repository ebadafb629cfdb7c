/*
 * Sends the corrections made to a trip as named actions. Changes to the trip as a whole pass
 * through edit into TripActions.run, which refuses a second action while one runs and tells
 * failures; a change of passenger is about one vehicle and takes prestacionDoAction instead. The
 * trip comes from a function, so a method can read the newest record after a dialog. Closing a
 * dialog without a choice sends nothing.
 */
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import {
  estadosServicio,
  PASAJERO_ANONIMO,
  PASAJERO_CLIENTE,
  PASAJERO_PERSONA,
  SERVICIO_CONFIRMADO,
  SERVICIO_PENDIENTE,
  TIPO_SERVICIO_CALLE,
  TIPO_SERVICIO_PARADA,
  TIPO_SERVICIO_SOLICITUD,
} from '@core/constants/trips';
import { forOtherCliente, travelsIn } from '../reglas/vehicles';
import { passengerPays } from '../reglas/payments';
import { isCancelled } from '../reglas/times';
import type { Prestacion, Servicio } from '../servicio.model';
import type { ServiciosService } from '../servicios.service';
import { pickPersona } from '../shared/pick-persona';
import type { TripActions } from './trip-acting';

const KINDS = [
  { tipo: TIPO_SERVICIO_SOLICITUD, text: 'reservar.solicitud' },
  { tipo: TIPO_SERVICIO_CALLE, text: 'home.servicio_calle' },
  { tipo: TIPO_SERVICIO_PARADA, text: 'home.servicio_parada' },
];
const REVIVED = [SERVICIO_PENDIENTE, SERVICIO_CONFIRMADO];

/** What can be corrected of a trip: its kind, its state, its client, and who travels. */
export class TripEdits {
  constructor(
    private readonly servicios: ServiciosService,
    private readonly trip: () => Servicio,
    private readonly actions: TripActions,
  ) {}

  /**
   * Resolves to false when another action is still running or this one fails. The action's name is
   * also the marker that loading holds meanwhile.
   */
  edit(action: string, changes: Partial<Servicio>): Promise<Servicio | false> {
    const { idreg } = this.trip();
    return this.actions.run(action, () => this.servicios.servicioDoAction(action, { idreg, ...changes }));
  }

  async cambiarTipoServicio(): Promise<void> {
    // The present kind is left out: a trip of TIPO_SERVICIO_CALLE is offered solicitud and parada.
    const others = KINDS.filter(({ tipo }) => tipo !== this.trip().tipo);
    const tipo = await this.servicios.showActionSheet<number | undefined>(
      others.map((kind) => ({ text: kind.text, handler: () => kind.tipo })),
      { header: 'servicio.cambiarTipoServicio', cancelHandler: () => undefined },
    );
    if (tipo) await this.edit('servicios.cambiarTipo', { tipo });
  }

  /** A cancelled trip comes back to life. */
  async cambiarEstadoServicio(): Promise<boolean> {
    if (!this.servicios.user.isSuper || !isCancelled(this.trip())) return false;
    const offered = estadosServicio.filter(({ value }) => REVIVED.includes(value));
    const estado = await this.servicios.showActionSheet<number | undefined>(
      offered.map(({ display: text, icon, value }) => ({ text, icon, handler: () => value })),
      { header: 'servicios.cambiarEstadoServicio', cancelHandler: () => undefined },
    );
    // Compared with undefined, so that a state numbered 0 would still count as chosen. True means
    // that the edit has answered with a trip.
    return estado !== undefined && !!(await this.edit('servicios.edit.estado', { estado }));
  }

  async changeCliente(): Promise<void> {
    const { servicios } = this;
    // The comma expression shows the alert and then yields false, so a refusal also skips the
    // client search.
    const mayChange = async () =>
      servicios.clienteEsModificable(this.trip()) ||
      (await servicios.showAlert({ message: 'servicio.noPuedeCambiarCliente' }), false);
    const cliente = (await mayChange()) && (await selectUserCliente(servicios));
    // While somebody is looked for, the former client may have paid.
    if (!cliente || !(await mayChange())) return;
    // A client without a user account can't be the known passenger, so the vehicles become
    // anonymous.
    const tipoPasajero = cliente.idUser ? PASAJERO_CLIENTE : PASAJERO_ANONIMO;
    const cargoPasajero = passengerPays(cliente, tipoPasajero);
    const anew = { ...forOtherCliente, pasajeros: [], cargoPasajero, tipoPasajero };
    // Read after all the waiting, because the whole record is sent here, not just the changed
    // fields. In each vehicle anew is spread last, to win over the former client's values.
    const trip = this.trip();
    await this.edit('servicios.edit.changeCliente', {
      ...trip,
      cliente,
      idCliente: cliente.idreg,
      idCreador: servicios.user.proveedor?.idreg ?? null,
      prestaciones: trip.prestaciones?.map((one) => ({ ...one, ...anew })),
      // They were the former client's, too.
      cuponesUsers: trip.cuponesUsers?.map((one) => ({ ...(one as object), idServicio: null })),
    });
  }

  /** From a named person back to the client, and from the client, or nobody known, to a person. */
  async changePasajero(prestacion: Prestacion): Promise<void> {
    const trip = this.trip();
    // A named passenger needs no picker: persona stays undefined and the vehicle falls back to the
    // client, or to anonymous if the trip has no idCliente.
    const isNamed = prestacion.tipoPasajero === PASAJERO_PERSONA;
    const persona = isNamed ? undefined : await pickPersona(this.servicios, trip, prestacion);
    if (!isNamed && !persona) return;
    const other = trip.idCliente ? PASAJERO_CLIENTE : PASAJERO_ANONIMO;
    const changes = travelsIn(prestacion, trip.cliente, persona ? PASAJERO_PERSONA : other, persona);
    await this.actions.prestacionDoAction('servicios.edit.pasajero', { ...prestacion, ...changes });
  }
}
