/*
 * Fetches the help of a topic and shows it in a modal or a popover. The two steps are separate:
 * the caller asks with one method, then hands the body to the other and waits there until the
 * reader closes it.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '@core/api/api.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { showOverlay } from '@core/base/show-overlay';
import type { Observable } from 'rxjs';
import { HelpViewComponent, type HelpPresentation } from './help-view.component';

interface HelpAnswer {
  /** HTML. */
  body?: string;
}

/** Help texts of the back-end, one for each topic. */
@Injectable({ providedIn: 'root' })
export class HelpService extends AbstractBaseClass {
  private readonly api = inject(ApiService);

  help(idx: string, sep = ''): Observable<HelpAnswer | null> {
    return this.api.post('help', { idx, sep });
  }

  /** Settles when the help has been closed. */
  async show(record: HelpPresentation, event?: Event): Promise<void> {
    const view = {
      component: HelpViewComponent,
      componentProps: { initialize: record },
      htmlAttributes: { role: 'dialog', 'aria-label': this.translate.instant(record.title || 'common.help') },
    };
    const present = record.present ?? 'modal';
    // Any other value, which only untyped code can pass, settles at once and shows nothing.
    if (present !== 'modal' && present !== 'popover') return;
    // Only the popover takes the event, which tells it where to open.
    await showOverlay(this, 'help', () =>
      present === 'modal'
        ? this.modalCtrl.create(view)
        : this.popoverCtrl.create({ ...view, event, translucent: false, cssClass: 'popover-help' }),
    );
  }
}
