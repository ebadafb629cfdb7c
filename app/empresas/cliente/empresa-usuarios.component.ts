import { Component, Input } from '@angular/core';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { RecordSection } from '@core/pages/detail/record-section.component';
import { patterns } from '@core/util/patterns';
import { IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type EmpresaCliente, usersOf } from '../empresa.model';
import type { EmpresaClienteDetailPage } from './empresa-cliente-detail.page';

/** The people who travel for a company: linked and unlinked by its administrators, made such by the staff. */
@Component({
  selector: 'empresa-usuarios',
  imports: [IonIcon, IonSpinner, RecordSection, TranslatePipe],
  template: `
    @let links = users;
    <record-section
      [folds]="!!links.length"
      title="common.usuarios"
      [count]="links.length > 1 ? links.length : undefined"
    >
      <button
        sectionEnd
        type="button"
        id="vincularUsuarioButton"
        class="tool"
        [attr.aria-label]="'empresas.vincularUsuario.header' | translate"
        [disabled]="waits"
        (click)="vincular()"
      >
        <ion-icon aria-hidden="true" name="add-circle" />
      </button>
      @for (link of links; track link.idreg) {
        <div class="linked-row">
          <ion-icon
            [icon]="link.esAdminEmpresa ? 'assets/icon/administracion.svg' : 'person'"
            [attr.aria-hidden]="!link.esAdminEmpresa"
            [attr.aria-label]="link.esAdminEmpresa ? ('conductor.administrador' | translate) : null"
          />
          <button
            type="button"
            class="linked-text"
            [disabled]="!record.isStaff || waits"
            (click)="open(link)"
          >
            <span>
              {{ link.user.nombre }} {{ link.user.apellidos }}
              @if (link.user.email; as email) {
                <br /><small>{{ email }}</small>
              }
            </span>
          </button>
          @if (opening === link.idreg) {
            <ion-spinner name="lines-small" />
          }
          @if (record.isStaff) {
            <button
              type="button"
              class="tool quiet"
              [attr.aria-label]="'conductor.administrador' | translate"
              [attr.aria-pressed]="!!link.esAdminEmpresa"
              [class.remove]="link.esAdminEmpresa"
              [disabled]="waits"
              (click)="toggleAdmin(link)"
            >
              <ion-icon aria-hidden="true" src="assets/icon/administracion.svg" />
            </button>
          }
          @if (record.isStaff || link.idUser !== record.user.idreg) {
            <button
              type="button"
              class="tool remove"
              [attr.aria-label]="'empresas.vincularUsuario.desvincularHeader' | translate"
              [disabled]="waits"
              (click)="desvincular(link)"
            >
              <ion-icon aria-hidden="true" name="remove-circle-outline" />
            </button>
          }
        </div>
      }
    </record-section>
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
  private get idEmpresa(): number {
    return Number(this.record.row.idreg);
  }

  async vincular(): Promise<void> {
    const email = await this.askEmail();
    if (!email) return;
    if (!patterns.email.test(email)) {
      await this.showAlert({ header: 'common.error', message: 'generic.email_invalid' });
      return this.vincular();
    }
    await this.letRun(this.record.service.vincularUsuario(email, this.idEmpresa));
  }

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
            email = values.email?.trim() ?? '';
          },
        },
      ],
    });
    return email;
  }

  async desvincular({ idUser }: EmpresaCliente): Promise<void> {
    const question = {
      header: 'empresas.vincularUsuario.desvincularHeader',
      message: 'empresas.vincularUsuario.desvincularQuestion',
    };
    if (!(await this.showAlert({ ...question, YesNo: true }))) return;
    await this.letRun(this.record.service.desvincularUsuario(Number(idUser), this.idEmpresa));
  }

  async toggleAdmin(link: EmpresaCliente): Promise<void> {
    const message = `empresas.toggleAdminEmpresa.${link.esAdminEmpresa ? 'revertirAdmin' : 'convertirEnAdmin'}`;
    if (!(await this.showAlert({ message, YesNo: true }))) return;
    await this.letRun(this.record.service.toggleAdminEmpresa(link));
  }

  /** What was refused has been told; what was done is read with the company. */
  private async letRun(action: Promise<unknown>): Promise<void> {
    await action.then(
      () => this.record.service.refreshDetail.next(this.idEmpresa),
      () => undefined,
    );
  }

  async open({ idreg, idUser }: EmpresaCliente): Promise<void> {
    this.opening = idreg;
    try {
      await this.navigate(['/usuario', idUser]);
    } finally {
      this.opening = undefined;
    }
  }
}
