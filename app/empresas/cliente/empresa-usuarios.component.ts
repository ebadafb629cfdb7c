/*
 * Lists the live people of a client company and lets the viewer link, unlink, promote or open
 * them. The rows come from the company held by the parent page, through `usersOf`, and nothing
 * here edits them. Each change first asks in an alert, then goes to the service and ends in
 * `letRun`, which on success sends the company's id on `refreshDetail` so that the fresh links
 * arrive with the company. While the company has unsaved changes, is being saved or a person is
 * being opened, `waits` holds the rows back.
 */
import { Component, Input } from '@angular/core';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { RecordRow, RecordRows } from '@core/pages/detail/record-rows.component';
import { patterns } from '@core/util/patterns';
import { goOnWith } from '@core/util/told';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type EmpresaCliente, usersOf } from '../empresa.model';
import type { EmpresaClienteDetailPage } from './empresa-cliente-detail.page';

/** The people who travel for a company: linked and unlinked by its administrators, made such by the staff. */
@Component({
  selector: 'empresa-usuarios',
  imports: [IonIcon, RecordRow, RecordRows, TranslatePipe],
  template: `
    @let links = users;
    <record-rows
      addText="empresas.vincularUsuario.header"
      removeText="empresas.vincularUsuario.desvincularHeader"
      title="common.usuarios"
      [canEdit]="canOpen"
      [canRemove]="canUnlink"
      [countFrom]="2"
      [folds]="!!links.length"
      [opening]="opening"
      [waits]="waits"
      (add)="vincularUsuario()"
      (edit)="navigateUser($event)"
      (remove)="desvincularUsuario($event)"
    >
      <ng-template let-link [recordRow]="links">
        <ion-icon
          [icon]="link.esAdminEmpresa ? 'assets/icon/administracion.svg' : 'person'"
          [attr.aria-hidden]="!link.esAdminEmpresa"
          [attr.aria-label]="link.esAdminEmpresa ? ('conductor.administrador' | translate) : null"
        />
        <span>
          {{ link.user.nombre }} {{ link.user.apellidos }}
          @if (link.user.email; as email) {
            <br /><small>{{ email }}</small>
          }
        </span>
      </ng-template>
      <ng-template let-link [recordRow]="links">
        @if (record.isStaff) {
          <button
            type="button"
            class="tool quiet"
            [attr.aria-label]="'conductor.administrador' | translate"
            [attr.aria-pressed]="!!link.esAdminEmpresa"
            [class.remove]="link.esAdminEmpresa"
            [disabled]="waits"
            (click)="toggleAdminEmpresa(link)"
          >
            <ion-icon aria-hidden="true" src="assets/icon/administracion.svg" />
          </button>
        }
      </ng-template>
    </record-rows>
  `,
})
export class EmpresaUsuariosComponent extends AbstractBaseClass {
  @Input({ required: true }) record!: EmpresaClienteDetailPage;
  opening?: unknown;

  get users() {
    return usersOf(this.record.row.clientes);
  }
  /** These changes are done at once: not in the middle of others that aren't saved. */
  get waits(): boolean {
    return this.record.hasChanges || this.record.isSaving || !!this.opening;
  }
  readonly canOpen = (): boolean => this.record.isStaff;
  /**
   * Staff may unlink anybody, others anybody but themselves: for a signed-in user 12 who isn't
   * staff, the link with `idUser` 12 gives false and the one with 15 gives true.
   */
  readonly canUnlink = ({ idUser }: EmpresaCliente): boolean =>
    this.record.isStaff || idUser !== this.record.user.idreg;
  /**
   * The form's `idreg` is typed to hold `NEW` as well as a number, while the service methods take
   * a number.
   */
  private get idEmpresa(): number {
    return Number(this.record.row.idreg);
  }

  async vincularUsuario(): Promise<void> {
    const email = await this.askEmail();
    if (!email) return;
    if (!patterns.email.test(email)) {
      await this.showAlert({ header: 'common.error', message: 'generic.email_invalid' });
      // Starts over with an empty question, until the address fits the pattern or the person gives
      // up.
      return this.vincularUsuario();
    }
    await this.letRun(this.record.service.vincularUsuario(email, this.idEmpresa));
  }

  /**
   * Cancelling, confirming an empty field and typing only spaces all give an empty string, which
   * the caller takes as giving up.
   */
  private async askEmail(): Promise<string> {
    let email = '';
    await this.showAlert({
      header: 'empresas.vincularUsuario.header',
      message: 'empresas.vincularUsuario.question',
      inputs: [
        {
          name: 'email',
          type: 'text',
          placeholder: this.translate.instant('common.email') as string,
          cssClass: 'ion-text-center',
          attributes: { maxlength: 100, pattern: patterns.email.source, inputmode: 'email' },
        },
      ],
      buttons: [
        { text: 'buttons.cancel', role: 'cancel' },
        {
          text: 'empresas.vincularUsuario.textButton',
          handler: (values: { email?: string }) => {
            // The handler returns nothing, so Ionic closes the alert; returning false would keep
            // it open.
            email = values.email?.trim() ?? '';
          },
        },
      ],
    });
    return email;
  }

  async desvincularUsuario({ idUser }: EmpresaCliente): Promise<void> {
    const question = {
      header: 'empresas.vincularUsuario.desvincularHeader',
      message: 'empresas.vincularUsuario.desvincularQuestion',
    };
    if (!(await this.showAlert({ ...question, YesNo: true }))) return;
    await this.letRun(this.record.service.desvincularUsuario(Number(idUser), this.idEmpresa));
  }

  async toggleAdminEmpresa(link: EmpresaCliente): Promise<void> {
    // The text follows the present role, and the service sends its opposite: 1 asks
    // `revertirAdmin` and sends false, null asks `convertirEnAdmin` and sends true.
    const message = `empresas.toggleAdminEmpresa.${link.esAdminEmpresa ? 'revertirAdmin' : 'convertirEnAdmin'}`;
    if (!(await this.showAlert({ message, YesNo: true }))) return;
    await this.letRun(this.record.service.toggleAdminEmpresa(link));
  }

  /** What was refused has been told; what was done is read with the company. */
  private async letRun(action: Promise<unknown>): Promise<void> {
    // The refresh sits in the success handler, so a refused change doesn't cause the company to be
    // read again.
    await action.then(() => this.record.service.refreshDetail.next(this.idEmpresa), goOnWith());
  }

  async navigateUser({ idreg, idUser }: EmpresaCliente): Promise<void> {
    this.opening = idreg;
    try {
      await this.navigate(['/usuario', idUser]);
    } finally {
      // Cleared after a failed navigation too; otherwise `waits` would stay true and the rows
      // locked.
      this.opening = undefined;
    }
  }
}
