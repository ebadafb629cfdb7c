import { Directive, EventEmitter, HostListener, inject, Input, Output } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { HelpService } from './help.service';

/** Asks for the help of one topic and shows it, one request at a time. */
@Directive()
export abstract class AbstractHelpTrigger extends AbstractComponent {
  @Input() idx = '';
  @Input() icon = 'help-circle-outline';
  @Input() color?: string;
  @Input() sep = '';
  @Input() present: 'modal' | 'popover' = 'modal';

  /** "help-" and the topic while its text is on the way, else false. */
  @Output() readonly loadingChanged = new EventEmitter<string | false>();
  @Output() readonly helpOpened = new EventEmitter<void>();
  @Output() readonly helpClosed = new EventEmitter<void>();

  private readonly service = inject(HelpService);
  private pending: string | false = false;

  get loading(): string | false {
    return this.pending;
  }
  set loading(loading: string | false) {
    if (loading === this.pending) return;
    this.pending = loading;
    this.loadingChanged.emit(loading);
  }

  @HostListener('click', ['$event']) async onClick(event: Event): Promise<void> {
    if (this.loading) return;
    this.loading = `help-${this.idx}`;
    let answer;
    try {
      answer = await firstValue(this.service.help(this.idx, this.sep));
    } catch {
      // A help text that doesn't come is no reason to interrupt anyone.
      return;
    } finally {
      this.loading = false;
    }
    if (answer === NO_VALUE) return;
    const closed = this.service.show({ body: answer?.body ?? '', present: this.present }, event);
    this.helpOpened.emit();
    await closed;
    this.helpClosed.emit();
  }
}
