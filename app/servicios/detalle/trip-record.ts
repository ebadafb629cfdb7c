import { computed, Directive, inject, signal } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { AtributosService } from '@app/atributos/atributos.service';
import type { UserService } from '@core/auth/user.service';
import { ATTR_ENTIDAD, REQUIRED_OF } from '@core/constants/attributes';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import type { EntitySchema } from '@core/entity/entity-schema';
import { AppDetailComponent } from '@core/pages/detail/app-detail.component';
import { isStaff } from '../reglas/context';
import { arrivalAfter } from '../reglas/times';
import type { TripView } from '../reglas/view';
import type { Servicio } from '../servicio.model';
import { serviciosSchema } from '../servicios.schema';
import { ServiciosService } from '../servicios.service';
import { DriverRemarks } from './driver-remarks';

/** Of a trip only its times are written in place: everything else changes by actions. */
const schema: EntitySchema<Servicio> = {
  ...serviciosSchema,
  detail: {
    ...serviciosSchema.detail,
    frm: new FormGroup({
      recogida: new FormControl<string | null>(null, Validators.required),
      llegada: new FormControl<string | null>(null),
    }),
  },
};

const readOnly = (view: TripView): TripView => ({
  ...view,
  ...{ actions: [], canEditRecogida: false, canEditLlegada: false },
  ...{ canFacturar: false, canProgramarVuelta: false, canChangeCliente: false },
  vehicles: view.vehicles.map((vehicle) => ({
    ...vehicle,
    ...{ actions: [], canEditImporte: false, canEditFormaPago: false },
    ...{ canEditEstadoConductor: false, canEditObservacionesConductor: false },
  })),
});

/** Without a known way a trip is taken to last this long, in seconds. */
const USUAL_RIDE = 3600;

const NONE: readonly JsonFieldDefinition[] = [];

/** First layer of a trip's screen: the trip, and what may be seen and done of it. */
@Directive()
export abstract class TripRecord extends AppDetailComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  override readonly schema = schema;
  readonly atributos = inject(AtributosService);
  /** What is being written for the drivers. */
  readonly remarks = new DriverRemarks();

  /** The row changes in place: this counts its changes. */
  private readonly version = signal(0);
  readonly view = computed(() => {
    this.version();
    const view = this.service.view(this.row);
    // What is gone can still be read.
    return this.isGone ? readOnly(view) : view;
  });

  get user(): UserService {
    return this.service.user;
  }
  /** Looks after other people's trips. */
  get userAdministrador(): boolean {
    return isStaff(this.user);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.atributos.cacheCleared, () => this.resolveAtributosDefinitions());
    this.resolveAtributosDefinitions();
  }

  /** The trip can be worked with before the words for its requirements are there. */
  resolveAtributosDefinitions(): void {
    this.atributos
      .requestAtributosJsonFields(REQUIRED_OF, undefined, 'union')
      .catch((error: unknown) => console.warn(`${this.selector}: no attributes =>`, error));
  }
  /** Of every fleet: who drives has to see the child's seat that only some have. */
  definitions(entidad: ATTR_ENTIDAD): readonly JsonFieldDefinition[] {
    return this.atributos.atributosJsonFields.get(entidad) ?? NONE;
  }

  override opening(servicio: Servicio): Servicio {
    const { recogida, route } = servicio;
    servicio.llegada ||= arrivalAfter(recogida, route?.duration ?? USUAL_RIDE);
    return servicio;
  }

  /** The side menu may have come while the form was settling. */
  override setPristineRow(row?: Servicio | null): void {
    super.setPristineRow(row);
    if (row) this.announceRow();
  }

  /** Whatever has changed the row takes the form up again afterwards. */
  override subscribeFormValueChanges(): void {
    super.subscribeFormValueChanges();
    this.rowChanged();
  }
  protected override async readAgain(): Promise<void> {
    await super.readAgain();
    if (!this.destroyed) this.rowChanged();
  }
  protected rowChanged(): void {
    this.version.update((count) => count + 1);
  }

  /** Times are sent as they are chosen: only remarks that didn't get through can be lost. */
  override hasUnsavedChanges(): boolean {
    return this.remarks.areOpen;
  }
}
