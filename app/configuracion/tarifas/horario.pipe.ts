/*
 * Puts the hours that a Horario covers into one line of text.
 */
import { inject, Pipe, type PipeTransform } from '@angular/core';
import { TODO_EL_DIA } from '@core/constants/fleets';
import { TranslateService } from '@ngx-translate/core';
import type { Horario } from './tarifa.model';

/** "21:00 → 06:00", or that it is the whole day. */
@Pipe({ name: 'horario' })
export class HorarioPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform({ horario, horaInicio, horaFin }: Horario): string {
    return horario === TODO_EL_DIA
      ? this.translate.instant('horario.TodoElDia')
      : `${horaInicio} → ${horaFin}`;
  }
}
