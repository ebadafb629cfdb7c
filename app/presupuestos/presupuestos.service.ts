import { inject, Injectable } from '@angular/core';
import { ApiErrorCode, apiErrorCode } from '@core/api/api-error';
import { ALERTA_TIPO_32, ALERTA_TIPO_36 } from '@core/constants/notifications';
import { estadosPresupuesto } from '@core/constants/quotes';
import { saveAddedUp } from '@core/entity/added-up';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntityQuery } from '@core/entity/entity-query';
import type { EntityRow as Row } from '@core/entity/entity-schema';
import type { SaveRowOptions } from '@core/entity/model-service-options';
import { openRecord } from '@core/entity/open-record';
import { NotificationsService } from '@core/realtime/notifications.service';
import { shownRows } from '@core/pages/detail/own-rows';
import { firstValueFrom, type Observable } from 'rxjs';
import type { Prestacion } from '@app/servicios/servicio.model';
import type { DetallePresupuesto, Presupuesto } from './presupuesto.model';
import { addedUp } from './presupuesto-rules';
import { presupuestosSchema } from './presupuestos.schema';

export type PresupuestoAction = 'emitir' | 'aceptar' | 'rechazar' | 'cancelar';

const stateOf = (estado: number | string | null | undefined) =>
  estadosPresupuesto.find(({ value }) => String(value) === String(estado));

/** Quotes, wherever they are spoken of. */
@Injectable({ providedIn: 'root' })
export class PresupuestosService extends AppEntityService {
  override readonly schema = presupuestosSchema;

  /** The notifications that quotes are the subject of. */
  readonly notificaciones = inject(NotificationsService).own({
    types: [ALERTA_TIPO_32, ALERTA_TIPO_36],
    screen: 'app-presupuesto-detail',
    dataId: 'idPresupuesto',
    open: ({ idPresupuesto }) => this.navegarPresupuesto(Number(idPresupuesto)),
  });

  /**
   * A step of a quote. Asked from one of its trips (`idServicio`) it answers that trip, with the number of trips of
   * the quote (`serviciosCount`). A failure is told before it reaches the caller.
   */
  async doPresupuestoAction<Answer extends object = Presupuesto>(
    action: PresupuestoAction,
    id: number,
    params: Readonly<Record<string, string | number>> = {},
  ): Promise<Answer> {
    const row = { idreg: id };
    const answer: object = await this.act(`presupuestos.${action}`, row, {
      body: {},
      params: Object.entries(params).map((pair) => pair.join('=')),
      isPlain: true,
    });
    return answer as Answer;
  }

  /** A step of its own changes no lines. */
  override saveRow<R extends object = Row>(
    query: EntityQuery<R>,
    row: R,
    options?: SaveRowOptions,
  ): Observable<R | number> {
    const save = (one: R) => super.saveRow(query, one, options);
    if (options?.action) return save(row);
    return saveAddedUp(save, row, addedUp as unknown as (sent: R, stored: R) => R | undefined);
  }

  /** A line without an amount is mostly an oversight: whoever issues a quote is asked about it. */
  async confirmImportes(detalles: readonly DetallePresupuesto[] = []): Promise<boolean> {
    if (shownRows(detalles).every(({ total }) => Number(total))) return true;
    const message = 'presupuesto.emitirPresupuestoSinImporte';
    return this.showAlert({ header: 'common.Atencion', message, YesNo: true });
  }
  /** The same from one of its trips, which doesn't know the others, and may show what it was to cost before. */
  async confirmImportesOf(id: number, shown: readonly Pick<Prestacion, 'idreg' | 'importe'>[] = []) {
    const { detalles = [] } = await firstValueFrom(this.getRow(this.registerQuery(presupuestosSchema), id));
    const isOther = ({ idPrestacion, total }: DetallePresupuesto) =>
      shown.some(({ idreg, importe }) => idreg === idPrestacion && Number(importe) !== Number(total));
    if (!shownRows(detalles).some(isOther)) return this.confirmImportes(detalles);
    await this.showAlert({ message: 'presupuesto.otrosImportes' });
    await this.navegarPresupuesto(id);
    return false;
  }

  /** Reads a quote and shows it. False when its page is already open somewhere below; null when it is gone. */
  async navegarPresupuesto(id: number, { showLoader = false } = {}): Promise<Presupuesto | false | null> {
    const page = { path: `/presupuesto/${id}`, selector: 'app-presupuesto-detail' };
    try {
      return await openRecord(this, { schema: presupuestosSchema, id, showLoader, ...page });
    } catch (error) {
      if (apiErrorCode(error) !== ApiErrorCode.NOT_FOUND) throw error;
      await this.showAlert({ header: 'common.Atencion', message: 'presupuesto.noExiste' });
      return null;
    }
  }

  getTitleEstadoPresupuesto(estado: number | string | null | undefined): string {
    const state = stateOf(estado);
    return state ? (this.translate.instant(state.display) as string) : '';
  }
  estadoColorPresupuesto(estado: number | string | null | undefined): string {
    return stateOf(estado)?.color ?? '#666666';
  }
}
