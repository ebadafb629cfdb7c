/*
 * A dialog that edits a copy of one quote line and hands the result back when it closes. The line
 * comes in through initializeDetalle, which fills the form; from ngOnInit on, a change of quantity
 * or unit price works out the total again. Accepting and cancelling both end in leave, the first
 * with the form's value and the second with nothing, and the caller's own line is not touched.
 */
import { Component, Input } from '@angular/core';
import type { UntypedFormGroup } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { DialogButtons } from '@core/pages/dialog-buttons.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { type EditingPage, UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { deepClone } from '@core/util/deep';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { DetallePresupuesto } from '../presupuesto.model';
import { lineTotal } from '../presupuesto-rules';
import { detallesPresupuestoSchema } from '../presupuestos.schema';

/** Corrects a line of a quote; answers it changed, or nothing. */
@Component({
  selector: 'app-presupuesto-concepto',
  imports: [...RecordParts, DialogButtons, IonContent, PageHeader, TranslatePipe],
  template: `
    <page-header [page]="this" [title]="'presupuestoDetalle.title' | translate" />
    <ion-content>
      <form [formGroup]="frm" (ngSubmit)="saveRow()">
        <app-numeric-input
          formControlName="cantidad"
          digits="1.0-0"
          label="presupuestoDetalle.cantidad"
          readonly
          required
        />
        <app-numeric-input
          formControlName="importeUnitario"
          digits="1.2-2"
          format="currency"
          label="presupuestoDetalle.importeUnitario"
          required
          [enabled]="!pristine.idPrestacion"
        />
        <app-numeric-input
          formControlName="total"
          digits="1.2-2"
          format="currency"
          label="presupuestoDetalle.total"
          [enabled]="false"
        />
        <app-datetime formControlName="fecha" displayDateFormat="L" label="generic.Fecha" [enabled]="false" />
        <app-textarea formControlName="concepto" label="generic.concepto" required />
      </form>
    </ion-content>
    <dialog-buttons [canAccept]="frm.valid && frm.dirty" (accepted)="saveRow()" (cancelled)="leave()" />
  `,
})
export class PresupuestoConceptoComponent extends AbstractComponent implements EditingPage {
  /**
   * A copy, because the schema holds a single form group for the whole app: without it, values and
   * dirty state would carry over from one dialog to the next.
   */
  readonly frm: UntypedFormGroup = deepClone(detallesPresupuestoSchema.detail!.frm!);
  pristine!: DetallePresupuesto;

  @Input({ required: true }) set initializeDetalle(line: DetallePresupuesto) {
    // Also tells the template whether the line has an idPrestacion, in which case the unit price
    // cannot be edited.
    this.pristine = deepClone(line);
    this.frm.reset(this.pristine);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
    // Followed only now, after the inputs were set, so filling the form does not recalculate: the
    // stored total stands until one of the two changes.
    for (const name of ['cantidad', 'importeUnitario']) {
      this.follow(this.frm.get(name)!.valueChanges, () => this.recalcularTotal());
    }
  }

  recalcularTotal(): void {
    const { cantidad, importeUnitario } = this.frm.value;
    // This changes the form's value again, but total is not among the followed controls, so it
    // does not loop.
    this.frm.patchValue({ total: lineTotal(cantidad, importeUnitario) });
  }

  saveRow(): void {
    // Checked here as well as on the button, since submitting the form gets here without it.
    if (this.frm.valid && this.frm.dirty) this.leave(this.frm.value);
  }

  /** By one of the buttons, which say what becomes of the changes. */
  leave(answer?: DetallePresupuesto): void {
    // Has to come before closing, or hasUnsavedChanges would still say yes to the guard that
    // watches this dialog.
    this.frm.markAsPristine();
    void this.close(answer);
  }

  hasUnsavedChanges(): boolean {
    return this.frm.dirty;
  }
}
