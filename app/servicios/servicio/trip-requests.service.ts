import { inject, Injectable } from '@angular/core';
import { answered, failureText } from '@core/api/api-error';
import { SessionScope } from '@core/base/session-scope';
import { NO_PAGADA, PENDIENTE_PASARELA } from '@core/constants/payments';
import { PRESTACION_ACEPTADA } from '@core/constants/trips';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import type { ApiSearchClause } from '@core/entity/clauses';
import { FileSystemPlugin } from '@core/plugins/file-system.plugin';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { type DocumentAnswer, receiveFile } from '@core/plugins/received-file';
import { pause } from '@core/util/pause';
import { goOnWith } from '@core/util/told';
import { firstValueFrom } from 'rxjs';
import { prestacionesSchema } from '../prestaciones.schema';
import type { Prestacion, PrestacionRow, Servicio } from '../servicio.model';
import { serviciosSchema } from '../servicios.schema';
import { TripRulesService } from './trip-rules.service';

/** A trip, or what of it is to change. */
export interface ServicioChange extends Partial<Servicio> {
  /** Cancelled along with this one: the way there, or back. */
  idServicioContra?: Servicio['idreg'];
}

export interface PrestacionActionOptions {
  /** False leaves it to the caller to tell a failure. */
  alertError?: boolean;
  /** Further parameters of the address: "forzarPago=1". */
  params?: string;
}

const WATCHED = ['servicio', 'prestacion'].flatMap((entity) =>
  ['created', 'updated', 'deleted'].map((field) => `${entity}.${field}`),
);

/** What trips ask of the back-end. Each action answers the whole trip, which lists and records then show. */
@Injectable()
export abstract class TripRequestsService extends TripRulesService {
  override readonly schema = serviciosSchema;
  private readonly files = inject(FileSystemPlugin);
  private readonly geolocation = inject(GeolocationPlugin);
  private readonly scope = inject(SessionScope);

  getServicio(id: number): Promise<Servicio> {
    return firstValueFrom(this.getRow(this.registerQuery(serviciosSchema), id));
  }

  /** An action on a whole trip, named by its permission: "servicios.cancelar". */
  async servicioDoAction(
    action: string,
    servicio: ServicioChange,
    { alertError }: Pick<PrestacionActionOptions, 'alertError'> = {},
  ): Promise<Servicio> {
    const body = { ...this.clone(servicio), idModifier: this.user.idreg };
    const answer = await this.act<Servicio>(action, servicio, { body, alertError });
    this.calendars?.updateReserva(answer);
    return answer;
  }

  /** An action on one vehicle of a trip; the other vehicles stay out of it. */
  async prestacionDoAction(
    action: string,
    servicio: ServicioChange,
    prestacion: Prestacion,
    { alertError, params }: PrestacionActionOptions = {},
  ): Promise<Servicio> {
    if (this.isCalendarioRequired) {
      this.calendars?.alertCalendarioObligatorio();
      return servicio as Servicio;
    }
    const { idregNew: _, ...acted } = this.clone(prestacion);
    const body = { ...this.clone(servicio), idModifier: this.user.idreg, prestaciones: [acted] };
    const answer = await this.act<Servicio>(action, servicio, { body, params, alertError });
    this.calendars?.updateReserva(answer);
    const now = answer.prestaciones?.find(({ idreg }) => idreg === prestacion.idreg);
    if (now && this.miPrestacion(now)) {
      // Some drivers needn't be asked.
      const isAccepted = action === 'servicios.asignar' && now.estado === PRESTACION_ACEPTADA;
      this.saveConductorPosition(isAccepted ? 'servicios.aceptar' : action, answer, now);
    }
    return answer;
  }

  /** Where the driver was when he did it. Nobody waits for it, and nobody misses it. */
  saveConductorPosition(action: string, { idreg }: ServicioChange, prestacion?: Prestacion): void {
    const found = pause(300).then(() => this.geolocation.getCurrentPosition({}, 'ServiciosService'));
    const save = async () => {
      // The device takes its time: by then somebody else may sit here.
      const position = await this.scope.hear(found);
      if (!position) throw new Error('No position');
      const { latitude, longitude } = position.coords;
      const body = { coords: `${latitude},${longitude}`, action, idPrestacion: prestacion?.idreg ?? null };
      await this.call('PUT', `servicios.saveConductorPosition?id=${idreg}`, body);
    };
    void save().catch(goOnWith());
  }

  /** Failures are the caller's. */
  aceptarOferta(servicio: ServicioChange, body: { idServicio: number; idOferta: number }): Promise<Servicio> {
    return this.act<Servicio>('servicios.aceptarOferta', servicio, { body, alertError: false });
  }

  /** A client's payment at a gateway that was left half-way is none. */
  undoPendientesPasarela(servicio: Servicio, alertError = true): Promise<Servicio> {
    const body = this.clone(servicio);
    for (const one of body.prestaciones ?? []) if (one.pagada === PENDIENTE_PASARELA) one.pagada = NO_PAGADA;
    return this.act('servicios.undoPendientesPasarela', servicio, { body, alertError });
  }

  /** Whether an address will do, and what the platform knows of it; nothing when the question failed. */
  validateDireccion<Answer = unknown>(body: object): Promise<Answer | undefined> {
    return this.ask('servicios.validateDireccion', body);
  }

  /** What a trip costs on its day, and whether it can be; `silent` tells no failure, `refused` hears the reason. */
  validateFecha<Answer = unknown>(
    servicio: Servicio,
    silent = false,
    refused?: (reason: string) => void,
  ): Promise<Answer | undefined> {
    return this.ask('servicios.validateFecha', servicio, silent, refused);
  }

  /** The vehicles of trips that changed after a moment, as the trips list has them. */
  auditCacheServicios(since: string, host: object = this): Promise<PrestacionRow[]> {
    const query = new EntityQuery(new EntityModel(prestacionesSchema, this.translate));
    const search: ApiSearchClause = { OR: WATCHED.map((field) => [field, '>', since]) };
    return firstValueFrom(this.getRows(query, { host, search, paginate: false, showLoader: false }));
  }

  /** The found trips as a spreadsheet, on this device. */
  exportarExcel(clauses: ApiSearchClause | null): Promise<DocumentAnswer | undefined> {
    return this.fetchDocument('servicios.exportarExcel', clauses);
  }

  /** The receipt of a vehicle's ride, on this device or in somebody's mail. */
  imprimirTicket(
    servicio: Servicio,
    prestacion: Prestacion,
    email: string | null = null,
  ): Promise<DocumentAnswer | undefined> {
    return this.fetchDocument('servicios.imprimirTicket', { email, servicio, prestacion });
  }

  private async fetchDocument(action: string, body: unknown): Promise<DocumentAnswer | undefined> {
    const answer = await this.ask<DocumentAnswer>(action, body);
    if (!answer) return undefined;
    try {
      await receiveFile(this.files, answer);
    } catch (error) {
      void this.showError({ error });
    }
    return answer;
  }

  protected call<Answer>(method: 'GET' | 'POST' | 'PUT', url: string, body?: unknown): Promise<Answer> {
    return answered(this.api.request<Answer>(method, url, { body }));
  }

  /** A question without a row; what the back-end says against it is told here. */
  private async ask<Answer>(
    action: string,
    body: unknown,
    silent = false,
    refused?: (reason: string) => void,
  ): Promise<Answer | undefined> {
    try {
      return await this.call<Answer>('POST', action, body);
    } catch (error) {
      refused?.(failureText(error));
      if (!silent) await this.tellFailure(error);
      return undefined;
    }
  }
}
