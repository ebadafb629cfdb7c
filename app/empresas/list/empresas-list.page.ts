/*
 * Runs one list screen for several kinds of company. The route's use value picks an entry of USES,
 * and that entry fixes the schema, the help and the names shown. Rows are loaded through the base
 * class and then have their fleets' attribute definitions requested, so that chips can be drawn.
 * Opening or making a record passes through detailOptions unless the list serves as a picker, and
 * staff who work without a fleet choose one before a new record opens.
 */
import { Component, inject } from '@angular/core';
import type { RequisitosAtributos } from '@app/atributos/atributo.model';
import { AtributosService } from '@app/atributos/atributos.service';
import { matchAtributos } from '@app/atributos/reglas/atributos';
import { AtributosChipsComponent } from '@app/atributos/shared/atributos-chips.component';
import { FlotasService } from '@app/flotas/flotas.service';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import type { ListRequest } from '@core/pages/list/list-core';
import { ListParts } from '@core/pages/list/list-parts';
import { ATRIBUTOS_EMPRESA, type Empresa, entidadIcon } from '../empresa.model';
import {
  empresasClienteSchema,
  empresasProveedorSchema,
  empresasSchema,
  misDatosFacturacionSchema,
} from '../empresas.schema';
import { EmpresasService } from '../empresas.service';
import { entidadNueva } from '../reglas/cliente';

/** What the list is of; its route says so, and whoever opens it to choose from gets all companies. */
const USES = {
  clientes: {
    schema: empresasClienteSchema,
    help: 'clientes',
    noun: 'generic.clientes',
    one: 'empresas.cliente',
  },
  abonados: {
    schema: empresasClienteSchema,
    help: 'abonados',
    noun: 'generic.abonados',
    one: 'generic.abonado',
  },
  proveedores: {
    schema: empresasProveedorSchema,
    help: 'proveedores',
    noun: 'proveedores.proveedores',
    one: 'empresas.proveedor',
  },
  facturacion: {
    schema: misDatosFacturacionSchema,
    help: 'mis-datos-facturacion',
    noun: undefined,
    one: undefined,
  },
  selector: { schema: empresasSchema, help: undefined, noun: undefined, one: undefined },
};

/** Clients, subscribers, suppliers, and the companies of whoever is signed in. */
@Component({
  selector: 'app-empresas-list',
  imports: [...ListParts, AtributosChipsComponent],
  templateUrl: './empresas-list.page.html',
})
export class EmpresasListPage extends AbstractListComponent<Empresa> {
  override readonly service = inject(EmpresasService);
  private readonly atributos = inject(AtributosService);
  private readonly flotas = inject(FlotasService);
  /**
   * The fields below read this one while the object is being built, so it has to stay above schema
   * and madeOn. A route without a use gets the selector entry.
   */
  readonly use = USES[(this.route.snapshot.data['use'] as keyof typeof USES | undefined) ?? 'selector'];
  /**
   * The entries carry schemas of different types; the cast gives them the one type that the rest
   * of the class works with.
   */
  override readonly schema = this.use.schema as (typeof USES)['selector']['schema'];
  readonly bloques = ATRIBUTOS_EMPRESA;
  readonly entidadIcon = entidadIcon;
  /** Set by whoever opens the list to choose from: only companies that have all of it are offered. */
  requisitos?: RequisitosAtributos;

  /** The screen on which such companies are made. */
  madeOn = this.use.noun;

  /**
   * True for clients and subscribers alike, since both entries share one schema. Use the entry
   * itself, as isOwn does, to tell the two apart.
   */
  get isEmpresasCliente(): boolean {
    return this.use.schema === empresasClienteSchema;
  }
  get isOwn(): boolean {
    return this.use === USES.facturacion;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // The callback reads this.rows when it is called, so it works on the rows held at that moment
    // and not on those of the start.
    this.atributos.keepChips(this, () => this.resolveAtributosDefinitions(this.rows));
  }

  override async request(options?: ListRequest): Promise<Empresa[]> {
    const rows = await super.request(options);
    // Awaited before the rows are handed back, so the definitions have been requested by the time
    // the caller receives them.
    await this.resolveAtributosDefinitions(rows);
    return rows;
  }

