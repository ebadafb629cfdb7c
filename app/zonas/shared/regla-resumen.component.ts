import { Component, Input } from '@angular/core';
import type { ZonaReglaSummaryToken } from '../regla-resumen';

/** A zone rule as a sentence, its places in bold. */
@Component({
  selector: 'regla-resumen',
  template: `
    @for (token of tokens; track token.id) {
      @if (token.kind === 'tag') {
        <b>{{ token.text }}</b>&ngsp;
      } @else {
        {{ token.text }}
      }
    }
  `,
})
export class ReglaResumen {
  @Input({ required: true }) tokens!: readonly ZonaReglaSummaryToken[];
}
