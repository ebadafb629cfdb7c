/*
 * Edits the start and end of one blocked period in a popover. The period comes in through an input
 * that fills the form, and the popover closes with the form's value when it is accepted or with
 * nothing when it is cancelled. While it is open the unsaved-changes guard watches it through
 * hasUnsavedChanges.
 */
import { Component, Input } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { AbstractComponent } from '@core/base/abstract-component';
import { FIVE_MINUTES } from '@core/controls/datetime/offered-dates';
import { DialogButtons } from '@core/pages/dialog-buttons.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { type EditingPage, UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { TranslatePipe } from '@ngx-translate/core';
import { isValidPeriod, type PeriodoBloqueo } from './bloqueo.model';

/** Answers the period as it was changed, or nothing. */
@Component({
  selector: 'app-periodo-bloqueo',
  imports: [...RecordParts, DialogButtons, TranslatePipe],
  template: `
    <form class="popover-form" [formGroup]="frm" (ngSubmit)="closePopover()">
      <h2>{{ 'bloqueos.Periodo' | translate }}</h2>
      @for (end of ends; track end.name) {
        <app-datetime
          displayDateFormat="L"
          looks="ahead"
          parseFormat="YYYY-MM-DD HH:mm"
          presentation="date-time"
          [formControlName]="end.name"
          [from]="frm.value.inicio"
          [label]="end.text"
          [minuteValues]="minutes"
        />
      }
    </form>
    <dialog-buttons [canAccept]="isValid" (accepted)="closePopover()" (cancelled)="cancelPopover()" />
  `,
})
export class PeriodoBloqueoComponent extends AbstractComponent implements EditingPage {
  /**
   * Patching from code leaves the form pristine, so a period that has only been loaded doesn't
   * count as an unsaved change.
   */
  @Input() set periodo(periodo: PeriodoBloqueo) {
    this.frm.patchValue(periodo);
  }
  /**
   * idreg, idFlota and tipo have no field in the template; they are here so that the answer
   * carries them back unchanged.
   */
  readonly frm = new FormGroup({
    idreg: new FormControl(),
    idFlota: new FormControl(),
    tipo: new FormControl(),
    inicio: new FormControl('00:00'),
    final: new FormControl('00:00'),
  });
  readonly minutes = FIVE_MINUTES;
  /**
   * Each name must be that of a control in frm, since the template binds by it.
   */
  readonly ends = [
    { name: 'inicio', text: 'generic.Inicio' },
    { name: 'final', text: 'bloqueos.Final' },
  ];

  override ngOnInit(): void {
    super.ngOnInit();
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
  }

  /**
   * The end must be strictly later: 10:00 to 10:00 is refused, 10:00 to 10:05 is accepted.
   */
  get isValid(): boolean {
    return isValidPeriod(this.frm.value as PeriodoBloqueo);
  }

  /**
   * Checks again because submitting the form also leads here, without passing through the accept
   * button that canAccept governs.
   */
  closePopover(): void {
    if (this.isValid) void this.close(this.frm.value);
  }

  /**
   * Closing without a value is how the opener learns that nothing changed.
   */
  cancelPopover(): void {
    void this.close();
  }

  hasUnsavedChanges(): boolean {
    return this.frm.dirty;
  }
}
