import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Flota } from '../flota.model';
import { FlotasService } from '../flotas.service';

/** Sets the default fleet; absent where there is nothing to choose. */
@Component({
  selector: 'app-flotas-selector',
  imports: [IonIcon, TranslatePipe],
  styles: `
    :host {
      display: flex;
      gap: var(--space-1);
      overflow-x: auto;
      padding-inline: var(--space-2);
    }
    button {
      align-items: center;
      background: none;
      border-radius: var(--radius);
      color: inherit;
      cursor: pointer;
      display: flex;
      flex: none;
      font: inherit;
      font-size: var(--text-body);
      min-height: calc(var(--bar) - 12px);
      padding-inline: var(--space-3);
    }
    button:hover {
      background: var(--hover);
    }
    [aria-pressed='true'] {
      background: var(--selected);
      font-weight: 650;
    }
    ion-icon {
      font-size: var(--icon);
    }
  `,
  template: `
    @if (service.allFlotas.length > 1) {
      @for (flota of service.allFlotas; track flota.idreg) {
        <button type="button" [attr.aria-pressed]="flota.idreg === selected" (click)="choose(flota)">
          {{ flota.nombre }}
        </button>
      }
      @if (showAll) {
        <button
          type="button"
          [attr.aria-label]="'common.todas' | translate"
          [attr.aria-pressed]="!selected"
          (click)="choose(null)"
        >
          <ion-icon name="globe-outline" aria-hidden="true" />
        </button>
      }
    }
  `,
})
export class FlotasSelectorComponent {
  @Input() showAll = true;
  @Output() readonly flotaChange = new EventEmitter<Flota | null>();
  readonly service = inject(FlotasService);

  get selected(): Flota['idreg'] {
    return this.service.flotaPredeterminada?.idreg;
  }

  choose(flota: Flota | null): void {
    if (flota === this.service.flotaPredeterminada) return;
    this.service.setFlotaPredeterminada(flota);
    this.flotaChange.emit(flota);
  }
}
