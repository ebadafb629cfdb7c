/*
 * Wraps Ionic's select as a form control whose list opens as an alert, an action sheet or a
 * popover. Choices come from the options input, from a rule through obey, or as content placed
 * inside. A choice goes up to the inherited onIonChange, and the model's value comes down by
 * binding and by toView. The list takes the focus while it is open, so the focus and blur handlers
 * share interfacePresented to treat that as staying in the control.
 */
import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import {
  AbstractControl,
  type ControlField,
  type ControlRule,
  HIDE_BINDING,
  valueAccessor,
} from './abstract-control';
import type { Choice } from './choice';
import { ControlRowComponent } from './control-row.component';
import { IonSelectDirective } from './ion-select.directive';

/**
 * Maps each interface to the element that its list is drawn as, so that an open one can be found
 * in the document.
 */
const OVERLAYS: Record<string, string> = {
  'action-sheet': 'ion-action-sheet',
  alert: 'ion-alert',
  popover: 'ion-popover',
};

/**
 * Adds what the component's own open method needs to show the list from code.
 */
interface SelectField extends ControlField {
  open(event?: UIEvent): Promise<unknown>;
}

/** A choice among the options that the page places inside. */
@Component({
  selector: 'app-select',
  imports: [ControlRowComponent, ExpandButtonComponent, IonSelect, IonSelectDirective, IonSelectOption],
  providers: [valueAccessor(() => SelectComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ion-select
        #field
        [cancelText]="cancelText"
        [color]="color"
        [disabled]="disabled || formDisabled"
        justify="start"
        [interface]="interface"
        [interfaceOptions]="overlayOptions"
        [mode]="mode"
        [multiple]="multiple"
        [okText]="okText"
        [placeholder]="asText(placeholderText)"
        [selectedText]="asText(selectedText)"
        [value]="value"
        (ionBlur)="onIonBlur($event)"
        (ionCancel)="onIonCancel($event)"
        (ionChange)="onIonChange($event)"
        (ionFocus)="onIonFocus($event)"
        (keyup)="clearOnDelete($event)"
      >
        @if (labelText) {
          <span slot="label">{{ labelText }}</span>
        }
        @for (choice of options; track choice.value) {
          <!-- Bare text would become markup in the list and in the field. -->
          <ion-select-option [disabled]="!!choice.disabled" [value]="choice.value">
            <span>{{ textOf(choice.display) }}</span>
          </ion-select-option>
        }
        <ng-content />
      </ion-select>
      @if (!isLocked) {
        <expand-button slot="end" (click)="onExpandButtonClick($event)" />
      }
    </control-row>
  `,
})
export class SelectComponent extends AbstractControl<unknown, SelectField> {
  @Input() override value?: unknown = undefined;
  /** In place of options that the page puts inside. */
  @Input() options: readonly Choice[] = [];
  /**
   * A further kind would need its entry in OVERLAYS too; without one, the blur on opening its list
   * would pass for leaving the control.
   */
  @Input() interface: 'action-sheet' | 'alert' | 'popover' = 'alert';
  @Input() interfaceOptions: Record<string, unknown> = {};
  @Input() multiple?: boolean;
  /** The Delete key empties the field, and a cross at its end. */
  @Input({ transform: booleanAttribute }) onDeleteSetNull = false;
  @Input() position?: string;
  @Input() selectedText?: string | null;
  @Input() okText = this.textOf('buttons.accept');
  @Input() cancelText = this.textOf('buttons.cancel');

  /** The list was closed without a choice. */
  @Output() readonly ionCancel = new EventEmitter<Event>();

  /** The list's overlay has taken the focus from the field: the user is still in the control. */
  interfacePresented = false;

  /**
   * The record last given out by overlayOptions, kept together with the header and the source it
   * was built from.
   */
  private overlay: Record<string, unknown> = {};

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    // Both button texts are stored already translated, so they have to be fetched again when the
    // language changes.
    this.follow(this.translate.onLangChange, () => {
      this.okText = this.textOf('buttons.accept');
      this.cancelText = this.textOf('buttons.cancel');
    });
  }

  /** The kit takes these two for markup. */
  protected asText = (text?: string | null) => text?.replaceAll('<', '&lt;');

  /** The page's options with a header; the same record for as long as neither changes. */
  get overlayOptions(): Record<string, unknown> {
    // The placeholder goes before the label, and an empty text becomes undefined instead of a
    // blank header.
    const header = this.textOf(this.placeholder || this.label) || undefined;
    const { overlay, interfaceOptions } = this;
    // The template reads this getter at each check, and a fresh object each time would look like a
    // changed input. The source is compared by identity, so the page has to pass a new record to
    // change an option; editing the old one goes unnoticed.
    if (overlay['header'] !== header || overlay['of'] !== interfaceOptions) {
      // The header comes after the spread and so replaces one from the page's own options.
      this.overlay = { ...interfaceOptions, header, of: interfaceOptions };
    }
    return this.overlay;
  }

  get isInterfacePresent(): boolean {
    const tag = OVERLAYS[this.interface];
    // An interface without a tag counts as not open.
    return !!tag && !!document.querySelector(tag);
  }

  protected override obey(rule: (ControlRule & { offers?: readonly Choice[] }) | undefined): void {
    super.obey(rule);
    // An empty list is still an offer and clears the options; a rule without offers leaves the
    // present ones.
    if (rule?.offers) this.options = rule.offers;
  }

  /**
   * Only the options input is searched: for choices placed as content the answer is undefined. The
   * hint is used where a choice has no display text.
   */
  override textFor(value: unknown): string | undefined {
    const choice = this.options.find((one) => one.value === value);
    return choice && this.textOf(choice.display ?? choice.hint);
  }

  async open(): Promise<void> {
    await this.control?.open();
  }

  override toView(): void {
    // Writes only a value that differs by identity, and nothing while there is no field.
    if (this.control && this.control.value !== this.value) this.control.value = this.value;
  }

  override onIonFocus(event: Event): void {
    // The first focus after the list has closed is a return, not a new entry. It is stopped here
    // and the flag goes down, so that the next one counts again.
    if (!this.interfacePresented) return super.onIonFocus(event);
    event.stopPropagation();
    this.interfacePresented = false;
  }

  override onIonBlur(event: Event): void {
    // With a list open, the blur is held back and noted. A full round is blur with the list open
    // (flag up), focus on its closing (flag down), then a blur with no list, which is passed on as
    // leaving.
    if (!this.isInterfacePresent) return super.onIonBlur(event);
    event.stopPropagation();
    this.interfacePresented = true;
  }

  onIonCancel(event: Event): void {
    // The output has the same name as the kit's event; if that bubbled on, a listener on this
    // component could hear of one cancel twice.
    event.stopPropagation();
    this.ionCancel.emit(event);
  }

  /**
   * Zero, false and an empty string are values that can be cleared; only null and undefined count
   * as empty already.
   */
  override get canClear(): boolean {
    return this.onDeleteSetNull && !this.isLocked && this.value !== null && this.value !== undefined;
  }

  onExpandButtonClick(event: Event): void {
    // The button's click ends here, and a new one on the select takes its place, so the list opens
    // as if the field had been pressed.
    event.stopPropagation();
    this.elementRef.nativeElement.querySelector('ion-select')?.click();
  }
}
