/*
 * Lists the account's companies by name and leads to a company's own page. The template takes its
 * rows from companyLinks and lets canOpen decide, link by link, which of them can be opened;
 * opening one calls navigateEmpresaCliente.
 */
import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { RecordRow, RecordRows } from '@core/pages/detail/record-rows.component';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { clienteIcon, type Usuario, type UsuarioCliente } from '../usuario.model';
import { companyLinks } from './usuario-rules';

/** The companies for which an account books. */
@Component({
  selector: 'usuario-empresas',
  imports: [IonIcon, RecordRow, RecordRows, TranslatePipe],
  template: `
    @let links = companyLinks(row);
    <record-rows
      folds
      [canEdit]="canOpen"
      [title]="links.length > 1 ? 'generic.clientes' : undefined"
      (edit)="navigateEmpresaCliente($event)"
    >
      <ng-template let-link [recordRow]="links">
        <ion-icon aria-hidden="true" [src]="icon(link)" />
        <span>
          {{ link.empresa!.razonSocial }}
          @if (link.empresa!.atributosCliente?.usaTarifas) {
            <ion-icon src="assets/icon/abonado.svg" [attr.aria-label]="'generic.abonado' | translate" />
          }
          @if (link.empresa!.email; as email) {
            <br /><small>{{ email }}</small>
          }
        </span>
        <small>{{ link.empresa!.codigo }}</small>
      </ng-template>
    </record-rows>
  `,
})
export class UsuarioEmpresasComponent extends AbstractBaseClass {
  @Input({ required: true }) row!: Pick<Usuario, 'clientes'>;
  /**
   * Turned off, it closes every row whoever is looking, as canOpen asks for it first.
   */
  @Input({ transform: booleanAttribute }) enabled = true;
  /**
   * Held as a field so that the template can call it. It filters into a new array before sorting,
   * so the order of row.clientes stays as it was.
   */
  readonly companyLinks = companyLinks;
  readonly icon = clienteIcon;
  private readonly user = inject(UserService);

  /** Fleets look into the companies that one of their codes brought. */
  readonly canOpen = ({ idReferido }: UsuarioCliente): boolean =>
    this.enabled && (!this.user.isAdmin || this.user.isReferido(idReferido));

  navigateEmpresaCliente({ idEmpresa }: UsuarioCliente): void {
    // The page is found by the company's key, not by the idreg of the link, which names only the
    // tie between account and company.
    void this.navigate(['/cliente', idEmpresa]);
  }
}
