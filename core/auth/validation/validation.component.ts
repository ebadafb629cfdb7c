/*
 * Turns validation options into rows of PIN fields, has PINs sent on request and submits what was
 * typed. Setting `initialize` builds the rows and resumes the countdown of PINs sent earlier;
 * `sendPin` feeds the same countdown with each new one. `confirm` checks the form against the
 * required kinds and closes the page with the server's answer. Rows, form controls and sent PINs
 * are matched by the kind's bit, and one interval serves all the rows.
 */
import { Component, inject, Input } from '@angular/core';
import { UpperCasePipe } from '@angular/common';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonNote,
  IonSpinner,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { closeOutline } from 'ionicons/icons';
import { AbstractComponent } from '@core/base/abstract-component';
import { InputComponent } from '@core/controls/input.component';
import { HelpButtonComponent } from '@core/help/help-button.component';
import { EnterSubmits } from '@core/widgets/enter-submits.directive';
import { AuthService } from '../auth.service';
import { VALIDATION_EMAIL, VALIDATION_GOOGLE_AUTH, VALIDATION_PHONE } from '../user-validation';
import {
  isMet,
  maskEmail,
  maskPhone,
  pinState,
  requiredBits,
  requirementTitle,
  secondsLeft,
} from './requirement';
import type { ValidationOptions, ValidationPin } from './validation-options';

/**
 * The `bit` ties a row to the required kinds and to the PIN that was sent for it.
 */
interface PinRow {
  bit: number;
  control: 'phonePin' | 'emailPin' | 'googleAuthPin';
  label: string;
  /** Where the PIN goes, in part. */
  target?: string;
  optional: boolean;
  expiration?: string;
  /** Seconds before another PIN may be asked for. */
  count: number;
  sending: boolean;
}

/** Authenticators show it in two halves, and so it may be typed. */
const pin = () =>
  new FormControl('', { nonNullable: true, validators: Validators.pattern(/^\s*(\d\s*){6,}$/) });

/** The PINs with which a person proves that a phone, an e-mail address or an authenticator is theirs. */
@Component({
  selector: 'app-validation',
  imports: [
    EnterSubmits,
    HelpButtonComponent,
    InputComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonNote,
    IonSpinner,
    IonTitle,
    IonToolbar,
    ReactiveFormsModule,
    TranslatePipe,
    UpperCasePipe,
  ],
  templateUrl: './validation.component.html',
  styleUrl: './validation.component.css',
})
export class ValidationComponent extends AbstractComponent {
  private readonly auth = inject(AuthService);
  private options: ValidationOptions = { required: [] };
  private ticking?: ReturnType<typeof setInterval>;

  /**
   * All three controls exist whatever rows are shown, and `initialize` doesn't reset them: text
   * typed before a switch to the alternative is kept.
   */
  readonly frm = new FormGroup({ phonePin: pin(), emailPin: pin(), googleAuthPin: pin() });
  title = '';
  rows: PinRow[] = [];
  isSaving = false;

  constructor() {
    super();
    addIcons({ closeOutline });
  }

  @Input() set initialize(options: ValidationOptions) {
    this.options = options;
    const { required, telefono, email } = options;
    // Without an explicit `visible` just the required kinds get a row; a kind listed there but not
    // required gets an optional one.
    const visible = options.visible ?? requiredBits(required);
    const row = (bit: number, control: PinRow['control'], label: string, target?: string): PinRow => ({
      bit,
      control,
      label: `validation.${label}`,
      target,
      optional: !requiredBits(required).includes(bit),
      count: 0,
      sending: false,
    });
    this.title = requirementTitle(required, (key) => this.translate.instant(key));
    this.rows = [
      row(VALIDATION_PHONE, 'phonePin', 'phoneLabel', maskPhone(telefono)),
      row(VALIDATION_EMAIL, 'emailPin', 'emailLabel', maskEmail(email)),
      row(VALIDATION_GOOGLE_AUTH, 'googleAuthPin', 'googleAuthenticatorCode'),
    ].filter(({ bit }) => visible.includes(bit));
    // The rows must be in place by now, because `wait` looks up the row whose countdown it starts.
    for (const bit of [VALIDATION_PHONE, VALIDATION_EMAIL]) {
      this.wait(options.pins?.find(({ tipo }) => tipo === bit));
    }
  }

