/*
 * Follows the query parameters and shows the picture that belongs to the code found there. Each
 * change goes through show(), which empties the page's state, asks the service for the picture's
 * source and takes the answer only if the code is still the same. The code itself stays readable
 * below, whether the picture comes or not.
 */
import { Component, inject } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { Latest } from '@core/util/latest';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ReferidosService } from '../referidos.service';

/** A referral code, to be held up to a client's telephone. */
@Component({
  selector: 'app-referido-qr',
  imports: [IonContent, PageHeader, TranslatePipe],
  template: `
    <page-header [loading]="loading" [page]="this" [title]="'referidos.listTitle' | translate" />
    <ion-content class="page-content">
      <div class="code">
        @if (qr) {
          <img [alt]="codigoReferido" [src]="qr" />
        } @else if (failed) {
          <p role="status">{{ 'referido.sinQr' | translate }}</p>
        }
        <strong [style.--letters]="codigoReferido.length">{{ codigoReferido }}</strong>
      </div>
    </ion-content>
  `,
  styles: `
    .code {
      align-content: center;
      container-type: inline-size;
      display: grid;
      gap: var(--space-4);
      justify-items: center;
      min-height: 100%;
      padding: var(--space-4);
    }
    /* White around it, whatever the theme: telephones read dark on light. */
    img {
      background: var(--on-solid);
      border-radius: var(--radius);
      image-rendering: pixelated;
      max-width: 100%;
      width: min(60vh, 26rem);
    }
    /* One line, however long it is: somebody types it as it is read. */
    strong {
      font-size: min(var(--text-display), 130cqw / var(--letters));
      overflow-wrap: anywhere;
    }
  `,
})
export class ReferidoQrPage extends AbstractComponent {
  private readonly service = inject(ReferidosService);
  private readonly latest = new Latest(this);
  loading = false;
  codigoReferido = '';
  qr = '';
  failed = false;

  override ngOnInit(): void {
    super.ngOnInit();
    // Without a code in the address the parameter is undefined, and show() falls back on the
    // present code, at first an empty one.
    this.follow(this.route.queryParams, ({ codigoReferido }) => void this.show(codigoReferido));
  }

  /** No picture stands over a code that isn't its own, however slow the answers are. */
  private async show(codigoReferido = this.codigoReferido): Promise<void> {
    // Has to be set before the wait, as the comparison after it tells by this field which code was
    // asked for last.
    this.codigoReferido = codigoReferido;
    this.qr = '';
    this.failed = false;
    const qr = await this.latest.ask(this.service.getQrReferido(codigoReferido));
    // If B is opened while A is still being asked for, A's answer finds B here and leaves picture
    // and failure alone.
    if (this.codigoReferido !== codigoReferido) return;
    this.qr = qr ?? '';
    // While something is still loading, a missing picture isn't yet told as a failure.
    this.failed = !qr && !this.loading;
  }
}
