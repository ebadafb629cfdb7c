import { Directive, EventEmitter, inject, Input, Output } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import type { Observable } from 'rxjs';
import { SideMenu } from '../menu/side-menu.component';
import { type LayoutPanel, numbered, type PanelDistribution, type PanelsLayout } from './panels-layout';

export type PanelsChoice = Pick<PanelsLayout, 'panels' | 'distribution'>;

/** Arranges the panels of a screen. It has a copy, and the screen keeps what it is told. */
@Directive()
export abstract class PanelsMenu extends AbstractComponent {
  /** What the screen asks its rows of. */
  protected abstract readonly service: { readonly loadingChanged: Observable<unknown> };
  readonly place = inject(SideMenu, { optional: true });
  layout: PanelsChoice = { panels: [], distribution: { two: 'horizontal' } };
  /** The help text is on its way. */
  loading: unknown = false;

  @Input() set panelsLayout(layout: PanelsChoice) {
    this.layout = { panels: numbered(layout.panels), distribution: layout.distribution };
  }
  @Output() readonly panelsLayoutChange = new EventEmitter<PanelsChoice>();

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.service.loadingChanged, (loading) => this.setLoading(loading));
  }

  get visibleCount(): number {
    return this.layout.panels.filter(({ visible }) => visible).length;
  }

  /** One panel always stays. */
  isLast({ visible }: LayoutPanel): boolean {
    return visible && this.visibleCount === 1;
  }

  /** The keys that show the panel and put it away, such as "Ctrl+2". */
  keysOf(_panel: LayoutPanel): string | undefined {
    return undefined;
  }

  setPanelVisibility(panel: LayoutPanel, visible: boolean): void {
    if (visible === panel.visible || this.isLast(panel)) return;
    this.setPanels(this.layout.panels.map((one) => (one === panel ? { ...one, visible } : one)));
  }

  setPanelReorder(from: number, to: number): void {
    const { panels } = this.layout;
    if (from === to || !panels[from] || !panels[to]) return;
    const others = panels.toSpliced(from, 1);
    this.setPanels(others.toSpliced(to, 0, panels[from]));
  }

  setPanelsDistribution(part: Partial<PanelDistribution>): void {
    this.report({ ...this.layout, distribution: { ...this.layout.distribution, ...part } });
  }

  async closeMenu(): Promise<void> {
    await this.place?.close();
  }

  setLoading(loading: unknown): void {
    this.loading = loading;
  }

  private setPanels(panels: readonly LayoutPanel[]) {
    this.report({ ...this.layout, panels: numbered(panels) });
  }
  private report(layout: PanelsChoice) {
    this.layout = layout;
    this.panelsLayoutChange.emit(layout);
  }
}
