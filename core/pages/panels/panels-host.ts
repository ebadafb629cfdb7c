import { Directive } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { breakpointQuery } from '@core/util/breakpoint';
import { fromEvent } from 'rxjs';
import { mergeLayout, type PanelLine, type PanelsLayout } from './panels-layout';
import type { PanelsChoice } from './panels-menu';

/** Two panels inside one of the console's: it keeps nothing itself, and tells the console what to keep. */
@Directive()
export abstract class PanelsHost<Layout extends PanelsLayout> extends AbstractComponent {
  abstract layout: Layout;
  override callCenter = true;
  /** On a telephone they stand above each other, and elsewhere as the panel's shape wants it, whatever was chosen. */
  line?: PanelLine;
  private shape?: PanelLine;
  private readonly size = new ResizeObserver(([{ contentRect }]) => {
    const { height, width } = contentRect;
    // Out of sight it has no size, and stays as it is.
    const shape = height ? this.lineIn?.(width, height) : this.shape;
    if (shape === this.shape) return;
    this.shape = shape;
    this.zone.run(() => this.updateLine());
  });

  /** The only line in which both can be used, if so many pixels leave no choice. */
  protected lineIn?(width: number, height: number): PanelLine | undefined;

  override ngOnInit(): void {
    super.ngOnInit();
    this.updateLine();
    this.follow(fromEvent(breakpointQuery('sm', 'down'), 'change'), () => this.updateLine());
  }

  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    this.size.observe(this.elementRef.nativeElement);
  }

  override ngOnDestroy(): void {
    this.size.disconnect();
    super.ngOnDestroy();
  }

  private updateLine(): void {
    this.line = this.shape ?? (breakpointQuery('sm', 'down').matches ? 'column' : undefined);
  }

  /** Takes what the record has; with `reset` all shares are equal again. */
  setLayout(record: Partial<Layout> | undefined, reset: boolean, report: boolean): void {
    this.layout = mergeLayout(this.layout, record, { reset });
    if (report) this.emitLayoutChange();
  }

  onMenuPanelsLayoutChange(choice: PanelsChoice): void {
    this.setLayout(choice as Partial<Layout>, true, true);
  }

  /** One of the layout's switches. */
  turn(name: keyof Layout, isOn: boolean): void {
    if (this.layout[name] === isOn) return;
    this.layout = { ...this.layout, [name]: isOn };
    this.emitLayoutChange();
  }

  /** Tells the console what to keep. */
  abstract emitLayoutChange(): void;
}
