import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { IonIcon, IonItem, IonLabel, IonNote } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { hasPage } from '../../shell/entry.model';
import { clienteIcon, type Usuario, type UsuarioCliente } from '../usuario.model';
import { companyLinks } from './usuario-rules';

/** The companies for which an account books. */
@Component({
  selector: 'usuario-empresas',
  imports: [ChevronUpDownComponent, IonIcon, IonItem, IonLabel, IonNote, TranslatePipe],
  styles: `
    :host(:not(:empty)) {
      display: block;
      border-top: 1px solid var(--ion-border-color);
    }
  `,
  template: `
    @let links = companyLinks(row);
    @if (links.length > 1) {
      <ion-item lines="none" [button]="enabled" [detail]="false" (click)="expanded = !expanded || !enabled">
        <ion-label>{{ 'generic.clientes' | translate }} ( {{ links.length }} )</ion-label>
        <chevron-up-down slot="end" [expanded]="expanded" />
      </ion-item>
    }
    @if (expanded) {
      @for (link of links; track link.idreg) {
        @let opens = canOpen(link);
        <ion-item lines="none" [button]="opens" [detail]="opens" (click)="opens && open(link)">
          <ion-icon slot="start" aria-hidden="true" [src]="icon(link)" />
          <ion-label>
            {{ link.empresa!.razonSocial }}
            @if (link.empresa!.atributosCliente?.usaTarifas) {
              <ion-icon src="assets/icon/abonado.svg" [attr.aria-label]="'generic.abonado' | translate" />
            }
            @if (link.empresa!.email; as email) {
              <p>{{ email }}</p>
            }
          </ion-label>
          @if (link.empresa!.codigo; as codigo) {
            <ion-note slot="end">{{ codigo }}</ion-note>
          }
        </ion-item>
      }
    }
  `,
})
export class UsuarioEmpresasComponent extends AbstractBaseClass {
  @Input({ required: true }) row!: Pick<Usuario, 'clientes'>;
  @Input({ transform: booleanAttribute }) enabled = true;
  expanded = true;
  readonly companyLinks = companyLinks;
  readonly icon = clienteIcon;
  private readonly user = inject(UserService);
  private readonly hasPage = hasPage(this.router.config, 'cliente/1');

  /** Fleets look into the companies that one of their codes brought. */
  canOpen({ idReferido }: UsuarioCliente): boolean {
    return this.hasPage && this.enabled && (!this.user.isAdmin || this.user.isReferido(idReferido));
  }

  open({ idEmpresa }: UsuarioCliente): void {
    void this.navigate(['/cliente', idEmpresa]);
  }
}
