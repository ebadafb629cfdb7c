/*
 * Shows the referral code in one of three ways. Without a code, those who may pick get a selector
 * and others a text field, both bound to codigoReferido in the surrounding form; with one, the
 * code is plain text with buttons beside it. Picking and unlinking only emit events, so the parent
 * has to carry them out and pass the new codigo back in.
 */
import { booleanAttribute, Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { ControlContainer, type FormGroup, ReactiveFormsModule } from '@angular/forms';
import { AppConfig } from '@core/config/app-config';
import { InputComponent } from '@core/controls/input.component';
import { SelectForeignComponent } from '@core/controls/select-foreign.component';
import { TextRowComponent } from '@core/controls/text-row.component';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** The referral code of an account: typed, picked, shown, unlinked, by whoever may do so. */
@Component({
  selector: 'usuario-referido',
  imports: [
    InputComponent,
    IonButton,
    IonIcon,
    ReactiveFormsModule,
    SelectForeignComponent,
    TextRowComponent,
    TranslatePipe,
  ],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  styles: `
    p {
      margin: 0 var(--space-4) var(--space-3) calc(var(--space-4) + 28px);
      font-size: var(--text-label);
      color: var(--muted);
    }
  `,
  template: `
    @if (!codigo && canPick) {
      <app-select-foreign
        formControlName="codigoReferido"
        icon="qr-code-outline"
        label="generic.codigoReferido"
        [enabled]="enabled"
        (selected)="pick.emit()"
      >
        {{ chosen }}
      </app-select-foreign>
    } @else if (!codigo) {
      <app-input
        formControlName="codigoReferido"
        icon="qr-code-outline"
        label="generic.codigoReferido"
        [enabled]="enabled"
      />
    } @else {
      <text-row icon="qr-code-outline" label="generic.codigoReferido">
        {{ codigo }}
        @if (canPick && enabled) {
          <ion-button
            slot-end
            fill="clear"
            color="dark"
            [attr.aria-label]="'generic.codigoReferido' | translate"
            (click)="pick.emit()"
          >
            <ion-icon slot="icon-only" aria-hidden="true" name="create-outline" />
          </ion-button>
        }
        @if (canUnlink && enabled && !isExclusive) {
          <ion-button
            id="unlinkReferidoButton"
            slot-end
            fill="clear"
            color="dark"
            [attr.aria-label]="'generic.desvincularCodigoReferido' | translate"
            (click)="unlink.emit()"
          >
            <ion-icon slot="icon-only" aria-hidden="true" name="unlink-outline" />
          </ion-button>
        }
      </text-row>
    }
    @if (!codigo || canPick) {
      <p>{{ 'generic.codigoReferidoText' | translate }}</p>
    }
  `,
})
export class UsuarioReferidoComponent {
  /**
   * Skips this component's own injector and takes the form group around it. The view provider
   * hands the same group to the fields in the template, whose formControlName needs it.
   */
  private readonly form = inject(ControlContainer, { skipSelf: true });
  /** The code that the account has. */
  @Input() codigo?: string;
  /**
   * Turned off, it disables the empty field or takes away both buttons, but an existing code stays
   * readable.
   */
  @Input({ transform: booleanAttribute }) enabled = true;
  /** The code is chosen from the list of all, not typed. */
  @Input({ transform: booleanAttribute }) canPick = false;
  /**
   * Not enough by itself: the button also needs enabled, and isExclusive must be false.
   */
  @Input({ transform: booleanAttribute }) canUnlink = false;
  @Output() readonly pick = new EventEmitter<void>();
  @Output() readonly unlink = new EventEmitter<void>();
  /** The code that the account will have. */
  get chosen(): string {
    // Read from the form and not from codigo, so a code that was picked but not yet saved shows in
    // the selector. An empty control gives an empty string.
    return (this.form.control as FormGroup).value.codigoReferido ?? '';
  }
  /** Where everybody needs a code, nobody gives it up. */
  readonly isExclusive = AppConfig.registerExclusive;
}
