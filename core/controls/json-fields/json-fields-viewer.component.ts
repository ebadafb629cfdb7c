import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  EventEmitter,
  Input,
  Output,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import {
  definitionOf,
  iconImage,
  isShown,
  JsonFieldDefinition,
  JsonFieldView,
  JsonValueChangeEvent,
  JsonValues,
  sortDefinitions,
} from './json-field';
import { parseJsonFieldsValue } from './json-fields-value';

const FLAGS = new Map<unknown, boolean>([
  [1, true],
  ['1', true],
  ['true', true],
  [0, false],
  ['0', false],
  ['false', false],
]);

/** The set attributes of a record as a strip of chips. */
@Component({
  selector: 'app-json-fields-viewer',
  imports: [TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './json-fields-viewer.component.html',
})
export class JsonFieldsViewerComponent {
  @Input() set definitions(definitions: readonly JsonFieldDefinition[] | null | undefined) {
    this.sorted = sortDefinitions(definitions);
    this.rebuildFields();
  }
  @Input() set jsonValue(value: unknown) {
    try {
      this.values = parseJsonFieldsValue(value);
    } catch {
      // An unreadable column shows nothing; it must not take the list with it.
      this.values = {};
    }
    this.rebuildFields();
  }
  /** Also shows the boolean fields that are not ticked. */
  @Input({ transform: booleanAttribute }) showUnchecked = false;
  /** A click ticks and clears a boolean. */
  @Input({ transform: booleanAttribute }) fieldClickable = false;
  /** Translation key of the text for a record without any attribute. */
  @Input() placeholder?: string;
  @Input() background = 'transparent';
  @Input({ transform: booleanAttribute }) forceMissingIconBackground = true;
  @Input({ transform: booleanAttribute }) colorized = true;
  @Input() size?: string;

  @Output() readonly jsonValueChange = new EventEmitter<JsonValueChangeEvent>();

  fields: JsonFieldView[] = [];
  private sorted: JsonFieldDefinition[] = [];
  private values: JsonValues = {};

  protected readonly iconImage = iconImage;

  get visibleFields(): JsonFieldView[] {
    return this.fields.filter(({ type, value }) =>
      type === 'boolean' ? value === true || this.showUnchecked : value !== null && value !== '',
    );
  }

  get isEmpty(): boolean {
    return !this.showUnchecked && !this.fields.some(isShown);
  }

  get clickable(): boolean {
    return this.showUnchecked && this.fieldClickable;
  }

  chipColor(field: JsonFieldView): string {
    if (field.type === 'boolean' && field.value !== true) return 'var(--ion-color-medium-shade)';
    return `var(--ion-color-${(this.colorized && field.color) || 'dark'})`;
  }

  hasBackground(field: JsonFieldView): boolean {
    if (this.background !== 'transparent') return true;
    return field.type === 'boolean' && !field.icon && this.forceMissingIconBackground;
  }

  toggle(field: JsonFieldView, event: Event): void {
    if (!this.fieldClickable || field.type !== 'boolean') return;
    event.stopPropagation();
    event.preventDefault();
    field.value = field.value !== true;
    if (field.value) this.values[field.key] = true;
    else delete this.values[field.key];
    this.jsonValueChange.emit({
      source: 'field-change',
      field: definitionOf(field),
      value: field.value,
      values: { ...this.values },
      originalEvent: event,
    });
  }

  private rebuildFields(): void {
    this.fields = this.sorted.map((definition) => {
      const value = this.values[definition.key] ?? null;
      return { ...definition, value: definition.type === 'boolean' ? (FLAGS.get(value) ?? value) : value };
    });
  }
}
