import { inject, Injectable } from '@angular/core';
import { EmpresasService } from '@app/empresas/empresas.service';
import { fechaLimiteFacturacion } from '@app/servicios/reglas/billing';
import type { Servicio } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { failureText, NoAnswerError } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import type { ApiSearchClause } from '@core/entity/clauses';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import { AppEntityService } from '@core/entity/app-entity.service';
import { serverClock } from '@core/util/server-clock';
import { firstValueFrom, throwIfEmpty } from 'rxjs';
import { type Billed, invoicesOf } from './facturar';
import { type PrestacionPendiente, prestacionesPendientesSchema } from './prestaciones-pendientes.schema';

export interface FacturarAnswer {
  /** The client has the invoices by mail. */
  sendMail?: boolean;
}

/** Invoices, wherever they are spoken of. */
@Injectable({ providedIn: 'root' })
export class FacturasService extends AppEntityService {
  override readonly schema = { name: 'facturas' };
  private readonly servicios = inject(ServiciosService);

  constructor() {
    super();
    this.servicios.facturas = this;
  }

  /** Bills a finished trip. A failure is told before it reaches the caller. */
  facturarServicioAutomaticamente(servicio: Servicio): Promise<FacturarAnswer> {
    return this.facturar({ ...servicio, isAutomatic: true }, servicio);
  }

  /** Bills what the user chooses of a company's finished vehicles; false when nothing was billed. */
  async facturarPrestaciones(): Promise<FacturarAnswer | false> {
    const empresa = await this.injector.get(EmpresasService).selectEmpresaCliente({ canCreate: false });
    if (!empresa) return false;
    const { settings, now } = this.servicios.context();
    const chosen = await this.multiSelectRows<PrestacionPendiente>({
      name: 'facturar',
      route: 'prestaciones-pendientes',
      cssClass: 'full-size',
      filter: {
        AND: [
          ['servicio.recogida', '>=', fechaLimiteFacturacion(settings.facturacion, now)],
          ['servicio.cliente.idEmpresa', '=', empresa.idreg],
          ['idDetalleFactura', 'is', null],
        ],
      },
    });
    if (!chosen.length) return false;
    // A failure has been told.
    const prestaciones = await this.stillPending(chosen).catch(() => []);
    const cliente = prestaciones[0]?.servicio.cliente;
    return !!cliente && this.facturar({ cliente, prestaciones }).catch(() => false as const);
  }

  /** What was chosen, as it is now: somebody else may bill the same trips. */
  private async stillPending(chosen: readonly PrestacionPendiente[]): Promise<PrestacionPendiente[]> {
    const query = new EntityQuery(new EntityModel(prestacionesPendientesSchema, this.translate));
    const search: ApiSearchClause = {
      AND: [
        ['idreg', 'in', chosen.map(({ idreg }) => Number(idreg))],
        ['idDetalleFactura', 'is', null],
      ],
    };
    try {
      for (let known = -1; !query.completed && query.rows.length > known;) {
        known = query.rows.length;
        await firstValueFrom(this.getRows(query, { host: this, search }));
      }
      const { rows } = query;
      if (rows.length === chosen.length) return rows;
      const question = { header: 'common.Atencion', interpolateMessage: { count: rows.length } };
      const goesOn = await this.showAlert({
        ...question,
        message: `facturas.${rows.length ? 'algunosFacturados' : 'todosFacturados'}`,
        YesNo: !!rows.length,
      });
      return goesOn ? rows : [];
    } catch (error) {
      await this.showAlert({ header: 'common.error', message: failureText(error) });
      throw error;
    }
  }

  private async facturar(work: Billed, servicio?: Servicio): Promise<FacturarAnswer> {
    const body = { facturas: invoicesOf(work, AppConfig.idEmpresa, serverClock.now()), servicio };
    const request = this.api.post<FacturarAnswer>('facturas.facturarServicio', body, { useCache: false });
    try {
      return await firstValueFrom(request.pipe(throwIfEmpty(() => new NoAnswerError())));
    } catch (error) {
      // Without an answer nobody knows whether it was billed.
      const message = error instanceof NoAnswerError ? error.message : 'facturas.errorFacturandoServicio';
      await this.showAlert({ header: 'common.error', message });
      throw error;
    }
  }
}
