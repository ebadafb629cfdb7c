/*
 * Makes the shared `capitalize` function available to templates as a pipe.
 */
import { Pipe, type PipeTransform } from '@angular/core';
import { capitalize } from '@core/util/text';

@Pipe({ name: 'capitalize' })
export class CapitalizePipe implements PipeTransform {
  readonly transform = capitalize;
}
