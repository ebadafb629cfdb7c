import { Directive } from '@angular/core';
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
import { isKept } from '../reglas/prices';
import { arrivalAfter, isCancelled } from '../reglas/times';
import type { Pasajero, Prestacion, Servicio, TripPerson } from '../servicio.model';
import { TripActing } from './trip-acting';

const KINDS = [
  { tipo: TIPO_SERVICIO_SOLICITUD, text: 'reservar.solicitud' },
  { tipo: TIPO_SERVICIO_CALLE, text: 'home.servicio_calle' },
  { tipo: TIPO_SERVICIO_PARADA, text: 'home.servicio_parada' },
];
const REVIVED = [SERVICIO_PENDIENTE, SERVICIO_CONFIRMADO];

/** Last layer: what can be corrected of the trip itself. */
@Directive()
export abstract class TripEdits extends TripActing {
  protected override readonly menuActions = {
    cambiarTipoServicio: () => this.cambiarTipoServicio(),
    cambiarEstadoServicio: () => this.cambiarEstadoServicio(),
    cancelarServicio: () => this.serviceDoAction('servicios.cancelar'),
    cambiarCliente: () => this.changeCliente(),
    navigateServiciosCliente: () => this.navigateServiciosCliente(),
  };

  private edit(action: string, changes: Partial<Servicio>): Promise<Servicio | false> {
    const { idreg } = this.row;
    return this.run(action, () => this.service.servicioDoAction(action, { idreg, ...changes }).catch(told));
  }

  async cambiarTipoServicio(): Promise<void> {
    const others = KINDS.filter(({ tipo }) => tipo !== this.row.tipo);
    const tipo = await this.showActionSheet<number | undefined>(
      others.map((kind) => ({ text: kind.text, handler: () => kind.tipo })),
      { header: 'servicio.cambiarTipoServicio', cancelHandler: () => undefined },
    );
    if (tipo) await this.edit('servicios.cambiarTipo', { tipo });
  }

  /** A cancelled trip comes back to life. */
  async cambiarEstadoServicio(): Promise<boolean> {
    if (!this.user.isSuper || !isCancelled(this.row)) return false;
    const offered = estadosServicio.filter(({ value }) => REVIVED.includes(value));
    const estado = await this.showActionSheet<number | undefined>(
      offered.map(({ display: text, icon, value }) => ({ text, icon, handler: () => value })),
      { header: 'servicios.cambiarEstadoServicio', cancelHandler: () => undefined },
    );
    return estado !== undefined && !!(await this.edit('servicios.edit.estado', { estado }));
  }

  // Times

  onFechaRecogidaChange(): Promise<void> {
    const { recogida, llegada } = this.frm.value as Pick<Servicio, 'recogida' | 'llegada'>;
    const { duration } = this.row.route ?? {};
    const arrival = duration ? arrivalAfter(recogida, duration) : llegada;
    return this.sendTimes('servicios.edit.recogida', { recogida, llegada: arrival });
  }
  onFechaLlegadaChange(): Promise<void> {
    // An arrival before the pickup is told at the field.
    if (this.frm.controls['llegada'].invalid) return Promise.resolve();
    return this.sendTimes('servicios.edit.llegada', { llegada: this.frm.value.llegada });
  }

  /** A time that was refused goes back to what is agreed. */
  private async sendTimes(action: string, times: Partial<Servicio>): Promise<void> {
    if (!this.initialized || !this.loaded || this.refreshing) return;
    // From here on the back-end's word counts.
    this.frm.markAsPristine();
    if (await this.edit(action, times)) return;
    // They may have become others by now.
    await this.readAgain();
    const { recogida, llegada } = this.pristine!;
    this.frm.patchValue({ recogida, llegada }, { emitEvent: false });
    this.frm.markAsPristine();
  }

  // Client

  async changeCliente(): Promise<void> {
    const { service, user } = this;
    if (!service.clienteEsModificable(this.row)) {
      await this.showAlert({ message: 'servicio.noPuedeCambiarCliente' });
      return;
    }
    const cliente = await selectUserCliente(service);
    if (!cliente) return;
    const tipoPasajero = cliente.idUser ? PASAJERO_CLIENTE : PASAJERO_ANONIMO;
    const cargoPasajero = passengerPays(cliente, tipoPasajero);
    const anew = { pasajeros: [], tipoImporte: IMPORTE_TAXIMETRO, cargoPasajero, tipoPasajero };
    await this.edit('servicios.edit.changeCliente', {
      ...this.row,
      cliente,
      idCliente: cliente.idreg,
      idCreador: user.proveedor?.idreg ?? null,
      prestaciones: this.row.prestaciones?.map((one) => ({ ...one, ...anew })),
    });
  }

  async navigateServiciosCliente(): Promise<void> {
    await this.navigate(['/servicios'], { queryParams: { idCliente: this.row.idCliente } });
  }

  // Passengers

  /** From a named person back to the client, and from the client, or nobody known, to a person. */
  async changePasajero(prestacion: Prestacion): Promise<void> {
    const { idCliente, cliente } = this.row;
    const tipoPasajero = idCliente ? PASAJERO_CLIENTE : PASAJERO_ANONIMO;
    const changes =
      prestacion.tipoPasajero === PASAJERO_PERSONA
        ? {
            pasajeros: this.removePasajeros(prestacion),
            tipoPasajero,
            cargoPasajero: passengerPays(cliente, tipoPasajero),
          }
        : await this.selectPasajero(prestacion);
    if (changes) await this.prestacionDoAction('servicios.edit.pasajero', { ...prestacion, ...changes });
  }

  private async selectPasajero(prestacion: Prestacion): Promise<Partial<Prestacion> | undefined> {
    const { idCliente, cliente, prestaciones = [] } = this.row;
    const travelling = prestaciones
      .filter(isKept)
      .flatMap((one) => this.availablePasajeros(one)[0]?.idPersona ?? []);
    const person = await this.service.pickRow<TripPerson & { cargoPasajero?: unknown }>({
      route: 'mi-perfil/personas',
      selected: cliente?.user?.idreg,
      canCreate: true,
      filter: travelling.length ? { AND: [['idreg', 'not in', travelling as number[]]] } : undefined,
      initialize: { idCliente: idCliente ?? null },
      queryParamsForDetail: { idCliente, usaTarifas: this.usaTarifas },
    });
    if (!person?.idreg) return undefined;
    const link: Pasajero = { idreg: NEW, idPersona: person.idreg, persona: person };
    return {
      pasajeros: [...this.removePasajeros(prestacion), link],
      tipoPasajero: PASAJERO_PERSONA,
      cargoPasajero: passengerPays(cliente, PASAJERO_PERSONA, person),
    };
  }

  /** Stored links are marked, for the back-end to remove. */
  private removePasajeros({ pasajeros = [] }: Prestacion): Pasajero[] {
    return pasajeros
      .filter(({ idreg }) => idreg !== NEW)
      .map((link) => ({ ...link, idreg: -Math.abs(Number(link.idreg)) }));
  }
  private availablePasajeros({ pasajeros = [] }: Prestacion): Pasajero[] {
    return pasajeros.filter(isKept);
  }

  get usaTarifas(): boolean {
    return !!this.row.cliente?.empresa?.atributosCliente?.['usaTarifas'];
  }
}

/** The user has read why it was refused. */
const told = (): undefined => undefined;