  get allowsAlternative(): boolean {
    return !!this.options.alternativeValidation;
  }

  /**
   * Drops all whitespace, so "123 456" becomes "123456". Both `valid` and `confirm` read the PINs
   * here, so what is checked is what is sent.
   */
  private get typed() {
    const pins = Object.entries(this.frm.getRawValue());
    const joined = pins.map(([name, text]) => [name, text.replace(/\s/g, '')]);
    return Object.fromEntries(joined) as ReturnType<typeof this.frm.getRawValue>;
  }

  get valid(): boolean {
    const { phonePin, emailPin, googleAuthPin } = this.typed;
    const typed: Record<number, string> = {
      [VALIDATION_PHONE]: phonePin,
      [VALIDATION_EMAIL]: emailPin,
      [VALIDATION_GOOGLE_AUTH]: googleAuthPin,
    };
    return isMet(this.options.required, (bit) => pinState(typed[bit]));
  }

  /** The hands go on with the code, which may be there before this has an answer. */
  async sendPin(row: PinRow, code?: InputComponent): Promise<void> {
    void code?.setFocus();
    // A running countdown or a request under way blocks another one. `sending` covers the gap
    // before the answer brings an expiration and `count` takes over.
    if (row.count || row.sending) return;
    row.sending = true;
    const { sendElement, telefono, email } = this.options;
    // The phone number or address goes along only when `sendElement` is set; otherwise the request
    // carries the kind alone.
    const target = sendElement && (row.bit === VALIDATION_PHONE ? { telefono } : { email });
    this.wait(await this.auth.sendPin({ validationType: row.bit, ...target }));
    row.sending = false;
  }

  async confirm(): Promise<void> {
    // Asked again here because Enter can arrive before the button is redrawn. `isSaving` is set
    // before the first await, so a second call in the same turn stops here.
    if (!this.valid || this.isSaving) return;
    this.isSaving = true;
    const { telefono, email } = this.options;
    const validated = await this.auth.validate({ ...this.typed, telefono, email });
    // Busy until it has gone: a second Enter must not send a PIN that is used up.
    if (validated) await this.close(validated);
    this.isSaving = false;
  }

  useAlternative(): void {
    // Goes through the setter, so title and rows are rebuilt; `allowsAlternative` is false from
    // then on.
    this.initialize = {
      ...this.options,
      required: [VALIDATION_PHONE, VALIDATION_EMAIL],
      alternativeValidation: false,
    };
  }

  override ngOnDestroy(): void {
    // The base class clears only the timers made with `later`, so this interval has to be stopped
    // here.
    clearInterval(this.ticking);
    super.ngOnDestroy();
  }

  /** Until a PIN expires no other one is asked for: the seconds run on its button. */
  private wait(sent: ValidationPin | undefined): void {
    // Whatever isn't a phone PIN counts for the e-mail row. With no PIN, or no such row on show,
    // nothing happens.
    const bit = sent?.tipo === VALIDATION_PHONE ? VALIDATION_PHONE : VALIDATION_EMAIL;
    const row = sent && this.rows.find((one) => one.bit === bit);
    if (!row) return;
    row.expiration = sent.expiration;
    // A second PIN joins the interval that is already running. It is set before the first `tick`,
    // which shows the count at once and can stop the interval again if nothing is left to wait
    // for.
    this.ticking ??= setInterval(() => this.tick(), 1000);
    this.tick();
  }

  private tick(): void {
    // Recomputed from the expiration each time, so a late tick doesn't make the count drift. With
    // 30 seconds left it shows 29; with one left it is 0 and the PIN may be asked for again.
    for (const row of this.rows) row.count = Math.max(0, secondsLeft(row.expiration) - 1);
    if (this.rows.some(({ count }) => count)) return;
    clearInterval(this.ticking);
    this.ticking = undefined;
  }
}
