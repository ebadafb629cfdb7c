import { Component, Input } from '@angular/core';
import { REGLA_ZONA_ALLOW, REGLA_ZONA_DENY } from '@core/constants/places';
import { RecordSection } from '@core/pages/detail/record-section.component';
import { dragRow } from '@core/pages/list/row-drag';
import { rowKey } from '@core/util/rows';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { ZonaRegla } from '../zona-regla.model';
import { ReglaResumen } from './regla-resumen.component';
import type { ZonasReglasOwner } from './zonas-reglas-owner';

const LISTS = [
  { efecto: REGLA_ZONA_ALLOW, title: 'Permisos', icon: 'permiso', color: 'var(--green)' },
  { efecto: REGLA_ZONA_DENY, title: 'Restriccions', icon: 'restriccion', color: 'var(--red)' },
];

/** The zone rules of a record: what it takes and what it doesn't, each in the order in which it counts. */
@Component({
  selector: 'zonas-reglas',
  imports: [IonIcon, RecordSection, ReglaResumen, TranslatePipe],
  host: { style: 'display: contents' },
  template: `
    @for (list of lists; track list.efecto) {
      @let reglas = reglasOf(list.efecto);
      <record-section folds [count]="reglas.length" [title]="list.title">
        <button
          sectionEnd
          type="button"
          class="tool"
          [attr.aria-label]="'buttons.add' | translate"
          (click)="record.editZonaRegla(list.efecto)"
        >
          <ion-icon name="add-circle" aria-hidden="true" />
        </button>
        @for (regla of reglas; track key(regla)) {
          <div class="linked-row" [attr.data-changed]="record.isReglaChanged(regla) ? 'mine' : null">
            <ion-icon
              aria-hidden="true"
              [icon]="'assets/icon/zona-regla-' + list.icon + '.svg'"
              [style.color]="list.color"
            />
            <button
              type="button"
              class="linked-text"
              (click)="record.editZonaRegla(list.efecto, regla)"
              (keydown.alt.arrowDown)="move($event, list.efecto, $index, 1)"
              (keydown.alt.arrowUp)="move($event, list.efecto, $index, -1)"
            >
              <regla-resumen [tokens]="record.zonaReglaResumenTokens(regla)" />
            </button>
            <i class="handle" (pointerdown)="drag($event, list.efecto, $index)"></i>
          </div>
        }
      </record-section>
    }
  `,
})
export class ZonasReglas {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- records of any row have rules
  @Input({ required: true }) record!: ZonasReglasOwner<any>;
  readonly lists = LISTS;
  readonly key = rowKey;

  reglasOf(efecto: number): ZonaRegla[] {
    return efecto === REGLA_ZONA_ALLOW
      ? this.record.zonasReglasPermisos
      : this.record.zonasReglasRestricciones;
  }

  move(event: Event, efecto: number, from: number, steps: number): void {
    event.preventDefault();
    const to = from + steps;
    if (this.reglasOf(efecto)[to]) this.record.reorderZonasReglas(efecto, from, to);
  }

  async drag(event: PointerEvent, efecto: number, from: number): Promise<void> {
    event.preventDefault();
    const handle = event.target as Element;
    const rows = [...handle.closest('.section-body')!.querySelectorAll<HTMLElement>('.linked-row')];
    const scroller = await handle.closest('ion-content')?.getScrollElement();
    const to = await dragRow(event, { handle, rows, from, scroller });
    if (to !== undefined) this.record.reorderZonasReglas(efecto, from, to);
  }
}
