import {
  booleanAttribute,
  Component,
  ElementRef,
  EventEmitter,
  Input,
  Output,
  ViewChild,
} from '@angular/core';
import { AbstractControl as Control, FormArray, FormGroup } from '@angular/forms';
import type { CssClasses } from '@core/base/form-fields';
import type { PickRowOptions, PickRowWishes } from '@core/pages/picker/picker-options';
import { deepClone } from '@core/util/deep';
import { MaybeAsync, toAsync } from '@core/util/streams';
import { uncapitalize } from '@core/util/text';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { AbstractControl, HIDE_BINDING, valueAccessor } from './abstract-control';
import { controlEvent } from './control-event';
import { ControlRowComponent } from './control-row.component';

type Row = Record<string, unknown>;
export type PickAnswer = object | object[] | null | undefined;

/** The page whose form holds the control. */
interface ForeignHost {
  frm: FormGroup;
  row: Row;
  /** The fleet that the record is of, and what is picked for it. */
  idFlota?: number | null;
  service: { pickRow(options: PickRowOptions): MaybeAsync<PickAnswer> };
}

interface ForeignWishes extends PickRowWishes {
  /** Dotted path of the key field in the host's row; `formControlName` by default. */
  foreignKey?: string;
  /** Property beside the key that takes the copy of the row; `idFlota` gives `flota`. */
  foreignProp?: string;
  /** Field of the picked row that holds its key. */
  foreignPrimaryKey?: string;
  /** False offers what other fleets have, too. */
  ofFleet?: boolean;
}

/** A list page to pick from, or another way to ask for the row. */
export type PickFromOptions = ForeignWishes &
  (
    | (PickRowOptions & { pickValueFn?: undefined })
    | {
        /** Asks in place of the picker, with the host page as its receiver. */
        pickValueFn: (this: ForeignHost, options: ForeignWishes) => MaybeAsync<PickAnswer>;
      }
  );

export interface SelectForeignSelectedEvent {
  target: SelectForeignComponent;
  /** Opens the picker and takes its row; answers what the picker answered. */
  pickFrom: (options: PickFromOptions) => Promise<PickAnswer>;
  /** What started the selection. */
  event: Event;
}

const FOCUS_AFTER_MS = 300;
let labels = 0;

/**
 * A related record. The user never types here: the page is asked which picker to open, and the picked row
 * gives its key to the form and a copy of itself to the page's row, where the page's text reads its name.
 */
@Component({
  selector: 'app-select-foreign',
  imports: [ControlRowComponent, ExpandButtonComponent],
  providers: [valueAccessor(() => SelectForeignComponent)],
  viewProviders: [HIDE_BINDING],
  template: `
    <control-row [of]="this">
      <ng-content select="[slot=after-icon]" />
      <span class="control-words" [id]="labelId">
        @if (label) {
          <span class="control-label" [attr.position]="position">{{ labelText }}</span>
        }
        <span class="control-value" [class.control-empty]="!value">{{ placeholderText }} <ng-content /></span>
      </span>
      <input
        #layer
        type="button"
        class="foreign-layer"
        aria-haspopup="dialog"
        [attr.aria-labelledby]="labelId"
        [disabled]="isClosed"
        (blur)="onIonBlur($event)"
        (click)="onClick($event)"
        (focus)="onIonFocus($event)"
        (keyup)="clearOnDelete($event)"
      />
      @if (!disabled) {
        <expand-button slot="end" />
      }
      <div slot="end" class="control-end"><ng-content select="[slot=slot-end]" /></div>
    </control-row>
  `,
})
export class SelectForeignComponent extends AbstractControl<unknown> {
  @Input({ transform: booleanAttribute }) autofocus = false;
  /** The Delete key empties the field, and a cross at its end. */
  @Input({ transform: booleanAttribute }) onDeleteSetNull = false;
  @Input() position?: 'fixed' | 'floating' | 'stacked';

  /** A selection begins. */
  @Output() readonly pick = new EventEmitter<Event>();
  /** The page is asked for the picker. */
  @Output() readonly selected = new EventEmitter<SelectForeignSelectedEvent>();

  @ViewChild('layer', { static: true }) private layer?: ElementRef<HTMLInputElement>;

  override value: unknown = 0;
  /** A picker is open. */
  interfacePresented = false;
  hostComponent?: ForeignHost;
  protected readonly labelId = `foreign-${++labels}`;

