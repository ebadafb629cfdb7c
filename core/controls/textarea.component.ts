/*
 * Puts Ionic's textarea into a control row as a form control, with a label beside the field and an
 * optional icon at the end. The template passes the inputs down and sends the native input event
 * and the kit's own events up to inherited handlers. What is added here is the inputs that concern
 * the textarea's layout, some defaults and the name for screen readers.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { IonIcon, IonTextarea } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { pencil } from 'ionicons/icons';
import { HIDE_BINDING, valueAccessor } from './abstract-control';
import { AbstractTextControl } from './abstract-text-control';
import { ControlRowComponent } from './control-row.component';

// Has to run before the first row is drawn, since the default icon below is given by name.
addIcons({ pencil });

/**
 * The two ways to lock the field differ: formDisabled disables it, while disabled only makes it
 * read-only, so that its text can still be focused, selected and copied.
 */
@Component({
  selector: 'app-textarea',
  imports: [ControlRowComponent, IonIcon, IonTextarea],
  providers: [valueAccessor(() => TextareaComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ng-content select="[img-icon]" ngProjectAs="[img-icon]" />
      @if (label) {
        <span class="control-label" [attr.position]="position">{{ labelText }}</span>
      }
      <ion-textarea
        #field
        [autoGrow]="initialized && !!value && autoGrow"
        [autocapitalize]="autocapitalize"
        [autofocus]="autofocus"
        [clearOnEdit]="clearOnEdit"
        [color]="color"
        [cols]="cols"
        [counter]="counter"
        [counterFormatter]="counterFormatter"
        [debounce]="debounce"
        [disabled]="formDisabled"
        [enterkeyhint]="enterkeyhint"
        [errorText]="errorText"
        [fill]="fill"
        [helperText]="helperText"
        [inputmode]="inputmode"
        [maxlength]="maxlength"
        [minlength]="minlength"
        [mode]="mode"
        [placeholder]="placeholderText"
        [readonly]="readonly || disabled"
        [required]="required"
        [rows]="rows"
        [style.--rows]="rows"
        [shape]="shape"
        [spellcheck]="spellcheck"
        [wrap]="wrap"
        (input)="onInput($event)"
        (ionBlur)="onIonBlur($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        (ionInput)="onIonInput($event)"
      />
      @if (iconEnd) {
        <ion-icon slot="end" class="control-icon" [color]="color" [icon]="iconEnd" aria-hidden="true" />
      }
    </control-row>
  `,
})
export class TextareaComponent extends AbstractTextControl {
  /**
   * Takes effect only once the control is initialized and has a text; an empty field keeps the
   * height that rows gives it.
   */
  @Input({ transform: booleanAttribute }) autoGrow = true;
  @Input() autocapitalize = 'none';
  @Input() cols?: number;
  @Input() iconEnd?: string;
  @Input() position?: 'fixed' | 'floating' | 'stacked';
  /**
   * Reaches the field both as its property and as a style variable, so that styles can reckon with
   * the same number.
   */
  @Input() rows = 1;
  @Input() wrap?: 'hard' | 'off' | 'soft';

  override icon?: string = 'pencil';
  /**
   * A translation key; its text also names the field for screen readers when there is no label.
   */
  override placeholder?: string = 'common.aqui_sus_observaciones';
  override debounce?: number = 0;
  override value?: string | null = null;

  /** The label is an element of its own beside the field. */
  protected override get ariaLabel(): string {
    // An empty label falls through to the placeholder as well, so the field keeps a name as long
    // as either has a text.
    return this.labelText || this.textOf(this.placeholder);
  }
}
