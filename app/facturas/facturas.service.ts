import { Injectable } from '@angular/core';
import type { Servicio } from '@app/servicios/servicio.model';
import { NoAnswerError } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import { AppEntityService } from '@core/entity/app-entity.service';
import { firstValueFrom, throwIfEmpty } from 'rxjs';
import { invoicesOf } from './facturar';

export interface FacturarAnswer {
  /** The client has the invoices by mail. */
  sendMail?: boolean;
}

/** Invoices, wherever they are spoken of. */
@Injectable({ providedIn: 'root' })
export class FacturasService extends AppEntityService {
  override readonly schema = { name: 'facturas' };

  /** Bills a finished trip. A failure is told before it reaches the caller. */
  async facturarServicioAutomaticamente(servicio: Servicio): Promise<FacturarAnswer> {
    const body = { facturas: invoicesOf(servicio, AppConfig.idEmpresa, new Date()), servicio };
    const request = this.api.post<FacturarAnswer>('facturas.facturarServicio', body);
    try {
      return await firstValueFrom(request.pipe(throwIfEmpty(() => new NoAnswerError())));
    } catch (error) {
      await this.showAlert({ header: 'common.error', message: 'facturas.errorFacturandoServicio' });
      throw error;
    }
  }
}
