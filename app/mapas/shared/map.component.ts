import {
  type AfterViewInit,
  booleanAttribute,
  Component,
  ElementRef,
  EventEmitter,
  inject,
  Input,
  NgZone,
  type OnDestroy,
  Output,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { ThemeService } from '@core/themes/theme.service';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';
import { MapsService } from '../maps.service';
import type { MapView } from './map-view';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

/**
 * A map for a screen: it brings the maps library, prepares the map, keeps its looks in step with the console and
 * ends with the screen. What lies on it is the screen's own, from `ready` on.
 *
 *     <app-map [location]="position" (ready)="start()" (mapClick)="onMapClick($event)" />
 *
 * The arrows move it while it has the focus, + and - change its zoom, and Enter clicks its middle.
 */
@Component({
  selector: 'app-map',
  imports: [IonButton, TranslatePipe],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './map.component.css',
  template: `
    <div
      #ground
      class="map-ground drawn-whole"
      role="application"
      tabindex="-1"
      [attr.aria-label]="'maps.mapa' | translate"
      (keydown.enter)="clickMiddle($event)"
    ></div>
    @if (failed) {
      <div class="map-failure" role="alert">
        {{ 'maps.noCargado' | translate }}
        <ion-button fill="clear" (click)="start()">{{ 'buttons.reintentar' | translate }}</ion-button>
      </div>
    }
    <ng-content />
  `,
})
export class MapComponent implements MapView, AfterViewInit, OnDestroy {
  /** Where it begins; without it, where the user works. */
  @Input() location?: Position | null;
  /** The map's toolbar decides on its colours, not the console's theme. */
  @Input({ transform: booleanAttribute }) hasToolbar = false;
  /** It stands, and things can be put on it. */
  @Output() readonly ready = new EventEmitter<google.maps.Map>();
  @Output() readonly mapClick = new EventEmitter<google.maps.MapMouseEvent | google.maps.IconMouseEvent>();
  /** It has come to rest. */
  @Output() readonly idle = new EventEmitter<void>();

  @ViewChild('ground', { static: true }) ground!: ElementRef<HTMLElement>;

  googleMap?: google.maps.Map;
  failed = false;

  private readonly maps = inject(MapsService);
  private readonly theme = inject(ThemeService);
  private readonly zone = inject(NgZone);
  private themeChanges?: Subscription;
  private refusal?: Subscription;
  private sizes?: ResizeObserver;
  private destroyed = false;

  get zoom(): number | undefined {
    return this.googleMap?.getZoom();
  }
  get mapTypeId(): string | undefined {
    return this.googleMap?.getMapTypeId();
  }

  ngAfterViewInit(): void {
    this.refusal = this.maps.googleApiRefused.subscribe(() => this.zone.run(() => (this.failed = true)));
    void this.start();
  }

  async start(): Promise<void> {
    this.failed = false;
    const loaded = await this.maps.googleApiReady();
    if (this.destroyed) return;
    this.zone.run(() => {
      this.failed = !loaded;
      if (!loaded || this.googleMap) return;
      // Every move of the pointer would otherwise check the whole console.
      this.zone.runOutsideAngular(() => this.create());
      this.ready.emit(this.googleMap);
    });
  }

  private create(): void {
    const { maps } = this;
    const mode = this.hasToolbar ? maps.effectiveMapThemeMode : undefined;
    const googleMap = (this.googleMap = new google.maps.Map(this.ground.nativeElement));
    maps.initializeMap(this, this.location, mode);
    if (!this.hasToolbar) {
      const follow = () => maps.updateMapOptions(this);
      googleMap.addListener('maptypeid_changed', follow);
      this.themeChanges = this.theme.changed.subscribe(follow);
    }
    this.tell('click', this.mapClick);
    this.tell('idle', this.idle);
  }

  /** Only what somebody listens to brings the console to life. */
  private tell<T>(name: string, output: EventEmitter<T>): void {
    this.googleMap!.addListener(name, (event: T) => {
      if (output.observed) this.zone.run(() => output.emit(event));
    });
  }

  clickMiddle(domEvent: Event): void {
    const { googleMap } = this;
    const latLng = googleMap?.getCenter();
    if (!googleMap || !latLng || (domEvent.target as Element).closest('a, button')) return;
    google.maps.event.trigger(googleMap, 'click', { latLng, domEvent, stop: () => undefined });
  }

  /** Shows all of it; a map that is out of sight does so as soon as it has a size. */
  fitBounds(
    bounds: google.maps.LatLngBounds | google.maps.LatLngBoundsLiteral,
    padding?: number | google.maps.Padding,
  ): void {
    const fit = () => {
      const { clientWidth, clientHeight } = this.ground.nativeElement;
      if (!clientWidth || !clientHeight) return false;
      this.sizes?.disconnect();
      this.googleMap?.fitBounds(bounds, padding);
      return true;
    };
    this.sizes?.disconnect();
    if (fit()) return;
    this.sizes = new ResizeObserver(fit);
    this.sizes.observe(this.ground.nativeElement);
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    this.themeChanges?.unsubscribe();
    this.refusal?.unsubscribe();
    this.sizes?.disconnect();
    if (this.googleMap) google.maps.event.clearInstanceListeners(this.googleMap);
    this.googleMap = undefined;
  }
}
