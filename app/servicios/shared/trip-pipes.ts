import { inject, Pipe, type PipeTransform } from '@angular/core';
import * as display from '../reglas/display';
import { isLate } from '../reglas/times';
import type { PrestacionRow, Servicio, TripPerson, Ubicacion } from '../servicio.model';
import { ServiciosService } from '../servicios.service';

// Nothing uses these at present.

// What they show changes without their input: as settings arrive, with the language, with the minutes. A pure
// pipe would not notice. Each only looks up what the service has worked out.

/** A town as the reader calls it. */
@Pipe({ name: 'aliasLocality', pure: false })
export class AliasLocalityPipe implements PipeTransform {
  private readonly servicios = inject(ServiciosService);

  transform(ubicacion: Ubicacion | null | undefined): string | undefined {
    return display.aliasLocality(this.servicios.context().user, ubicacion);
  }
}

/** Warns of a trip that should have begun. */
@Pipe({ name: 'checkDemora', pure: false })
export class CheckDemoraPipe implements PipeTransform {
  private readonly servicios = inject(ServiciosService);

  transform(servicio: Pick<Servicio, 'estado' | 'recogida'> | null | undefined): 'danger' | 'dark' {
    return isLate(servicio, this.servicios.context().now) ? 'danger' : 'dark';
  }
}

/** Whether the amount of a row has been paid, or is due. */
@Pipe({ name: 'estadoFacturacion', pure: false })
export class EstadoFacturacionPipe implements PipeTransform {
  private readonly servicios = inject(ServiciosService);

  transform(row: PrestacionRow): string {
    return this.servicios.importeColor(row, row.servicio.cliente);
  }
}

@Pipe({ name: 'estadoServicio', pure: false })
export class EstadoServicioPipe implements PipeTransform {
  private readonly servicios = inject(ServiciosService);

  transform(estado: number, what = 'color'): string {
    return what === 'color'
      ? this.servicios.estadoColorServicio(estado)
      : this.servicios.getTitleEstadoServicio(estado);
  }
}

@Pipe({ name: 'estadoPrestacion', pure: false })
export class EstadoPrestacionPipe implements PipeTransform {
  private readonly servicios = inject(ServiciosService);

  transform(estado: number, what = 'color'): string {
    return what === 'color'
      ? this.servicios.estadoColorPrestacion(estado)
      : this.servicios.getTitleEstadoPrestacion(estado);
  }
}

/** Who travels. */
@Pipe({ name: 'pasajero', pure: false })
export class PasajeroPipe implements PipeTransform {
  private readonly servicios = inject(ServiciosService);

  transform(row: PrestacionRow): TripPerson | undefined {
    const person = display.pasajeroOf(row, row.servicio);
    return person === 'anonymous' ? this.servicios.pasajeroAnonimo() : person;
  }
}
