/*
 * Shows a quote with its lines and carries out the steps its footer offers. Buttons go through
 * press, one at a time, and either take a step that saves the whole quote or save, undo or delete
 * it. Changes to lines replace row.detalles and then pass through onDetallesChanged, which sets
 * state and total anew and marks the form as changed. For steps that agree to the amounts, a
 * snapshot is kept in read and compared when the quote is about to be sent. Notifications about
 * its trips make the page read the quote again.
 */
import { Component, inject } from '@angular/core';
import { ServiciosService } from '@app/servicios/servicios.service';
import { ALERTA_SERVICIO_EDITADO, ALERTA_TIPO_4 } from '@core/constants/notifications';
import { RowGoneError } from '@core/api/api-error';
import { PRESUPUESTO_PENDIENTE } from '@core/constants/quotes';
import { showOverlay } from '@core/base/show-overlay';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AppDetailComponent } from '@core/pages/detail/app-detail.component';
import { shownRows, withoutRow, withRow } from '@core/pages/detail/own-rows';
import { RecordParts } from '@core/pages/detail/record-parts';
import { type CachedNotification, dataOf, isAbout } from '@core/realtime/notification-data';
import { deepClone } from '@core/util/deep';
import { IonButton, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { DetallePresupuesto, Presupuesto } from '../presupuesto.model';
import {
  amountsOf,
  canEditLine,
  footerOf,
  type FooterButton,
  isEditable,
  sameTrip,
  toSave,
  totalOf,
} from '../presupuesto-rules';
import { type PresupuestoAction, PresupuestosService } from '../presupuestos.service';
import { PresupuestoConceptoComponent } from './presupuesto-concepto.component';

/** Steps that agree to what the quote says. */
const AGREES: readonly PresupuestoAction[] = ['aceptar', 'emitir'];

/** Fields of a trip that its quote speaks of. */
const QUOTED_FIELDS = ['generic.importe', 'generic.recogida'];

/**
 * Both aceptar and confirmar take the step 'aceptar' under different texts. The entries without
 * does are told apart by name in press, so a new one of that sort needs a branch there.
 */
const BUTTONS: Record<
  FooterButton,
  { text: string; color?: string; fill?: string; does?: PresupuestoAction }
> = {
  aceptar: { text: 'presupuestos.aceptar', color: 'primary', does: 'aceptar' },
  rechazar: { text: 'presupuestos.rechazar', color: 'danger', fill: 'clear', does: 'rechazar' },
  confirmar: { text: 'servicios.confirmar', color: 'primary', does: 'aceptar' },
  cancelar: { text: 'presupuestos.cancelar', color: 'danger', fill: 'clear', does: 'cancelar' },
  emitir: { text: 'presupuestos.emitir', color: 'primary', does: 'emitir' },
  delete: { text: 'buttons.delete', color: 'danger', fill: 'clear' },
  undo: { text: 'buttons.undo', fill: 'outline' },
  save: { text: 'buttons.save', color: 'primary' },
};

/** What trips will cost, line by line: staff make it, the client takes it or doesn't. */
@Component({
  selector: 'app-presupuesto-detail',
  imports: [...RecordParts, IonButton, IonSpinner, LocalizePipe, TranslatePipe],
  templateUrl: './presupuesto-detail.page.html',
})
export class PresupuestoDetailPage extends AppDetailComponent<Presupuesto> {
  override readonly service = inject(PresupuestosService);
  readonly buttons = BUTTONS;
  private readonly servicios = inject(ServiciosService);
  /** The button whose work is under way. */
  running?: FooterButton;

  override get headerName(): string {
    return this.pristine?.numero ?? '';
  }
  get user() {
    return this.service.user;
  }
  /**
   * Without lines this is a new array at every call, so changes have to be assigned to
   * row.detalles, not pushed in here.
   */
  get detalles(): DetallePresupuesto[] {
    return this.row.detalles ?? [];
  }
  get detallesPresupuesto(): DetallePresupuesto[] {
    // Those without a day come last.
    const dayOf = ({ fecha }: DetallePresupuesto) => fecha || 'z';
    return shownRows(this.detalles).sort((a, b) => dayOf(a).localeCompare(dayOf(b)));
  }
  get conceptos(): string {
    const n = this.detallesPresupuesto.length;
    // 0 gives 'ninguno' and 1 gives 'uno'; from 2 on the lookup finds nothing and it is 'varios'.
    const count = ['ninguno', 'uno'][n] ?? 'varios';
    return this.translate.instant(`presupuestos.conceptos.${count}`, { n }) as string;
  }
  get isEditable(): boolean {
    return isEditable(this.user, this.row);
  }
  readonly canEditDetalle = (line: DetallePresupuesto): boolean => canEditLine(this.user, this.row, line);
  /**
   * Counts the lines shown, so the last visible one cannot be removed.
   */
  readonly canRemoveDetalle = (line: DetallePresupuesto): boolean =>
    this.canEditDetalle(line) && this.detallesPresupuesto.length > 1;
  get footer(): FooterButton[] {
    if (!this.loaded) return [];
    const state = { hasChanges: this.hasChanges, formState: Number(this.frm.value.estado) };
    // The rules see the quote as it was last read, but with the present lines. The state in the
    // form goes separately, because recalcularPresupuesto may already have set it to pending.
    return footerOf(this.user, { ...(this.pristine ?? this.row), detalles: this.row.detalles }, state);
  }

  async press(button: FooterButton): Promise<void> {
    // A second press during the work is ignored, whichever button it is.
    if (this.running) return;
    this.running = button;
    try {
      const { does } = BUTTONS[button];
      if (does) await this.doPresupuestoAction(does);
      else if (button === 'save') await this.saveRow();
      else if (button === 'undo') this.undoChanges();
      else await this.deleteRow();
    } catch (error) {
      // The save has said why, and nothing is lost.
      console.warn(`presupuesto, ${button}:`, error);
    } finally {
      this.running = undefined;
    }
  }

  /** What was read when a step was taken that agrees to it; by the time it is sent, others may have changed it. */
  private read?: string;

  /**
   * Compares only while a step that agrees is under way; in a plain save read is undefined.
   * Throwing here stops the quote before it is made ready to send.
   */
  override saving(row: Presupuesto): Presupuesto {
    if (this.read !== undefined && this.read !== amountsOf(this.row))
      throw new RowGoneError('presupuesto.otrosImportes');
    // All lines are handed over, not just those that are shown.
    return toSave(row, this.detalles);
  }

  undoChanges(): void {
    const row = deepClone(this.pristine!);
    // Without events, so that what listens to the form does not take the reset for an edit.
    this.frm.reset(this.formRow(row), { emitEvent: false });
    this.row = row;
    this.setPristineRow(row);
  }

  /** The back-end gets the whole quote with each step. */
  async doPresupuestoAction(action: PresupuestoAction): Promise<void> {
    // Taken before the question and the save, so a change that arrives during either is noticed.
    this.read = AGREES.includes(action) ? amountsOf(this.row) : undefined;
    try {
      // A no to the question ends the step: the finally still runs, but the page stays open. A
      // failed save leaves it open too, as the error skips goBack.
      if (!(await this.checkImportesDetalles(action))) return;
      await this.saveRow(undefined, { action: `presupuestos.${action}` });
    } finally {
      // Otherwise a later plain save would be measured against amounts of an earlier step.
      this.read = undefined;
    }
    await this.goBack();
  }

  async checkImportesDetalles(action: PresupuestoAction): Promise<boolean> {
    return action !== 'emitir' || this.service.confirmImportes(this.detallesPresupuesto);
  }

  async editDetalle(line: DetallePresupuesto): Promise<void> {
    if (!this.canEditDetalle(line)) return;
    // Kept as it was when the dialog opened, to go with the edited and the current line when the
    // change is put together.
    const before = deepClone(line);
    const edited = await showOverlay<DetallePresupuesto>(this, 'presupuesto-concepto', () =>
      this.modalCtrl.create({
        component: PresupuestoConceptoComponent,
        componentProps: { initializeDetalle: line },
      }),
    );
    // The quote may have been read again meanwhile, and its lines are others.
    const current = this.detalles.find(({ idreg }) => idreg === line.idreg);
    // Nothing to do if the dialog was cancelled, or if the line is no longer in the quote.
    if (!edited || !current) return;
    const changed = this.rewritten('detalles', edited, before, current);
    const { cantidad } = changed;
    // Lines of one trip share their quantity: if this one goes from 2 to 3, the others of the trip
    // get 3 as well and keep the rest. Each replacement builds on the list left by the one before.
    this.row.detalles = sameTrip(this.detalles, current).reduce(
      (lines, other) => withRow(lines, other, other === current ? changed : { ...other, cantidad }),
      this.detalles,
    );
    this.onDetallesChanged();
  }

  async dissociateDetalle(line: DetallePresupuesto): Promise<void> {
    const left = this.detallesPresupuesto;
    const gone = sameTrip(left, line);
    // Lines of a trip leave together. If a trip has 3 lines and the quote shows only those 3, it
    // is refused, as none would be left; with a fourth line of something else, the 3 go.
    if (gone.length > 1 && gone.length === left.length) {
      await this.showAlert({ message: 'presupuesto.errorPresupuestoHuerfano' });
      return;
    }
    // Not waited for: the message informs, and the lines are removed meanwhile.
    if (gone.length > 1) void this.showAlert({ message: 'presupuesto.disociarDetallesServicio' });
    this.row.detalles = gone.reduce(withoutRow, this.detalles);
    this.onDetallesChanged();
  }

  onDetallesChanged(): void {
    this.recalcularPresupuesto();
    // Needed besides the new values, since patching a form from code does not make it dirty.
    this.markAsDirty();
  }

  /** A changed quote has to be issued again. */
  recalcularPresupuesto(): void {
    // Before the quote is loaded there is no state or total to replace.
    if (!this.loaded) return;
    this.frm.patchValue({ estado: PRESUPUESTO_PENDIENTE, importeTotal: totalOf(this.detallesPresupuesto) });
  }

  override async notificationReceived(notification: CachedNotification): Promise<void> {
    const { idNotificationType } = notification.notified.notification;
    // The first type counts whatever it says; an edited trip counts only if the field is the
    // amount or the pickup, as other fields are not in the quote.
    const isTrip =
      idNotificationType === ALERTA_TIPO_4 ||
      (idNotificationType === ALERTA_SERVICIO_EDITADO &&
        QUOTED_FIELDS.includes(String(dataOf(notification)['field'])));
    if (!isTrip) return super.notificationReceived(notification);
    // A trip notification that fits none of the lines ends here and does not go on to the base
    // class.
    const isOurs = this.detalles.some(({ prestacion }) =>
      isAbout(notification, 'idServicio', prestacion?.idServicio),
    );
    if (isOurs) await this.readAgain();
  }

  estadoColorPrestacion(estado: number): string {
    return this.servicios.estadoColorPrestacion(estado);
  }
}
