import { inject, Injectable } from '@angular/core';
import { isNotFound } from '@core/api/api-error';
import { ALERTA_TIPO_51, ALERTA_TIPO_52, ALERTA_TIPO_53 } from '@core/constants/notifications';
import { AppEntityService } from '@core/entity/app-entity.service';
import { openRecord } from '@core/entity/open-record';
import { NotificationsService } from '@core/realtime/notifications.service';
import { firstValueFrom } from 'rxjs';
import type { Derivado } from './derivado.model';
import { derivadosSchema } from './derivados.schema';

type Both = Required<Pick<Derivado, 'flotaEmisora' | 'flotaReceptora'>>;

const SCREEN = 'app-derivado-detail';

/** What fleets agree on about trips that they hand to each other. */
@Injectable({ providedIn: 'root' })
export class DerivadosService extends AppEntityService {
  override readonly schema = derivadosSchema;

  /** Another fleet has made, changed or ended one. */
  readonly notificaciones = inject(NotificationsService).own({
    types: [ALERTA_TIPO_51, ALERTA_TIPO_52, ALERTA_TIPO_53],
    screen: SCREEN,
    dataId: 'idDerivado',
    open: ({ idDerivado }) => this.navegarDerivado(Number(idDerivado)),
  });

  /** The fleet that hands out this code, beside one's own; nothing when it was refused, which has been told. */
  async selectFlotaReceptora(
    idFlotaEmisora: number | undefined,
    codigoReferido: string,
  ): Promise<Both | undefined> {
    const body = { idFlotaEmisora, codigoReferidoReceptora: codigoReferido };
    const request = this.api.post<Both>('derivados.selectFlotaReceptora', body, { useCache: false });
    try {
      return await firstValueFrom(request);
    } catch (error) {
      await this.tellFailure(error);
      return undefined;
    }
  }

  /** Opens an agreement to be read; null when it is gone, which is told. */
  async navegarDerivado(id: number, { showLoader = false } = {}): Promise<Derivado | false | null> {
    const page = { path: `/derivado/${id}`, selector: SCREEN, queryParams: { isLocked: true } };
    try {
      return await openRecord(this, { schema: derivadosSchema, id, showLoader, ...page });
    } catch (error) {
      if (!isNotFound(error)) throw error;
      await this.showAlert({ header: 'common.Atencion', message: 'derivado.noExiste' });
      return null;
    }
  }
}
