/*
 * Draws one password field for each entry of `fields` and an error line below them once the two
 * texts disagree. The controls live in the form group of the surrounding container, and the fields
 * find them by name through the container that is provided again here. The state of the eye is
 * shared, so a click on it reveals or hides both. From `ngOnInit` to `ngOnDestroy` a subscription
 * to the group resets emptied controls, which `mismatch` relies on when it is read.
 */
import { booleanAttribute, Component, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { ControlContainer, type FormGroup } from '@angular/forms';
import { ErrorMessageComponent } from '@core/widgets/error-message.component';
import type { Subscription } from 'rxjs';
import { CredentialFieldComponent } from './credential-field.component';

/** A new password, typed twice: the controls `password` and `confirm` of the group around, under `matchValidator`. */
@Component({
  selector: 'new-password',
  imports: [CredentialFieldComponent, ErrorMessageComponent],
  viewProviders: [
    { provide: ControlContainer, useFactory: () => inject(ControlContainer, { skipSelf: true }) },
  ],
  template: `
    @for (field of fields; track field.name) {
      <credential-field
        kind="password"
        autocomplete="new-password"
        [enabled]="enabled"
        [hasEyeInReach]="$last"
        [icon]="icon"
        [label]="labelled ? field.text : undefined"
        [name]="field.name"
        [placeholder]="field.text"
        [required]="required"
        [(shown)]="shown"
      />
    }
    @if (mismatch) {
      <error-message text="generic.pass_mismatch" [expanded]="true" />
    }
  `,
})
export class NewPasswordComponent implements OnInit, OnDestroy {
  @Input({ transform: booleanAttribute }) enabled = true;
  @Input() icon?: string;
  @Input({ transform: booleanAttribute }) labelled = false;
  @Input({ transform: booleanAttribute }) required = false;

  readonly fields = [
    { name: 'password', text: 'login.password' },
    { name: 'confirm', text: 'login.confirm_password' },
  ];
  /** One eye for both. */
  shown = false;
  /**
   * `skipSelf` passes over this component's own provider; without it the provider's factory would
   * end up asking for itself.
   */
  private readonly container = inject(ControlContainer, { skipSelf: true });
  private changes?: Subscription;

  private get group(): FormGroup {
    return this.container.control as FormGroup;
  }

  /** An emptied field is as good as untouched. */
  ngOnInit(): void {
    // Subscribed here and not in the constructor, because a surrounding form directive gets its
    // group through an input, which is set only after construction.
    this.changes = this.group.valueChanges.subscribe(() => {
      // Marking as pristine emits no value change, so this doesn't call itself. `touched` stays as
      // it is.
      for (const control of Object.values(this.group.controls)) if (!control.value) control.markAsPristine();
    });
  }

  ngOnDestroy(): void {
    this.changes?.unsubscribe();
  }

  get mismatch(): boolean {
    const controls = Object.values(this.group.controls);
    // A control that is neither touched nor dirty keeps the message away: with `password` typed
    // and `confirm` not yet visited, `every` gives false. So does a pattern error in either.
    return (
      this.group.hasError('mismatch') &&
      controls.every((control) => !control.hasError('pattern') && (control.touched || control.dirty))
    );
  }
}
