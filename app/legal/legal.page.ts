import { Component, inject } from '@angular/core';
import type { SafeHtml } from '@angular/platform-browser';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { sanitizeHtml } from '@core/util/sanitize-html';
import { IonButton, IonContent, IonFooter, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { LegalService } from './legal.service';

/** The legal conditions, to read or, after signing in, to accept. */
@Component({
  selector: 'app-legal',
  imports: [IonButton, IonContent, IonFooter, IonToolbar, PageHeader, TranslatePipe],
  templateUrl: './legal.page.html',
  styleUrl: './legal.page.css',
})
export class LegalPage extends AbstractComponent {
  private readonly service = inject(LegalService);

  readonly acceptPolicyEnabled = this.route.snapshot.queryParamMap.has('acceptPolicy');
  /** Who must answer has no way round it. */
  override readonly fillsWindow = this.acceptPolicyEnabled;
  acceptPolicySubmitted = false;
  loading = true;
  contentHTml?: SafeHtml;

  override get allowScrollToBottom(): boolean {
    return true;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    void this.load();
  }

  async load(): Promise<void> {
    this.loading = true;
    try {
      const idLang = this.localize.language.idreg ?? 1;
      const html = await firstValueFrom(this.service.getLegal(`legal?idLang=${idLang}`));
      this.contentHTml = this.sanitizer.bypassSecurityTrustHtml(sanitizeHtml(html));
      this.later(0, () => void this.scrolling());
    } catch (error) {
      console.warn('LegalPage.load() =>', error);
    } finally {
      this.loading = false;
    }
  }

  /** Whoever leaves without an answer has refused. */
  override ionViewDidLeave(): void {
    super.ionViewDidLeave();
    if (this.acceptPolicyEnabled && !this.acceptPolicySubmitted) this.service.policyAccepted.next(false);
  }

  acceptPolicy(answer: boolean): void {
    this.acceptPolicySubmitted = true;
    this.service.policyAccepted.next(answer);
  }
}
