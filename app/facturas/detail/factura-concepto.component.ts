/*
 * Edits one line of an invoice in a dialog and works out its dependent amounts while they are
 * typed. A line is copied into the form, each change of a calculating field runs through
 * `recalcularLinea`, and the whole line is then passed to `typed` for a preview. The caller's line
 * isn't touched: the result leaves through `leave`, or through `next` when lines are written one
 * after another. The form's dirty flag decides whether there is anything to save or to ask about.
 */
import { Component, ElementRef, inject, Input } from '@angular/core';
import type { UntypedFormGroup } from '@angular/forms';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { DialogButtons } from '@core/pages/dialog-buttons.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { PageHeader } from '@core/pages/header/page-header.component';
import { type EditingPage, UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { deepClone } from '@core/util/deep';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type LineTerms, recalcularLinea } from '../calculation/lines';
import type { DetalleFactura } from '../factura.model';
import { detallesFacturaSchema } from '../facturas.schema';

/**
 * The fields whose change makes others follow. The base and the VAT amount aren't among them,
 * since they are results and can't be typed in.
 */
const CALCULATING = ['cantidad', 'importeUnitario', 'tipoIva', 'total'] as const;

/** Writes a line of an invoice; answers it changed, or nothing. */
@Component({
  selector: 'app-factura-concepto',
  imports: [...RecordParts, DialogButtons, IonContent, PageHeader, TranslatePipe],
  styles: `
    form {
      --label-column: 9rem;
      padding-block: var(--space-2);
    }
  `,
  template: `
    @let isFree = !pristine.idPrestacion;
    <page-header [page]="this" [title]="'facturaDetalle.title' | translate" />
    <ion-content>
      <form [formGroup]="frm" (keydown.enter)="enter($event)" (ngSubmit)="saveRow()">
        <app-numeric-input
          formControlName="cantidad"
          label="facturaDetalle.cantidad"
          required
          [enabled]="isFree"
        />
        <app-numeric-input
          formControlName="importeUnitario"
          digits="1.2-4"
          format="currency"
          label="facturaDetalle.importeUnitario"
          required
          [enabled]="isFree && !incluyeIva"
        />
        <app-numeric-input
          formControlName="baseImponible"
          digits="1.2-2"
          format="currency"
          label="facturaDetalle.baseImponible"
          required
          [enabled]="false"
        />
        <app-numeric-input
          formControlName="tipoIva"
          format="percent"
          label="empresa.tipoIva"
          required
          [enabled]="isFree"
        />
        <app-numeric-input
          formControlName="importeIva"
          digits="1.2-2"
          format="currency"
          label="facturas.importeIva"
          [enabled]="false"
        />
        <app-numeric-input
          formControlName="total"
          digits="1.2-2"
          format="currency"
          label="facturaDetalle.total"
          [enabled]="incluyeIva"
        />
        <app-datetime
          formControlName="fecha"
          displayDateFormat="L"
          label="generic.Fecha"
          parseFormat="YYYY-MM-DD HH:mm"
          presentation="date-time"
          [enabled]="isFree || isManager"
        />
        <app-textarea
          formControlName="concepto"
          icon=""
          isNew
          label="generic.concepto"
          placeholder=""
          required
        />
      </form>
    </ion-content>
    <dialog-buttons [canAccept]="frm.valid && frm.dirty" (accepted)="saveRow()" (cancelled)="leave()" />
  `,
})
export class FacturaConceptoComponent extends AbstractComponent implements EditingPage {
  /**
   * The schema is shared by the whole program, so each dialog needs its own copy of the form;
   * otherwise values and subscriptions would leak from one line to the next.
   */
  readonly frm: UntypedFormGroup = deepClone(detallesFacturaSchema.detail!.frm!);
  readonly isManager: boolean;
  pristine!: DetalleFactura;
  private terms: LineTerms = { incluyeIva: false, tipoIrpf: 0 };
  /** Hears of the line as it is typed. */
  @Input() typed?: (line: DetalleFactura) => void;
  /** Takes a new line and gives the next one to be written: so one goes on with Enter. */
  @Input() next?: (line: DetalleFactura) => DetalleFactura;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    super();
    const user = inject(UserService);
    this.isManager = user.isAdminOrSuper || user.isSupervisor;
  }

  @Input({ required: true }) set initializeDetalle(of: { detalle: DetalleFactura; terms: LineTerms }) {
    this.terms = of.terms;
    this.begin(of.detalle);
  }
  get incluyeIva(): boolean {
    return this.terms.incluyeIva;
  }

  private begin(line: DetalleFactura): void {
    this.pristine = deepClone(line);
    // The schema's defaults fill what the line lacks, so nothing of a line written before stays
    // behind. The reset also makes the form pristine, which `enter` and `saveRow` rely on.
    this.frm.reset({ ...detallesFacturaSchema.detail!.frm!.value, ...this.pristine });
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
    // Angular sets the inputs before this hook, so the first line is in the form before these
    // subscriptions exist and its stored amounts aren't recalculated on opening.
    for (const name of CALCULATING)
      this.follow(this.frm.controls[name].valueChanges, () => this.recalcularTotal(name));
    // Filling the form with a line emits as well, but leaves it pristine, so the preview starts
    // with the first real change.
    this.follow(this.frm.valueChanges, () => this.frm.dirty && this.typed?.(this.frm.value));
  }

  recalcularTotal(changed: (typeof CALCULATING)[number]): void {
    // A control emits before its group has taken over the new value. Without the override,
    // `frm.value` would still give the old amount and the result would lag one keystroke behind.
    const line = { ...this.frm.value, [changed]: this.frm.controls[changed].value };
    const follows = recalcularLinea(line, this.terms, changed);
    // What follows starts no other round.
    this.frm.patchValue(follows, { emitEvent: false });
  }

  /** In the text, too, where a further line of it wants Shift. */
  enter(event: Event): void {
    // Shift+Enter keeps its line break in the text, and on a button Enter must press that button.
    if ((event as KeyboardEvent).shiftKey || (event.target as Element).closest('button')) return;
    // Stops the line break in the text and the form's own submit, which would call `saveRow` as
    // well and close the dialog while lines are written in a row.
    event.preventDefault();
    if (!this.frm.valid || !this.frm.dirty) return;
    if (!this.next) return this.saveRow();
    // The caller takes the written line and answers with an empty one, which replaces it in the
    // same form.
    this.begin(this.next(this.frm.value));
    this.element.querySelector<HTMLElement>('input:not([readonly], [disabled])')?.focus();
  }

  saveRow(): void {
    // The submit of the form and the accept button both end here, so an invalid or unchanged line
    // leaves the dialog open.
    if (this.frm.valid && this.frm.dirty) this.leave(this.frm.value);
  }

  /** By one of the buttons, which say what becomes of the changes. */
  leave(answer?: DetalleFactura): void {
    // Must come before closing: `hasUnsavedChanges` reads the dirty flag, and the guard would
    // otherwise ask about changes that were just accepted or given up.
    this.frm.markAsPristine();
    void this.close(answer);
  }

  hasUnsavedChanges(): boolean {
    return this.frm.dirty;
  }
}
