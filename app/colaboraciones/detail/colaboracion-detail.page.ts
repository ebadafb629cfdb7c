import { Component, ElementRef, inject, ViewChild } from '@angular/core';
import { AtributosService } from '@app/atributos/atributos.service';
import { creatorOf, vehiculoOtraEmpresa, estadoConductorIcon } from '@app/servicios/reglas/display';
import type { Prestacion } from '@app/servicios/servicio.model';
import { ServiciosService } from '@app/servicios/servicios.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { NO_PAGADA, PENDIENTE_PASARELA } from '@core/constants/payments';
import { IMPORTE_PRECIO_CERRADO, PRESTACION_REALIZADA } from '@core/constants/trips';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import { drawDiagrams } from '@core/help/diagrams';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { ThemeService } from '@core/themes/theme.service';
import { round } from '@core/util/number';
import { fullName } from '@core/util/text';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { debounceTime, fromEvent, skip } from 'rxjs';
import type { Colaboracion } from '../colaboracion.model';
import { ColaboracionesService } from '../colaboraciones.service';
import { buildChainFlowchart, type Share, shareOf, withProvider } from './chain';

const NEEDS = [
  ['requisitosConductor', ATTR_ENTIDAD.Conductor],
  ['requisitosPersona', ATTR_ENTIDAD.Persona],
  ['requisitosVehiculo', ATTR_ENTIDAD.Vehiculo],
] as const;
const KINDS = NEEDS.map(([, entidad]) => entidad);

/** Milliseconds until a window that is being resized has its size. */
const RESIZING_MS = 750;

/** A trip that several fleets had in hand: which one it was, who gave it to whom, and what each of them gets. */
@Component({
  selector: 'app-colaboracion-detail',
  imports: [...RecordParts, IonSpinner, JsonFieldsViewerComponent, LocalizePipe, RowIcon, TranslatePipe],
  templateUrl: './colaboracion-detail.page.html',
  styleUrl: './colaboracion-detail.page.css',
})
export class ColaboracionDetailPage extends AbstractDetailComponent<Colaboracion> {
  override readonly service = inject(ColaboracionesService);
  readonly servicios = inject(ServiciosService);
  private readonly atributos = inject(AtributosService);

  protected readonly PENDIENTE_PASARELA = PENDIENTE_PASARELA;
  protected readonly CERRADO = IMPORTE_PRECIO_CERRADO;
  protected readonly creatorOf = creatorOf;
  protected readonly fullName = fullName;
  protected readonly vehiculoOtraEmpresa = vehiculoOtraEmpresa;
  protected readonly estadoConductorIcon = estadoConductorIcon;

  /** What the viewing fleet gets. */
  share?: Share;
  /** What the shown hand comes to, or all that the driving fleet has. */
  amount = 0;
  graphLoaded = false;
  @ViewChild('graph') graph?: ElementRef<HTMLElement>;
  private drawing = 0;

  /** From whose side the chain is read: the fleet that was chosen, or one's own. */
  override get idFlota(): number | undefined {
    return super.idFlota ?? this.service.user.idFlota ?? undefined;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.atributos.cacheCleared, () => void this.resolveAtributosDefinitions());
    this.follow(this.injector.get(ThemeService).changed.pipe(skip(1)), () => void this.renderChart());
    this.follow(fromEvent(window, 'resize').pipe(debounceTime(RESIZING_MS)), () => void this.renderChart());
    void this.resolveAtributosDefinitions();
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    void this.renderChart();
  }

  /** The fleet that drove it is the last of the chain. */
  override opening(row: Colaboracion): Colaboracion {
    return { ...row, colaboraciones: withProvider(row.colaboraciones ?? []) };
  }

  override setRow(row?: Colaboracion | null): void {
    super.setRow(row);
    const { comision, prestacion } = this.row;
    const fare = prestacion?.importe ?? 0;
    const share = (this.share = shareOf(this.chain, this.idFlota, fare));
    const ofHand = this.idFlota ? round(fare * (comision ?? 0)) : 0;
    this.amount = share.isPrestadora ? share.amount : ofHand;
    void this.renderChart();
  }

  private get chain(): Colaboracion[] {
    return this.row.colaboraciones ?? [];
  }

  /** What the vehicle's passenger, its driver and the car had to bring, in words. */
  async resolveAtributosDefinitions(): Promise<void> {
    try {
      await this.atributos.requestAtributosJsonFields(KINDS, this.idFlota);
    } catch (error) {
      console.warn(`${this.selector}: no attributes =>`, error);
    }
  }
  needsOf(prestacion: Prestacion) {
    return NEEDS.flatMap(([name, entidad]) => {
      const definitions = this.atributos.atributosJsonFields.get(entidad, this.idFlota);
      return prestacion[name] && definitions ? [{ name, values: prestacion[name], definitions }] : [];
    });
  }

  protected roleOf({ idAbstractRole }: { idAbstractRole?: number }): string {
    return this.service.user.getAbstractRoleName(Number(idAbstractRole)).toLowerCase();
  }
  /** A text's own shade of a colour, where there is one. */
  protected colorOf = (name = 'dark') => `var(--${name}-text, var(--ion-color-${name}))`;

  importeOf(prestacion: Prestacion & { total?: number }): number {
    const { importe, descuento, estado, pagada, total } = prestacion;
    if ((pagada ?? NO_PAGADA) !== NO_PAGADA) return total ?? 0;
    return Number(importe ?? 0) - (estado === PRESTACION_REALIZADA ? Number(descuento ?? 0) : 0);
  }

  /** Draws the chain as it fits the window; of several drawings the last one counts. */
  async renderChart(): Promise<void> {
    const drawing = ++this.drawing;
    this.graphLoaded = false;
    const host: HTMLElement = this.elementRef.nativeElement;
    const { clientWidth, clientHeight } = host.querySelector('ion-content') ?? host;
    const text = buildChainFlowchart(this.chain, {
      idFlota: this.idFlota,
      direction: clientWidth > clientHeight ? 'LR' : 'TB',
      translate: (key) => this.translate.instant(key) as string,
    });
    const graph = this.graph?.nativeElement;
    if (!text || !graph) return;
    const chart = document.createElement('pre');
    chart.className = 'mermaid';
    // Never as markup: names come from outside.
    chart.textContent = text;
    graph.replaceChildren(chart);
    await drawDiagrams(graph);
    graph.querySelector('svg')?.setAttribute('aria-label', this.headerTitle);
    if (drawing === this.drawing) this.graphLoaded = true;
  }
}
