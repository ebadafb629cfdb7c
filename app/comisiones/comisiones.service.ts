import { inject, Injectable } from '@angular/core';
import { ColaboracionesService } from '@app/colaboraciones/colaboraciones.service';
import { ServiciosService } from '@app/servicios/servicios.service';
import {
  COMISION_COLABORACION,
  COMISION_PENALIZACION,
  COMISION_PRESTACION,
} from '@core/constants/commissions';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { ApiSearchClause } from '@core/entity/clauses';
import { fleetParam } from '@core/entity/fleet';
import { FileSystemPlugin } from '@core/plugins/file-system.plugin';
import { type DocumentAnswer, receiveFile } from '@core/plugins/received-file';
import { firstValueFrom } from 'rxjs';
import type { Comision } from './comision.model';
import { comisionesSchema } from './comisiones.schema';

type Row = Partial<Comision> | null | undefined;

/** What companies owe each other. The back-end works it out; here it is read. */
@Injectable({ providedIn: 'root' })
export class ComisionesService extends AppEntityService {
  override readonly schema = comisionesSchema;
  private readonly servicios = inject(ServiciosService);
  private readonly colaboraciones = inject(ColaboracionesService);

  /** Puts a fleet's found commissions on this device, as a spreadsheet; answers as soon as it is on its way. */
  async exportarExcel(clauses?: ApiSearchClause | null, idFlota?: number | null): Promise<DocumentAnswer> {
    const url = `comisiones.exportarExcel?${fleetParam({ idFlota })}`;
    const request = this.api.post<DocumentAnswer>(url, clauses ?? null, { useCache: false });
    const file = await firstValueFrom(request).catch(async (error: unknown) => {
      await this.tell(error);
      throw error;
    });
    receiveFile(this.injector.get(FileSystemPlugin), file).catch((error: unknown) => this.tell(error));
    return file;
  }

  private async tell(error: unknown): Promise<void> {
    await this.showError({ error });
  }

  comisionIcon(row: Row): string | undefined {
    switch (row?.tipo) {
      case COMISION_PRESTACION:
        return this.servicios.servicioIcon(Number(row.prestacion?.servicio?.tipo));
      case COMISION_COLABORACION:
        return this.colaboraciones.colaboracionIcon(row.colaboracion);
      case COMISION_PENALIZACION:
        return 'assets/icon/penalizacion.svg';
      default:
        return row ? 'assets/icon/commission.svg' : undefined;
    }
  }

  // Nothing uses this at present.

  /** Name of a colour, by what is still to be invoiced. */
  comisionColor(row: Row): 'dark' | 'warning' | 'highlighted' {
    if (!row || row.idDetalleFactura) return 'dark';
    return row.idPendiente ? 'warning' : 'highlighted';
  }
}
