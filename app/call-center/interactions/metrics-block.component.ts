/*
 * Draws a title and a row of figures inside one button, and unfolds the projected content below it
 * on a click. The inputs decide whether title and figures show at all; the only state of its own
 * is whether the details are open.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';

/** A number at a glance. */
export interface Figure {
  value: number;
  /**
   * Left out, its span stays empty and only the text follows the number.
   */
  share?: string;
  /**
   * Also the key by which the template tracks a figure, so it should be unique within one list.
   */
  text: string;
  /** A colour of the scale. */
  color: string;
}

/** The title and the figures above a list of the console; a click unfolds what stands behind them. */
@Component({
  selector: 'metrics-block',
  imports: [ExpandButtonComponent],
  styleUrl: './metrics-block.component.css',
  template: `
    @if (mostrarTitulos) {
      <h2 [class.contrast]="contrastarTitulos">{{ title }}</h2>
    }
    @if (mostrarMetricas) {
      <button type="button" [attr.aria-expanded]="summaryMetricsExpanded" (click)="toggleSummaryMetrics()">
        @if (summaryMetricsExpanded) {
          <span class="label">Mètriques generals</span>
        }
        @if (note) {
          <small class="note">{{ note }}</small>
        }
        @for (figure of figures; track figure.text) {
          <span class="figure">
            <i class="state-dot" [style.color]="figure.color"></i>
            <b>{{ figure.value }}</b>
            <small
              ><span class="share">{{ figure.share }}</span> {{ figure.text }}</small
            >
          </span>
        }
        <expand-button [expanded]="summaryMetricsExpanded" />
      </button>
      @if (summaryMetricsExpanded) {
        <div class="details"><ng-content /></div>
        <h2 [class.contrast]="contrastarTitulos">{{ title }}</h2>
      }
    }
  `,
})
export class MetricsBlock {
  @Input({ required: true }) title!: string;
  @Input({ required: true }) figures!: readonly Figure[];
  /** What one has to know of the figures. */
  @Input() note?: string;
  @Input({ transform: booleanAttribute }) mostrarTitulos = false;
  /**
   * With booleanAttribute a bare attribute counts as true and the string "false" as false.
   */
  @Input({ transform: booleanAttribute }) mostrarMetricas = true;
  @Input({ transform: booleanAttribute }) contrastarTitulos = false;
  /**
   * Kept while mostrarMetricas is off, so the details come back unfolded if they were open before.
   */
  summaryMetricsExpanded = false;

  toggleSummaryMetrics(): void {
    this.summaryMetricsExpanded = !this.summaryMetricsExpanded;
  }
}
