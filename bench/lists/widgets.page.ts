/*
 * Times small widgets against plain elements that look alike, a thousand at a time. The page puts
 * itself on the window, and a driver calls paint with the name of a case in the template. That
 * call draws, measures and clears synchronously, so it leaves the page empty for the next one.
 */
import { ChangeDetectorRef, Component, ElementRef, inject } from '@angular/core';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { TextColorizedComponent } from '@core/widgets/text-colorized.component';

/**
 * The keys are those of the value that the chips case passes in, so each of its items shows both
 * fields.
 */
const definitions: JsonFieldDefinition[] = [
  { id: 1, key: 'silla', code: 'PMR', label: 'PMR', type: 'boolean', color: 'tertiary' },
  { id: 2, key: 'plazas', label: 'Plazas', type: 'number' },
];

/** The small parts of a list row, and the plain elements that would show the same. */
@Component({
  selector: 'bench-widgets',
  imports: [ChevronUpDownComponent, JsonFieldsViewerComponent, TextColorizedComponent],
  template: `
    @switch (shown) {
      @case ('words') {
        @for (item of items; track item) {
          <text-colorized match="ana" [value]="'Ana López ' + item" />
        }
      }
      @case ('plain words') {
        @for (item of items; track item) {
          <span><span class="filtered filtered-word-1">Ana</span>{{ ' López ' + item }}</span>
        }
      }
      @case ('chevrons') {
        @for (item of items; track item) {
          <chevron-up-down [expanded]="item % 2 === 0" />
        }
      }
      @case ('plain chevrons') {
        @for (item of items; track item) {
          <i aria-hidden="true" class="chevron chevron-up" [class.chevron-turned]="item % 2 === 1"></i>
        }
      }
      @case ('chips') {
        @for (item of items; track item) {
          <app-json-fields-viewer [definitions]="definitions" [jsonValue]="{ silla: true, plazas: item }" />
        }
      }
      @case ('plain chips') {
        @for (item of items; track item) {
          <div>
            <span class="chip chip-filled" style="--chip: var(--ion-color-tertiary)">PMR</span>
            <span class="chip" style="--chip: var(--ion-color-dark)">Plazas: {{ item }}</span>
          </div>
        }
      }
    }
  `,
})
export class WidgetsPage {
  readonly definitions = definitions;
  items: number[] = [];
  /**
   * Has to equal one of the cases in the template, letter by letter; any other text draws nothing
   * and gives a meaningless time.
   */
  shown = '';
  private readonly checks = inject(ChangeDetectorRef);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    // A page that is opened again replaces the earlier one here.
    Object.assign(window, { widgets: this });
  }

  /** Milliseconds until a thousand of them stand on the page. */
  paint(shown: string): number {
    // Switches to the new case while there are no items, so that neither the switch nor the
    // removal of old elements is timed.
    this.items = [];
    this.shown = shown;
    this.checks.detectChanges();
    this.items = Array.from({ length: 1000 }, (_, item) => item);
    const start = performance.now();
    this.checks.detectChanges();
    // Reading the height forces the layout at once. Without it, the time would cover only the
    // making of the elements; painting is left out either way.
    void this.host.offsetHeight;
    const time = performance.now() - start;
    // Cleared after the time has been taken, so the next call starts with an empty page.
    this.items = [];
    this.checks.detectChanges();
    return time;
  }
}
