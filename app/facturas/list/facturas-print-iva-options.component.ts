/*
 * Lets the user choose what period a VAT list covers: a year, one quarter of it or a range of
 * dates. The form is filled in ngOnInit, from the options handed in or else from defaultOptions,
 * and the template shows the fields that belong to the chosen periodo. Switching a quarter goes
 * through quartersAfter, which rewrites the whole group so that one stays on. isPeriod decides
 * whether the form can be accepted, and accepting closes the dialog with the whole form value,
 * fields of the other periods included.
 */
import { Component, Input } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { DialogButtons } from '@core/pages/dialog-buttons.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { PageHeader } from '@core/pages/header/page-header.component';
import { serverClock } from '@core/util/server-clock';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { momentOf } from '@core/util/wall-clock';
import type { PrintIvaOptions } from '../facturas.service';

type Trimestre = keyof PrintIvaOptions['trimestre'];
/**
 * Both the form controls and the toggles are made from this list, so its order is the order on the
 * screen.
 */
const TRIMESTRES: Trimestre[] = ['primero', 'segundo', 'tercero', 'cuarto'];
const QUARTER = { primero: true, segundo: false, tercero: false, cuarto: false };

/** The quarters after one of them was switched: exactly one is on, the first where none would be. */
export function quartersAfter(
  before: PrintIvaOptions['trimestre'],
  name: Trimestre,
): PrintIvaOptions['trimestre'] {
  // `before` already holds the new value of the switched quarter. If that is on, it wins over the
  // one chosen earlier; if it was switched off, primero takes over, so switching off primero
  // itself turns it on again.
  const chosen = before[name] ? name : 'primero';
  return { ...QUARTER, primero: false, [chosen]: true };
}

/** The year, and the four whole months before this one. */
export function defaultOptions(now: Date): PrintIvaOptions {
  // Both dates are counted from this same month start, so the two subtractions must leave it
  // unchanged. On 15 January 2025 it is 1 January, which gives 2024-09-01 to 2024-12-31.
  const month = momentOf(now).startOf('month');
  return {
    trimestre: { ...QUARTER },
    ejercicio: month.year(),
    emisionDesde: month.subtract(4, 'month').format('YYYY-MM-DD'),
    emisionHasta: month.subtract(1, 'day').format('YYYY-MM-DD'),
  };
}

/** Whether the chosen period is one: without its year or its dates the list would be empty, and look like no business. */
export const isPeriod = ({
  periodo,
  ejercicio,
  emisionDesde,
  emisionHasta,
}: Partial<PrintIvaOptions>): boolean =>
  periodo === 'fechas'
    ? !!emisionDesde && !!emisionHasta && emisionDesde <= emisionHasta
    : !!periodo && /^\d{4}$/.test(String(ejercicio).trim());

/** Asks which months the VAT list is to cover. */
@Component({
  selector: 'app-facturas-print-iva-options',
  imports: [...RecordParts, DialogButtons, IonContent, PageHeader, TranslatePipe],
  template: `
    <page-header [page]="this" [title]="'facturas.printIva' | translate" />
    <ion-content>
      <form [formGroup]="frm">
        <app-segment formControlName="periodo" [options]="periodos" />
        <!-- In January one declares the last quarter. -->
        @if (frm.value.periodo === 'ejercicio' || frm.value.periodo === 'trimestre') {
          <app-input formControlName="ejercicio" inputmode="numeric" label="facturas.print.ejercicio" />
        }
        @switch (frm.value.periodo) {
          @case ('trimestre') {
            <div formGroupName="trimestre">
              @for (name of trimestres; track name) {
                <app-toggle
                  [falseValue]="false"
                  [formControlName]="name"
                  [label]="(labels[name] | translate) + ' ' + frm.value.ejercicio"
                  [trueValue]="true"
                  (valueChanged)="trimestreChanged(name)"
                />
              }
            </div>
          }
          @case ('fechas') {
            <app-datetime
              formControlName="emisionDesde"
              displayDateFormat="L"
              label="common.desde"
              looks="back"
              parseFormat="YYYY-MM-DD"
            />
            <app-datetime
              formControlName="emisionHasta"
              displayDateFormat="L"
              label="common.hasta"
              looks="back"
              parseFormat="YYYY-MM-DD"
              [from]="frm.value.emisionDesde"
            />
          }
        }
      </form>
    </ion-content>
    <dialog-buttons [canAccept]="isReady" (accepted)="close(frm.value)" (cancelled)="close()" />
  `,
})
export class FacturasPrintIvaOptionsComponent extends AbstractComponent {
  readonly trimestres = TRIMESTRES;
  /**
   * Translation keys; the Record type makes the compiler ask for a label for each quarter.
   */
  readonly labels: Record<Trimestre, string> = {
    primero: 'facturas.print.primerTrimestre',
    segundo: 'facturas.print.segundoTrimestre',
    tercero: 'facturas.print.tercerTrimestre',
    cuarto: 'facturas.print.cuartoTrimestre',
  };
  /**
   * The values are what the template and isPeriod compare with, so a renamed one has to change
   * there too.
   */
  readonly periodos = [
    { value: 'ejercicio', display: 'facturas.print.ejercicioAnual' },
    { value: 'trimestre', display: 'facturas.print.trimestre' },
    { value: 'fechas', display: 'facturas.fechaEmision' },
  ];
  /**
   * periodo starts out undefined and defaultOptions leaves it so: without earlier options nothing
   * can be accepted until a period is picked. The controls of trimestre carry the names that the
   * toggles bind to.
   */
  readonly frm = new FormGroup({
    periodo: new FormControl<string | undefined>(undefined),
    trimestre: new FormGroup(Object.fromEntries(TRIMESTRES.map((name) => [name, new FormControl(false)]))),
    ejercicio: new FormControl<number | string>(''),
    emisionDesde: new FormControl(''),
    emisionHasta: new FormControl(''),
  });

  /** Those that were accepted last. */
  @Input() options?: PrintIvaOptions;

  override ngOnInit(): void {
    super.ngOnInit();
    // patchValue accepts options that lack some fields, such as the defaults without periodo,
    // where setValue would throw.
    this.frm.patchValue(this.options ?? defaultOptions(serverClock.now()));
  }

  get isReady(): boolean {
    // Read again from the current form value. A year counts with exactly four digits, as number or
    // text, so 2026 and ' 2026 ' pass and '26' doesn't; dates compare as text, which works because
    // YYYY-MM-DD sorts by time.
    return isPeriod(this.frm.value as PrintIvaOptions);
  }

  /**
   * Has to run once the toggle has written its own control, because quartersAfter looks up the new
   * value there. setValue wants all four quarters, and quartersAfter returns all four.
   */
  trimestreChanged(name: Trimestre): void {
    const { trimestre } = this.frm.controls;
    trimestre.setValue(quartersAfter(trimestre.value as PrintIvaOptions['trimestre'], name));
  }
}
