import { ChangeDetectorRef, Component, ElementRef, EventEmitter, inject, Input, Output } from '@angular/core';
import { within } from '@core/util/number';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { isAlarmed, trackingPosition, type SituacionFlotaRow } from '../situacion-flota.model';

/** Pixels between the window and the edge of the map. */
const EDGE = 12;
/** Above a vehicle that is nearer to the upper edge, under the toolbar, there is no room for the window. */
const TOOLS = 86;
/** Time to move the pointer from the vehicle to its window. */
const CLOSE_AFTER_MS = 150;

/**
 * Who a vehicle's driver is. It follows the vehicle and the map outside the framework's checks; at the edge of the map
 * the window moves inwards, not the map.
 */
@Component({
  selector: 'driver-window',
  imports: [RowIcon, TranslatePipe],
  host: { '[hidden]': '!row' },
  template: `
    @if (row) {
      <button
        type="button"
        [class.alarmed]="isAlarmed(row)"
        (click)="choose()"
        (pointerenter)="stay()"
        (pointerleave)="leave()"
      >
        @if (isAlarmed(row)) {
          <i class="alarm" label="Botó vermell premut" rowIcon="warning"></i>
        }
        <span>{{ row.user?.nombre_apellidos }}</span>
        @if (row.alias) {
          <b>{{ row.alias }}</b>
        }
        @if (row.vehiculo?.countDispositivos) {
          <i rowIcon="assets/icon/light.svg" [class.on]="row.luzEncendida"></i>
          <i rowIcon="bluetooth" [class.on]="row.dispositivoConectado"></i>
        }
        @if (isLost) {
          <small>
            <strong>{{ row.user?.telefono }}</strong>
            {{ 'situacion-flota.errorSinCoordenadas' | translate }}
          </small>
        }
      </button>
      @if (!isLost) {
        <div class="tip"></div>
      }
    }
  `,
})
export class DriverWindow {
  @Input() map?: google.maps.Map;
  /** Where the vehicle is drawn, from where the driver is. */
  @Input() shiftOf?: (row: SituacionFlotaRow) => readonly [number, number];
  /** The window was clicked, which closes it. */
  @Output() readonly chosen = new EventEmitter<SituacionFlotaRow>();
  /** Another driver's window is open, or none. */
  @Output() readonly rowChange = new EventEmitter<SituacionFlotaRow | undefined>();
  /** It has closed, and the hands that were on it have to go on elsewhere. */
  @Output() readonly handsFreed = new EventEmitter<void>();

  row?: SituacionFlotaRow;
  readonly isAlarmed = isAlarmed;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly changes = inject(ChangeDetectorRef);
  private leaving?: ReturnType<typeof setTimeout>;
  /** Rows change in place: what the driver was when the window opened has to be kept. */
  private wasOut = false;
  /** Of whoever was looked for: the window stays when the map moves on under a pointer that rests. */
  private held?: unknown;

  /** Nobody knows where the driver is. */
  get isLost(): boolean {
    return !!this.row && !trackingPosition(this.row);
  }

  open(row: SituacionFlotaRow): void {
    this.stay();
    if (row !== this.row) {
      this.row = row;
      this.wasOut = !!row.fueraServicio;
      this.rowChange.emit(row);
    }
    this.draw();
  }

  /** The driver has moved or does something else; one who is out of service is there no more, but for an alarm. */
  follow(row: SituacionFlotaRow): void {
    if (row.fueraServicio && !this.wasOut && !isAlarmed(row)) return this.close();
    this.wasOut = !!row.fueraServicio;
    this.row = row;
    this.draw();
  }

  close(): void {
    this.stay();
    if (!this.row) return;
    const hadHands = this.hasHands;
    this.row = this.held = undefined;
    this.rowChange.emit(undefined);
    this.draw();
    if (hadHands) this.handsFreed.emit();
  }

  private get hasHands(): boolean {
    return this.element.contains(document.activeElement);
  }

  stay(): void {
    clearTimeout(this.leaving);
  }
  leave(): void {
    this.stay();
    if (this.held === this.row?.idreg && this.hasHands) return;
    this.leaving = setTimeout(() => this.close(), CLOSE_AFTER_MS);
  }

  focus(): void {
    this.held = this.row?.idreg;
    this.element.querySelector('button')?.focus({ preventScroll: true });
  }

  choose(): void {
    const { row } = this;
    this.close();
    if (row) this.chosen.emit(row);
  }

  draw(): void {
    this.element.hidden = !this.row;
    this.changes.detectChanges();
    this.place();
  }

  /** Puts it where the vehicle is on the screen; of one that is nowhere, in the middle. */
  place(): void {
    const { row, map, element } = this;
    const bounds = map?.getBounds();
    const projection = map?.getProjection();
    const box = element.querySelector('button');
    if (!row || !bounds || !projection || !box) return;
    const position = trackingPosition(row) ?? bounds.getCenter();
    const [at, sw, ne] = [position, bounds.getSouthWest(), bounds.getNorthEast()].map((point) =>
      projection.fromLatLngToPoint(point)!,
    );
    const { clientWidth: width } = map!.getDiv();
    const scale = width / (ne.x - sw.x);
    const [aside, above] = this.shiftOf?.(row) ?? [0, 0];
    const x = Math.round((at.x - sw.x) * scale) + aside;
    const y = Math.round((at.y - ne.y) * scale) + above;
    element.style.transform = `translate(${x}px, ${y}px)`;
    box.style.maxWidth = `${width - 2 * EDGE}px`;
    const half = box.offsetWidth / 2;
    const inside = within(x - half, EDGE, width - EDGE - 2 * half);
    box.style.left = `${inside - x}px`;
    element.classList.toggle('below', y < TOOLS + EDGE + box.offsetHeight);
  }
}
