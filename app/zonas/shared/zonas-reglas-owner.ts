import { Directive, inject } from '@angular/core';
import { REGLA_ZONA_ALLOW, REGLA_ZONA_DENY } from '@core/constants/places';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { shownRows, withoutRow } from '@core/pages/detail/own-rows';
import { deepClone } from '@core/util/deep';
import { findRowIndex } from '@core/util/rows';
import { merge } from 'rxjs';
import type { ZonaReglaSummaryToken } from '../regla-resumen';
import { type ReglaReport, type ReglasOwner, type ZonaRegla, ZONAS_REGLAS } from '../zona-regla.model';
import { ZonasService } from '../zonas.service';
import { lastNew, reglasOf, reglasToSave, reorderReglas, withRegla } from './reglas';

/**
 * A record page that owns zone rules. They are shown by `<zonas-reglas [record]="this" />`, edited on a page of their
 * own, and saved inside the record: whoever overrides `saving` adds `zonasReglas: this.zonasReglasToSave()`.
 */
@Directive()
export abstract class ZonasReglasOwner<Row extends ReglasOwner> extends AbstractDetailComponent<Row> {
  /** How a rule names this record. */
  abstract readonly reglaOwner: 'idFlota' | 'idProveedor';
  private readonly zonas = inject(ZonasService);
  /** The page of a rule is opening: nothing is lost by it. */
  navigatingZonaRegla = false;

  get zonasReglas(): ZonaRegla[] {
    return shownRows(this.row.zonasReglas);
  }
  get zonasReglasPermisos(): ZonaRegla[] {
    return reglasOf(this.zonasReglas, REGLA_ZONA_ALLOW);
  }
  get zonasReglasRestricciones(): ZonaRegla[] {
    return reglasOf(this.zonasReglas, REGLA_ZONA_DENY);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { created, modified, deleted } = this.zonas;
    this.follow(merge(created, modified), (report) => this.take(report as ReglaReport, withRegla));
    this.follow(deleted, (report) => this.take(report as ReglaReport, withoutRow));
  }

  /** Several records may be open at once: each takes its own rules. */
  private take(report: ReglaReport, change: typeof withRegla) {
    const { before, entity, row } = report;
    if (entity !== ZONAS_REGLAS || row[this.reglaOwner] !== this.row.idreg) return;
    report.taken = true;
    const reglas = this.row.zonasReglas ?? [];
    const current = reglas.find(findRowIndex(row));
    const regla = before && current ? this.rewritten('zonasReglas', row, before, current) : row;
    this.setReglas(change(reglas, regla));
  }

  private setReglas(reglas: ZonaRegla[]) {
    this.row.zonasReglas = reglas;
    this.markAsDirty();
  }

  override hasUnsavedChanges(): boolean {
    return !this.navigatingZonaRegla && super.hasUnsavedChanges();
  }

  async editZonaRegla(efecto: number, regla = this.newRegla(efecto)): Promise<void> {
    this.navigatingZonaRegla = true;
    const preloadedRow = deepClone({ ...regla, proveedor: this.reglaProveedor });
    const queryParams = { [this.reglaOwner]: this.row.idreg, efecto: regla.efecto };
    try {
      await this.openWith(this.zonas, { preloadedRow }, () =>
        this.navigate(['/zona-regla', regla.idreg], { queryParams }),
      );
    } finally {
      this.navigatingZonaRegla = false;
    }
  }

  /** A driver's page says here of which fleet the driver is: the rules are about its zones. */
  protected get reglaProveedor(): ZonaRegla['proveedor'] {
    return undefined;
  }

  private newRegla(efecto: number): ZonaRegla {
    return {
      idreg: NEW,
      idregNew: lastNew(this.zonasReglas) + 1,
      idFlota: null,
      idProveedor: null,
      [this.reglaOwner]: this.row.idreg,
      activa: true,
      tipoServicio: null,
      efecto,
      prioridad: 1,
    };
  }

  /** A rule has been put to another place among those of its effect. */
  reorderZonasReglas(efecto: number, from: number, to: number): void {
    if (from !== to) this.setReglas(reorderReglas(this.row.zonasReglas ?? [], efecto, from, to));
  }

  zonaReglaResumenTokens(regla: ZonaRegla): ZonaReglaSummaryToken[] {
    return this.zonas.getZonaReglaSummaryTokens(regla, { includeEffect: false });
  }

  protected zonasReglasToSave(): ZonaRegla[] {
    return reglasToSave(this.row.zonasReglas);
  }
}
