import { Component, inject } from '@angular/core';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { AtributosService } from '@app/atributos/atributos.service';
import { AtributosChipsComponent } from '@app/atributos/shared/atributos-chips.component';
import { ENTIDAD_FISICA, ENTIDAD_JURIDICA } from '@core/constants/companies';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListParts } from '@core/pages/list/list-parts';
import { fullName } from '@core/util/text';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { type ClienteLink, clientesSelectorSchema } from '../clientes-selector.schema';
import { ClientesService } from '../clientes.service';
import { CLIENTE_NEEDS, clienteNeeds, meetsNeeds } from '../shared/cliente-needs';

/** For whom? A person, a company, or a person who acts for one. */
@Component({
  selector: 'app-clientes-selector',
  imports: [...ListParts, AtributosChipsComponent, IonButton, TranslatePipe],
  templateUrl: './clientes-selector.page.html',
  styles: `
    p {
      margin: 0;
    }

    .reason {
      color: var(--muted);
      font-size: var(--text-small);
    }
  `,
})
export class ClientesSelectorPage extends AbstractListComponent<ClienteLink> {
  override readonly service = inject(ClientesService);
  override readonly schema = clientesSelectorSchema;
  private readonly atributos = inject(AtributosService);
  /** Set by the caller: only clients who have all of it are offered. */
  requisitos?: RequisitosAtributos;
  idUser?: number;
  readonly bloques = CLIENTE_NEEDS;
  readonly needs = clienteNeeds;

  get helpEntity(): string {
    return String(this.pickRowParams?.['origin'] ?? 'clientes-selector');
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.atributos.keepChips(this, () => this.resolveAtributosDefinitions());
  }

  override async request(options?: ListRequest): Promise<ClienteLink[]> {
    const [rows] = await Promise.all([super.request(options), this.resolveAtributosDefinitions()]);
    return rows;
  }

  /** The icons of what clients need; without them their names are still there. */
  resolveAtributosDefinitions(): Promise<void> {
    return this.atributos.requestForChips(this.bloques);
  }

  matchingAtributos(row: ClienteLink): boolean {
    return meetsNeeds(row, this.requisitos);
  }

  clienteAnonimo(): void {
    void this.dismissPickRow({ idreg: null } as unknown as ClienteLink);
  }

  name({ user, empresa }: ClienteLink): string {
    return user ? fullName(user) : (empresa?.razonSocial ?? '');
  }

  /** The company that a person acts for, unless it is called like the person. */
  company(row: ClienteLink): string | null {
    const name = row.user && row.empresa?.razonSocial;
    if (!name) return null;
    if (name !== this.name(row)) return name;
    // Nothing else tells the clients of one person apart.
    const own = () => (row.empresa?.['nif'] as string) || this.translate.instant('empresa.Datos_facturacion');
    return this.idUser ? own() : null;
  }

  entidadIcon({ empresa }: ClienteLink): string {
    return `assets/icon/entidad-${empresa?.entidad === ENTIDAD_FISICA ? 'fisica' : 'juridica'}.svg`;
  }

  protected override readsAs(row: ClienteLink): string {
    return `${this.name(row)}\n${this.company(row) ?? ''}`;
  }

  /** What says why a row was found, or which of several namesakes it is, each thing once. */
  reasons(row: ClienteLink): unknown[] {
    const { user, empresa, flotas } = row;
    const isPerson = !empresa || empresa.entidad === ENTIDAD_FISICA;
    const isCompany = empresa?.entidad === ENTIDAD_JURIDICA;
    const { nif, email, telefono } = (empresa ?? {}) as Record<string, unknown>;
    const isFound = (value: unknown) => !!value && this.filterProperty(String(value));
    const isShared = this.hasNamesake(row);
    const own = [
      nif,
      isPerson && user?.email,
      (isCompany || email !== user?.email) && email,
      telefono,
      user?.telefono !== telefono && user?.telefono,
    ];
    return [
      ...(isFound(flotas) ? [flotas] : []),
      ...own.filter((value) => value && (isShared || isFound(value))),
    ];
  }
}