  get isClosed(): boolean {
    return this.disabled || this.interfacePresented;
  }

  protected override get rowClasses(): CssClasses | undefined {
    return this.disabled ? undefined : { 'ion-focusable': true };
  }

  protected override propagateColor(): void {}

  protected override start(): void {
    super.start();
    if (this.autofocus) this.later(0, () => void this.setFocus());
  }

  /** The page's own text shows the chosen row. */
  override toView(): void {}

  override textFor(): undefined {
    return undefined;
  }

  override async setFocus(): Promise<void> {
    this.layer?.nativeElement.focus();
  }

  override onIonFocus(event: Event): void {
    if (!this.isFocused) super.onIonFocus(event);
  }

  override onIonBlur(event: Event): void {
    if (this.isFocused) super.onIonBlur(event);
  }

  onClick(event: Event): void {
    if (this.disabled) return;
    this.pick.emit(event);
    this.pickFrom(event);
  }

  override get canClear(): boolean {
    return this.onDeleteSetNull && !this.isLocked && this.value !== null && this.value !== undefined;
  }

  /** Asks the page for a row, as a click does. */
  pickFrom(event: Event): void {
    if (this.isFocused) {
      this.isFocused = false;
      this.unsubscribeFormControlChanges();
    }
    this.selected.emit({ target: this, pickFrom: (options) => this.pickRow(options), event });
  }

  private async pickRow(given: PickFromOptions): Promise<PickAnswer> {
    const host = this.findHostComponent();
    const path = (given.foreignKey ?? this.formControlName).split('.');
    const key = path.pop() ?? '';
    const isOfFleet = (given.ofFleet ?? true) && !!host.idFlota;
    const options: PickFromOptions = {
      foreignProp: uncapitalize(key.slice(2)),
      foreignPrimaryKey: 'idreg',
      canCreate: false,
      selected: this.value,
      ...given,
      initialize: { ...(isOfFleet && { idFlota: host.idFlota }), ...given.initialize },
    };
    this.interfacePresented = true;
    try {
      const answer = await toAsync(
        options.pickValueFn ? options.pickValueFn.call(host, options) : host.service.pickRow(options),
      );
      const row = (Array.isArray(answer) ? answer[0] : answer) as Row | null | undefined;
      if (row) this.take(row, host, path, key, options);
      return answer;
    } finally {
      this.interfacePresented = false;
      this.isFocused = true;
      this.later(FOCUS_AFTER_MS, () => this.comeBack());
    }
  }

  /** The cursor returns from the picker, unless somebody types elsewhere by now. */
  private comeBack(): void {
    const { activeElement, body } = document;
    if (!activeElement || activeElement === body) void this.setFocus();
    else if (activeElement !== this.layer?.nativeElement) this.onIonBlur(new FocusEvent('blur'));
  }

  private take(row: Row, host: ForeignHost, path: string[], key: string, options: PickFromOptions): void {
    const owner = path.reduce((record, step) => {
      const next = Object.hasOwn(record, step) ? record[step] : null;
      return next && typeof next === 'object' ? (next as Row) : record;
    }, host.row);
    const id = row[options.foreignPrimaryKey ?? 'idreg'];
    owner[key] = id;
    owner[options.foreignProp ?? ''] = deepClone(row);
    this.value = id;
    // Whoever picks is in the control, though the picker had the focus.
    this.isFocused = true;
    this.onIonChange(controlEvent('ionChange', this));
  }

  /** The live page whose form holds this very form control. */
  findHostComponent(): ForeignHost {
    this.hostComponent ??= Object.values(this.activeComponents.stack)
      .flat()
      .find((component): component is ForeignHost => {
        const { frm } = component as Partial<ForeignHost>;
        return !!this.formControl && frm instanceof FormGroup && holds(frm, this.formControl);
      });
    if (this.hostComponent) return this.hostComponent;
    throw new Error(
      `No s'ha trobat el component 'AbstractDetailComponent' que allotja SelectForeignComponent(${this.formControlName}).`,
    );
  }
}

function holds(container: Control, control: Control): boolean {
  if (container === control) return true;
  if (!(container instanceof FormGroup || container instanceof FormArray)) return false;
  return Object.values<Control>(container.controls).some((child) => holds(child, control));
}
