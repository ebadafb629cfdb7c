import { Pipe, type PipeTransform } from '@angular/core';
import { humanDuration } from '@core/localization/human-duration';

/** About how long, in words: 372 seconds are "6 minutos". */
@Pipe({ name: 'humanDuration' })
export class HumanDurationPipe implements PipeTransform {
  transform(seconds: number | null | undefined): string {
    return seconds ? humanDuration(seconds) : '';
  }
}
