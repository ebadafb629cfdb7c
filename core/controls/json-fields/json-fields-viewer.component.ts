/*
 * Draws one chip for each set attribute of a record. Changed inputs are parsed into `values`,
 * `rebuildFields` joins these with the sorted definitions into `fields`, and `draw` turns those
 * into finished chips that the template just prints. A click or a change of language enters the
 * same path at `draw`, without parsing again. Since `values` is a copy of the input, a click
 * changes it freely and the page learns of it through `jsonValueChange`.
 */
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  EventEmitter,
  inject,
  Input,
  OnChanges,
  OnDestroy,
  Output,
  SimpleChanges,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import {
  besideIcon,
  definitionOf,
  iconStyle,
  isShown,
  JsonFieldDefinition,
  JsonFieldView,
  JsonValueChangeEvent,
  JsonValues,
  sortDefinitions,
} from './json-field';
import { parseJsonFieldsValue } from './json-fields-value';

/**
 * A Map compares without conversion, so the number 1 and the text '1' both need an entry. Anything
 * not listed, such as 'yes', is left as it is by `valueIn` and then counts as not ticked.
 */
const FLAGS = new Map<unknown, boolean>([
  [1, true],
  ['1', true],
  ['true', true],
  [0, false],
  ['0', false],
  ['false', false],
]);

/** One chip, ready to be drawn: lists hold thousands, so that a check finds nothing to work out. */
interface Chip {
  field: JsonFieldView;
  text: string;
  /** What an icon stands for. */
  title: string | null;
  css: string;
  style: string;
  ticks: boolean;
}

/** The set attributes of a record as a strip of chips. */
@Component({
  selector: 'app-json-fields-viewer',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @for (chip of chips; track chip.field.id) {
      @if (chip.ticks) {
        <button
          type="button"
          [attr.aria-label]="chip.title"
          [attr.aria-pressed]="chip.field.value === true"
          [attr.style]="chip.style"
          [class]="chip.css"
          [attr.title]="chip.title"
          (click)="toggle(chip.field, $event)"
        >
          {{ chip.text }}
        </button>
      } @else {
        <span [attr.style]="chip.style" [attr.title]="chip.title" [class]="chip.css">{{ chip.text }}</span>
      }
    }
    @if (emptyText) {
      <span class="chip-placeholder">{{ emptyText }}</span>
    }
  `,
})
export class JsonFieldsViewerComponent implements OnChanges, OnDestroy {
  @Input() definitions?: readonly JsonFieldDefinition[] | null;
  /** The object, or its JSON text. */
  @Input() jsonValue: unknown;
  /** Also shows the boolean fields that are not ticked. */
  @Input({ transform: booleanAttribute }) showUnchecked = false;
  /** A click ticks and clears a boolean, when the ones not ticked show too. */
  @Input({ transform: booleanAttribute }) fieldClickable = false;
  /** Translation key of the text for a record without any attribute. */
  @Input() placeholder?: string;
  @Input() background = 'transparent';
  @Input({ transform: booleanAttribute }) forceMissingIconBackground = true;
  @Input({ transform: booleanAttribute }) colorized = true;
  @Input() size?: string;
  /** What somebody looks for, as an object or its JSON text: the rest keeps quiet. */
  @Input() asked?: unknown;

  @Output() readonly jsonValueChange = new EventEmitter<JsonValueChangeEvent>();

  fields: JsonFieldView[] = [];
  protected chips: Chip[] = [];
  protected emptyText = '';
  private values: JsonValues = {};
  /**
   * Undefined means that nobody is looking for anything and no chip is marked; an empty object
   * means a search that no field meets, which makes every chip quiet.
   */
  private wanted?: JsonValues;
  private readonly translate = inject(TranslateService);
  private readonly redraw = inject(ChangeDetectorRef);
  /**
   * Field initialisers run in order, so `translate` must stand above this one. The labels are
   * translated inside `draw`, and under OnPush new chips would not appear without `markForCheck`.
   */
  private readonly languages = this.translate.onLangChange.subscribe(() => {
    this.draw();
    this.redraw.markForCheck();
  });

  ngOnChanges({ asked, definitions, jsonValue }: SimpleChanges): void {
    if (asked) this.wanted = this.asked === undefined ? undefined : readable(this.asked);
    if (jsonValue) this.values = readable(this.jsonValue);
    // Fields must follow the values, as they take theirs from them. Other inputs, such as `size`
    // or `asked`, need just the new drawing below.
    if (definitions || jsonValue) this.rebuildFields();
    this.draw();
  }

  ngOnDestroy(): void {
    this.languages.unsubscribe();
  }

  toggle(field: JsonFieldView, event: Event): void {
    event.stopPropagation();
    field.value = field.value !== true;
    // Clearing removes the key instead of storing false: {a: true, b: 2} becomes {b: 2}. Both
    // `field.value` and `values` have to change, because `rebuildFields` reads the latter when new
    // definitions arrive.
    if (field.value) this.values[field.key] = true;
    else delete this.values[field.key];
    this.draw();
    this.jsonValueChange.emit({
      source: 'field-change',
      field: definitionOf(field),
      value: field.value,
      values: { ...this.values },
      originalEvent: event,
    });
  }

  private rebuildFields(): void {
    this.fields = sortDefinitions(this.definitions).map((definition) => ({
      ...definition,
      value: valueIn(this.values, definition),
    }));
  }

  private draw(): void {
    const shown = this.fields.filter(
      (field) => isShown(field) || (this.showUnchecked && field.type === 'boolean'),
    );
    this.chips = shown.map((field) => this.chipOf(field));
    this.emptyText = !shown.length && this.placeholder ? this.translate.instant(this.placeholder) : '';
  }

  private chipOf(field: JsonFieldView): Chip {
    const { type, value, icon, code } = field;
    const label = field.label && this.translate.instant(field.label);
    const flag = type === 'boolean';
    const off = flag && value !== true;
    // A boolean without an icon gets its background even when `background` is transparent, unless
    // `forceMissingIconBackground` is off.
    const filled = this.background !== 'transparent' || (flag && !icon && this.forceMissingIconBackground);
    // The field is tested as if it held the wanted value, on a copy so that its own value stays.
    // Asked for {"a":1,"b":0}, chip b is quiet, since a zero does not count as set.
    const quiet = !!this.wanted && !isShown({ ...field, value: valueIn(this.wanted, field) });
    const color = off ? 'medium' : (this.colorized && field.color) || 'dark';
    return {
      field,
      text: !flag ? `${label}: ${value}` : icon ? besideIcon(field, this.fields) : code || label,
      title: flag ? label : null,
      css: `chip${filled ? ' chip-filled' : ''}${off ? ' chip-off' : ''}${icon ? ' chip-icon' : ''}${this.wanted ? (quiet ? ' chip-quiet' : ' chip-asked') : ''}`,
      style: `--chip:var(--ion-color-${color})${iconStyle(field)}`,
      ticks: flag && this.showUnchecked && this.fieldClickable,
    };
  }
}

function valueIn(values: JsonValues, { key, type }: JsonFieldDefinition): JsonFieldView['value'] {
  const value = values[key] ?? null;
  // `??` keeps a false found in the map; `||` would fall back to the raw value, such as '0'.
  return type === 'boolean' ? (FLAGS.get(value) ?? value) : value;
}

/** An unreadable column shows nothing; it must not take the list with it. */
function readable(value: unknown): JsonValues {
  try {
    return parseJsonFieldsValue(value);
  } catch {
    return {};
  }
}
