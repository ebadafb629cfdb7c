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
  /** On a telephone they stand above each other, whatever was chosen. */
  line?: PanelLine;

  override ngOnInit(): void {
    super.ngOnInit();
    this.updateLine();
    this.follow(fromEvent(breakpointQuery('sm', 'down'), 'change'), () => this.updateLine());
  }

  protected updateLine(): void {
    this.line = breakpointQuery('sm', 'down').matches ? 'column' : undefined;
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
