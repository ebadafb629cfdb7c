/*
 * Renders the fleets of FlotasService as a row of toggle buttons and keeps no choice of its own:
 * the pressed button follows the default fleet of the service, and a click writes there. With
 * fewer than two fleets nothing is drawn. An observer of the host's size measures whether the row
 * overflows, and only then a search button offers the service's picker. Both ways end in choose,
 * which sets the default and then tells the parent.
 */
import {
  Component,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  type OnDestroy,
  type OnInit,
  Output,
  signal,
} from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Flota } from '../flota.model';
import { FlotasService } from '../flotas.service';

/**
 * Sets the default fleet; absent where there is nothing to choose. All of them and the chosen one are always in sight,
 * and where there are more than fit one types to find.
 */
@Component({
  selector: 'app-flotas-selector',
  imports: [IonIcon, TranslatePipe],
  styles: `
    :host {
      align-items: center;
      display: flex;
      gap: var(--space-1);
      min-width: 0;
      padding-inline: var(--space-2);
    }
    .fleets {
      display: flex;
      gap: var(--space-1);
      min-width: 0;
      overflow-x: auto;
      scrollbar-width: none;
    }
    button {
      align-content: center;
      background: none;
      border-radius: var(--radius);
      color: inherit;
      cursor: pointer;
      display: inline-grid;
      flex: none;
      font: inherit;
      font-size: var(--text-body);
      min-height: calc(var(--bar) - 12px);
      padding-inline: var(--space-3);
    }
    /* As wide as when it is chosen, so that its neighbours stay. */
    button::after {
      content: attr(data-name);
      font-weight: 650;
      height: 0;
      overflow: hidden;
      visibility: hidden;
    }
    button:hover {
      background: var(--hover);
    }
    [aria-pressed='true'] {
      background: linear-gradient(var(--selected) 0 0) var(--card);
      font-weight: 650;
      inset-inline: 0;
      position: sticky;
      z-index: 1;
    }
    ion-icon {
      font-size: var(--icon);
    }
  `,
  template: `
    @if (service.allFlotas.length > 1) {
      <div class="fleets">
        @for (flota of service.allFlotas; track flota.idreg) {
          <button
            type="button"
            [attr.data-name]="flota.nombre"
            [attr.aria-pressed]="flota.idreg === selected"
            (click)="choose(flota)"
          >
            {{ flota.nombre }}
          </button>
        }
      </div>
      @if (areMore()) {
        <button
          type="button"
          class="find"
          [attr.aria-label]="'flotas.selectFlota' | translate"
          (click)="find()"
        >
          <ion-icon name="search" aria-hidden="true" />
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
export class FlotasSelectorComponent implements OnDestroy, OnInit {
  /**
   * Offers the button that clears the default, which is pressed while no fleet is chosen.
   */
  @Input() showAll = true;
  /**
   * Fires only for a choice made in this component; a default that is set elsewhere emits nothing
   * here.
   */
  @Output() readonly flotaChange = new EventEmitter<Flota | null>();
  readonly service = inject(FlotasService);
  /** There are more than fit. */
  readonly areMore = signal(false);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * The row is looked up at each report, because the template creates it only once there are two
   * fleets; until then the answer is false. Fleets 900 pixels wide in a row of 600 give true.
   */
  private readonly size = new ResizeObserver(() => {
    const fleets = this.element.querySelector('.fleets');
    this.areMore.set(!!fleets && fleets.scrollWidth > fleets.clientWidth);
  });

  ngOnInit(): void {
    this.size.observe(this.element);
  }

  ngOnDestroy(): void {
    // Without this the observer could go on reporting to a component that is gone.
    this.size.disconnect();
  }

  get selected(): Flota['idreg'] {
    return this.service.flotaPredeterminada?.idreg;
  }

  /**
   * Compares objects, not keys: pressing the chosen fleet does nothing, nor does null without a
   * default. The service is set before the event, so a listener already reads the new default
   * there.
   */
  choose(flota: Flota | null): void {
    if (flota === this.service.flotaPredeterminada) return;
    this.service.setFlotaPredeterminada(flota);
    this.flotaChange.emit(flota);
  }

  async find(): Promise<void> {
    // Without ignorePredeterminada the current default would come back at once and no picker would
    // open. Closing the picker gives undefined, which leaves the choice as it was.
    const flota = await this.service.selectFlota({ ignorePredeterminada: true });
    // The same record as in the row of tabs.
    if (flota) this.choose(this.service.allFlotas.find(({ idreg }) => idreg === flota.idreg) ?? flota);
  }
}
