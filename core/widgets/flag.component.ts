import { Component, Input } from '@angular/core';

/** The flag of a language; its code where there is no picture, as for a language added later. */
@Component({
  selector: 'app-flag',
  styles: `
    :host {
      display: inline-flex;
      justify-content: center;
      width: 1.5rem;
      color: var(--ion-text-color);
      font-size: 0.8rem;
      text-transform: uppercase;
    }
    img {
      width: 100%;
      border-radius: 2px;
    }
  `,
  template: `
    @if (isoCode && isoCode !== missing) {
      <img [alt]="isoCode" [src]="'assets/flags/' + isoCode + '.svg'" (error)="missing = isoCode" />
    } @else {
      {{ isoCode }}
    }
  `,
})
export class FlagComponent {
  @Input({ required: true }) isoCode?: string;
  missing?: string;
}
