import { Pipe, type PipeTransform } from '@angular/core';
import dayjs from 'dayjs';
import duration from 'dayjs/plugin/duration';
import relativeTime from 'dayjs/plugin/relativeTime';

dayjs.extend(duration);
dayjs.extend(relativeTime);

/** About how long, in words: 372 seconds are "6 minutos". */
@Pipe({ name: 'humanDuration' })
export class HumanDurationPipe implements PipeTransform {
  transform(seconds: number | null | undefined): string {
    return seconds ? dayjs.duration(seconds, 'seconds').humanize() : '';
  }
}
