/*
 * Draws a hub from the page that is passed in: the header, a way to choose the fleet, and a button
 * for each entry on offer. Fleets, entries and the running step are read from `hub`, and clicks
 * call its methods, so the frame itself holds little more than its inputs and a measurement. The
 * number of fleets decides how one is chosen: two to four go into a selector in the header, more
 * into a picker behind a button. An observer on the columns keeps them centred.
 */
import {
  type AfterViewInit,
  booleanAttribute,
  Component,
  type ElementRef,
  Input,
  type OnDestroy,
  signal,
  ViewChild,
} from '@angular/core';
import { PageHeader } from '@core/pages/header/page-header.component';
import { IonContent, IonIcon, IonSpinner, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { EntryKeys } from '@core/widgets/entry-keys.directive';
import { FlotasSelectorComponent } from '../flotas/shared/flotas-selector.component';
import type { AbstractHubPage } from './abstract-hub.page';

/** As many fleets as fit into a selector side by side. */
const FEW = 4;

/** The screen of a hub: the fleet it is about, and its entries in groups. */
@Component({
  selector: 'hub-frame',
  imports: [
    EntryKeys,
    FlotasSelectorComponent,
    IonContent,
    IonIcon,
    IonSpinner,
    IonToolbar,
    PageHeader,
    TranslatePipe,
  ],
  styleUrl: './hub-frame.component.css',
  host: { '[attr.title]': 'null' },
  template: `
    <page-header [page]="hub" [title]="title | translate" [help]="help">
      @if (hasSelector) {
        <ion-toolbar><app-flotas-selector [showAll]="showAll" /></ion-toolbar>
      }
    </page-header>
    <ion-content class="page-content">
      <div class="doors" [class.below-fleets]="hasSelector">
        @if (picksFlota && !few) {
          <button
            type="button"
            id="selectFlotaPredeterminada"
            class="fleet"
            (click)="hub.selectFlotaPredeterminada()"
          >
            @if (hub.preloading === 'flotaPredeterminada') {
              <ion-spinner name="lines-small" />
            } @else if (hub.flotas.flotaPredeterminada) {
              <ion-icon src="assets/icon/flota.svg" aria-hidden="true" />
            }
            @if (hub.flotas.flotaPredeterminada; as flota) {
              {{ flota.nombre }}
            } @else {
              {{ 'flotas.selectFlota' | translate }}
            }
          </button>
        }
        <nav #columns #doors="entryKeys" entryKeys="below" [style.translate]="aside() + 'px'">
          @for (entries of hub.offered; track entries[0].id) {
            <div class="group">
              @for (entry of entries; track entry.id) {
                <button
                  type="button"
                  [disabled]="entry.disabled?.(hub.user)"
                  [id]="entry.id"
                  (click)="doors.hold($event, hub.open(entry))"
                >
                  @if (hub.preloading === entry.id) {
                    <ion-spinner name="lines-small" />
                  } @else {
                    <ion-icon aria-hidden="true" [icon]="entry.icon" />
                  }
                  <span>
                    {{ entry.label | translate }}
                    @for (note of entry.notes; track note) {
                      <small>{{ note }}</small>
                    }
                  </span>
                  @if (entry.detail) {
                    <i class="chevron chevron-forward"></i>
                  }
                </button>
              }
            </div>
          }
        </nav>
      </div>
    </ion-content>
  `,
})
export class HubFrameComponent implements AfterViewInit, OnDestroy {
  /**
   * The page passes itself. Its class is imported as a type only, since `abstract-hub.page`
   * already imports this component as a value and a second such import would close a circle.
   */
  @Input({ required: true }) hub!: AbstractHubPage;
  /** Translation key. */
  @Input({ required: true }) title!: string;
  @Input() help?: string;
  /** The user works on whichever fleet is chosen here. */
  @Input({ transform: booleanAttribute }) choosesFlota = false;
  /** The selector offers to choose none. */
  @Input({ transform: booleanAttribute }) showAll = true;
  /**
   * Public because the hub page reaches through it to focus the entries and to release a held one.
   * Undefined until the view exists.
   */
  @ViewChild(EntryKeys) readonly keys?: EntryKeys;
  @ViewChild('columns') private readonly columns?: ElementRef<HTMLElement>;
  private picks?: boolean;

  /** Fewer columns than there is room for stand in the middle. */
  readonly aside = signal(0);
  /**
   * Half of what is left to the right of the furthest group is the shift: with the container
   * ending at 1000 and that group at 760, `aside` becomes 120. A shift already in place moves both
   * edges alike and so cancels out. Translating doesn't change the observed size, so setting
   * `aside` doesn't call this again.
   */
  private readonly size = new ResizeObserver(([{ target }]) => {
    const ends = [...target.children].map((group) => group.getBoundingClientRect().right);
    this.aside.set(Math.round((target.getBoundingClientRect().right - Math.max(...ends)) / 2));
  });

  /**
   * The element exists from here on, as it stands outside any condition in the template. Observing
   * also reports once at the start, which gives the first measurement without a resize.
   */
  ngAfterViewInit(): void {
    this.size.observe(this.columns!.nativeElement);
  }

  ngOnDestroy(): void {
    // Otherwise the observer could go on measuring for a component that is gone.
    this.size.disconnect();
  }

  /** Whether the user also gets the picker, where there are too many fleets for the selector. */
  @Input() set picksFlota(picks: boolean) {
    this.picks = picks;
  }
  /**
   * An explicit false counts, hence `??`; without a binding the picker follows `choosesFlota`. The
   * settings page relies on this: an operator who is neither super nor supervisor gets the
   * selector for few fleets but no picker for many.
   */
  get picksFlota(): boolean {
    return this.picks ?? this.choosesFlota;
  }

  /**
   * With a single fleet there is nothing to choose, so neither selector nor picker appears.
   */
  get hasSelector(): boolean {
    return this.choosesFlota && this.few && this.hub.flotas.allFlotas.length > 1;
  }
  /**
   * Counted at each read, so the screen follows the list as it grows. An empty list is also few,
   * which keeps the picker's button away until there are five.
   */
  get few(): boolean {
    return this.hub.flotas.allFlotas.length <= FEW;
  }
}
