/*
 * Shows the rules of the record it is given as two lists, permissions first and restrictions
 * second, drawn by one template that loops over a fixed table. It keeps no rules itself: rows are
 * read through the record's getters, and adding, editing and reordering are handed back to the
 * record with the list's effect. So what is shown follows the record's own rows, and changes are
 * marked and saved there.
 */
import { Component, Input } from '@angular/core';
import { REGLA_ZONA_ALLOW, REGLA_ZONA_DENY } from '@core/constants/places';
import { RecordRow, RecordRows } from '@core/pages/detail/record-rows.component';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { ZonaRegla } from '../zona-regla.model';
import { ReglaResumen } from './regla-resumen.component';
import type { ZonasReglasOwner } from './zonas-reglas-owner';

/**
 * The effect serves as the loop's tracking key, so it has to differ between entries. `icon`
 * completes an asset path: 'permiso' loads assets/icon/zona-regla-permiso.svg.
 */
const LISTS = [
  { efecto: REGLA_ZONA_ALLOW, title: 'Permisos', icon: 'permiso', color: 'var(--green)' },
  { efecto: REGLA_ZONA_DENY, title: 'Restriccions', icon: 'restriccion', color: 'var(--red)' },
];

/** The zone rules of a record: what it takes and what it doesn't, each in the order in which it counts. */
@Component({
  selector: 'zonas-reglas',
  imports: [IonIcon, RecordRow, RecordRows, ReglaResumen, TranslatePipe],
  host: { style: 'display: contents' },
  styles: `
    .off {
      color: var(--muted);
    }
  `,
  template: `
    @for (list of lists; track list.efecto) {
      <record-rows
        folds
        [stored]="record.pristine?.zonasReglas"
        [title]="list.title"
        (add)="record.editZonaRegla(list.efecto)"
        (edit)="record.editZonaRegla(list.efecto, $event)"
        (order)="record.reorderZonasReglas(list.efecto, $event.from, $event.to)"
      >
        <ng-template let-regla [recordRow]="reglasOf(list.efecto)">
          <ion-icon
            aria-hidden="true"
            [icon]="'assets/icon/zona-regla-' + list.icon + '.svg'"
            [style.color]="regla.activa ? list.color : 'var(--muted)'"
          />
          @if (regla.activa) {
            <regla-resumen [tokens]="record.zonaReglaResumenTokens(regla)" />
          } @else {
            <span class="off">
              {{ 'zonasReglas.desactivada' | translate }}:
              <regla-resumen [tokens]="record.zonaReglaResumenTokens(regla)" />
            </span>
          }
        </ng-template>
      </record-rows>
    }
  `,
})
export class ZonasReglas {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- records of any row have rules
  @Input({ required: true }) record!: ZonasReglasOwner<any>;
  /**
   * A template reaches only members of its class, so the module's table is handed on here.
   */
  readonly lists = LISTS;

  /**
   * Whatever isn't the allowing effect gets the restrictions, so a third entry in the table would
   * need a branch of its own here.
   */
  reglasOf(efecto: number): ZonaRegla[] {
    return efecto === REGLA_ZONA_ALLOW
      ? this.record.zonasReglasPermisos
      : this.record.zonasReglasRestricciones;
  }
}
