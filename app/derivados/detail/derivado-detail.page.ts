/*
 * Shows one agreement and lets the giving fleet set its commission and whether it is automatic. A
 * new one first needs a receiving fleet: until the row has one, a button asks for a code, the
 * service looks the fleet up, and the result goes to the row and the form. Opened with isLocked in
 * the address, the page disables its inputs. Notifications about the agreement are handled here
 * too.
 */
import { Component, inject } from '@angular/core';
import { askText } from '@core/base/ask-text';
import { focusOn } from '@core/base/page-focus';
import { AppDetailComponent } from '@core/pages/detail/app-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import type { CachedNotification } from '@core/realtime/notification-data';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { DerivadoRow } from '../derivado.model';
import { DerivadosService } from '../derivados.service';

/** An agreement between two fleets: the one that gives writes it, the other reads it. */
@Component({
  selector: 'app-derivado-detail',
  imports: [...RecordParts, IonButton, IonIcon, TranslatePipe],
  template: `
    <record-frame
      help="derivado"
      [locked]="isLocked"
      [missing]="!row.idFlotaReceptora && 'derivado.flotaReceptora'"
      [record]="this"
    >
      @if (row.idFlotaReceptora) {
        <h2 class="summary">{{ row.flotaEmisora?.nombre }} → {{ row.flotaReceptora?.nombre }}</h2>
      } @else if (loaded) {
        <ion-button id="selectFlotaReceptora" expand="block" fill="outline" (click)="selectFlotaReceptora()">
          <ion-icon slot="start" aria-hidden="true" icon="assets/icon/flota.svg" />
          {{ 'derivado.selectFlotaReceptora' | translate }}
        </ion-button>
      }
      <app-numeric-input
        format="percent"
        formControlName="comision"
        icon="commission.svg"
        label="empresa.comision"
        [enabled]="!isLocked"
      />
      <p class="about">{{ 'derivado.comisionInfo' | translate }}</p>
      <app-toggle
        formControlName="automatica"
        icon="cog-outline"
        label="derivado.automatica"
        [enabled]="!isLocked"
      />
    </record-frame>
  `,
  styles: `
    ion-button {
      margin: var(--space-2) var(--space-4);
    }
    .about {
      color: var(--muted);
      margin: 0;
      padding: 0 var(--space-4) var(--space-3);
    }
  `,
})
export class DerivadoDetailPage extends AppDetailComponent<DerivadoRow> {
  override readonly service = inject(DerivadosService);

  /**
   * Set by the list when one's fleet is the receiver, and by the service when it opens an
   * agreement from a notification. Any non-empty value in the address counts as locked.
   */
  get isLocked(): boolean {
    return !!this.route.snapshot.queryParams['isLocked'];
  }
  /** The fleet that gives. */
  override get idFlota(): number | undefined {
    // The signed-in user's own fleet comes first; the base page's answer serves users who belong
    // to none.
    return this.service.user.idFlota ?? super.idFlota;
  }

  /** The other fleet has changed or ended it: that is said above the newest state. */
  override async notificationReceived(notification: CachedNotification): Promise<void> {
    await super.notificationReceived(notification);
    // The base handling has to finish first, so that the message doesn't come before it. A page
    // that isn't in front shows nothing here.
    if (this.isInFront) await this.executeNotification(notification, false);
  }

  /** Without the other fleet there is nothing to agree on. */
  override focusToDo(): boolean {
    // The button exists only once the record has loaded, so before that there is nothing to focus.
    if (!this.loaded) return false;
    const host: HTMLElement = this.elementRef.nativeElement;
    return this.row.idFlotaReceptora
      ? super.focusToDo()
      : focusOn(host.querySelector<HTMLElement>('#selectFlotaReceptora'));
  }

  /** One finds another fleet by the code that it hands out. */
  async selectFlotaReceptora(): Promise<void> {
    const code = await askText(this, {
      header: 'derivado.selectFlotaReceptora',
      message: 'derivado.selectFlotaReceptoraQuestion',
      button: 'buttons.search',
      maxlength: 20,
      input: {
        placeholder: this.translate.instant('generic.codigoReferido') as string,
        cssClass: 'centered',
      },
    });
    // An empty or cancelled question skips the request. A refusal gives undefined as well, and the
    // service has already told the user why.
    const found = code && (await this.service.selectFlotaReceptora(this.idFlota, code));
    // The page may have been left while the question or the request was open.
    if (!found || this.destroyed) return;
    const { flotaEmisora, flotaReceptora } = found;
    // The heading reads the fleets' names from the row, and the form has no controls for them. The
    // ids do have controls, so they are handed over separately, after the names are in place.
    Object.assign(this.row, found);
    this.takeChoice({ idFlotaEmisora: flotaEmisora?.idreg, idFlotaReceptora: flotaReceptora?.idreg });
  }
}