  /** The icons of what companies have and need; without them their names are still there. */
  async resolveAtributosDefinitions(rows: readonly Empresa[]): Promise<void> {
    if (!this.isEmpresasCliente) return;
    const flotas = rows.map((row) => this.resolveIdFlota(row));
    await this.atributos.requestForChips(this.bloques, flotas);
  }

  /**
   * The loaded fleet comes first, then the row's own id, then the fleet of the list. With no flota
   * and idFlota "12" the result is 12. An idFlota of 0 ends as undefined and doesn't fall through
   * to the list's fleet, because ?? passes over null and undefined only.
   */
  resolveIdFlota({ flota, idFlota }: Empresa): number | undefined {
    return Number(flota?.idreg ?? idFlota ?? this.idFlota) || undefined;
  }

  /**
   * Outside pick mode each row matches. In pick mode a row has to satisfy every block of
   * attributes, each compared with the requirement of the same kind.
   */
  matchingAtributos(row: Empresa): boolean {
    if (!this.isPickRowMode) return true;
    return this.bloques.every(({ kind, name }) =>
      matchAtributos(this.requisitos?.[kind], row[name as keyof Empresa]),
    );
  }

  protected override readsAs({ razonSocial }: Empresa): string {
    return String(razonSocial);
  }

  /** What says why a row was found, or which of two companies of one name it is. */
  reasons(row: Empresa): unknown[] {
    const { nif, telefono, flota, flotas } = row;
    const isFound = (value: unknown) => !!value && this.filterProperty(String(value));
    const isShared = this.hasNamesake(row);
    // Two companies called Hotel both show tax number and phone, whatever was searched for; a
    // company with a name of its own shows just the one that matches the filter. Fleet names are
    // for super users, and a shared name alone doesn't bring them up.
    return [
      ...[nif, telefono].filter((value) => value && (isShared || isFound(value))),
      ...(this.service.user.isSuper ? [flota?.nombre, flotas].filter(isFound) : []),
    ];
  }

  // Opening and making one

  override selectRow(row?: Empresa | 'new' | null, options: SelectRowOptions = {}): void {
    super.selectRow(row, this.isPicker ? options : this.detailOptions(options));
  }

  private detailOptions(options: SelectRowOptions): SelectRowOptions {
    // The address parameters are rebuilt here and replace those in options.extras. For one's own
    // companies, entidad is proposed from those already held: a natural person's company that
    // isn't deleted leads to a legal one.
    const queryParams = this.isOwn
      ? { miPerfil: true, entidad: entidadNueva(this.service.user.empresas as { entidad?: unknown }[]) }
      : { ...(this.use === USES.abonados && { listadoAbonados: true }) };
    const query = this.isOwn ? this.service.registerQuery(empresasClienteSchema) : undefined;
    // A query in the given options wins over the one registered here, because options is spread
    // after it.
    return { query, ...options, extras: { ...options.extras, queryParams } };
  }

  override createNewRow(options?: SelectRowOptions): void {
    const { isSuper, isCallCenter } = this.service.user;
    const asksForFleet = !this.isPicker && !this.isOwn && !this.idFlota && (isSuper || isCallCenter);
    if (asksForFleet) void this.createInFleet(options);
    else super.createNewRow(options);
  }

  /** Every company belongs to a fleet; a supplier's record takes it from the default one. */
  private async createInFleet(options: SelectRowOptions = {}): Promise<void> {
    const flota = await this.flotas.selectFlota({ host: this });
    if (!flota) return;
    // Has to come before navigating: the supplier page looks at this fleet while it resolves its
    // new row.
    if (this.use === USES.proveedores) this.flotas.setFlotaPredeterminada(flota);
    // Keeps what the kind of list adds: from the subscribers' list with fleet 12, the address
    // carries listadoAbonados and idFlota 12.
    const queryParams = { ...this.detailOptions(options).extras?.queryParams, idFlota: flota.idreg };
    await this.navigateToDetail({ idreg: 'new' } as Empresa, undefined, { queryParams });
  }
}
