/*
 * Shows one trip: hands the template the constants and functions it reads, and derives a few texts
 * from the current row. The getters keep nothing, so they follow whatever row the record holds at
 * the moment; they run again with each check of the view and have to stay cheap and free of side
 * effects. The styles are not encapsulated, so a selector changed there also reaches elements
 * outside this page.
 */
import { Component, ViewEncapsulation } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TalkButtons } from '@app/voice-ip/shared/talk-buttons.component';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { PRESTACION_ANULADA, SERVICIO_CANCELADO_ADMIN, tiposServicio } from '@core/constants/trips';
import { DatetimeComponent } from '@core/controls/datetime/datetime.component';
import { JsonFieldsViewerComponent } from '@core/controls/json-fields/json-fields-viewer.component';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { ConnectionStrip } from '@core/pages/connection-strip.component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SideMenu } from '@core/pages/menu/side-menu.component';
import { fullName } from '@core/util/text';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonButton, IonContent, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { TRIP_BUTTONS } from '../acciones/buttons';
import { creatorOf, trazabilidadOf } from '../reglas/display';
import type { TripActionName } from '../reglas/trip-actions';
import { awaitsQuoteAnswer, couponsOf, creatorName, phonesOf, placeOf } from './presentacion';
import { TripAction } from './trip-action.component';
import { TripEdits } from './trip-edits';
import { TripInvoices } from './trip-invoices.component';
import { TripVehicle } from './trip-vehicle.component';

/**
 * One trip, with all that can happen to it, as staff, drivers and clients each see it. In layers, each on the one
 * before: the trip (`TripRecord`), what others do to it (`TripLive`), its actions (`TripActing`), its corrections
 * (`TripEdits`), and here how it looks.
 */
@Component({
  selector: 'app-servicio-detail',
  imports: [
    ConnectionStrip,
    DatetimeComponent,
    IonButton,
    IonContent,
    IonIcon,
    JsonFieldsViewerComponent,
    LocalizePipe,
    PageHeader,
    ReactiveFormsModule,
    RowIcon,
    SideMenu,
    TalkButtons,
    TranslatePipe,
    TripAction,
    TripInvoices,
    TripVehicle,
  ],
  templateUrl: './servicio-detail.page.html',
  styleUrl: './servicio-detail.page.css',
  // One look for the trip's card and those of its vehicles.
  encapsulation: ViewEncapsulation.None,
})
export class ServicioDetailPage extends TripEdits {
  override readonly menuBesideFrom = 1024;
  /**
   * A template reaches only members of its class, so imported constants and functions are repeated
   * as fields from here on.
   */
  protected readonly ANULADA = PRESTACION_ANULADA;
  protected readonly CANCELADO_ADMIN = SERVICIO_CANCELADO_ADMIN;
  protected readonly Cliente = ATTR_ENTIDAD.Cliente;
  protected readonly MINUTES = '0,5,10,15,20,25,30,35,40,45,50,55';
  protected readonly buttons = TRIP_BUTTONS;
  protected readonly couponsOf = couponsOf;
  protected readonly creatorName = creatorName;
  protected readonly creatorOf = creatorOf;
  protected readonly fullName = fullName;
  protected readonly phonesOf = phonesOf;
  protected readonly placeOf = placeOf;
  protected readonly trazabilidadOf = trazabilidadOf;

  override get menuId(): string {
    return 'servicio-detail';
  }
  /**
   * Before the trip is loaded there is no number to show, so the title stays empty.
   */
  override get headerName(): string {
    return this.loaded ? String(this.row.idreg) : '';
  }

  /**
   * An issued quote goes before the trip's own state, and it is looked up on the first vehicle
   * only. A trip without a state counts as 0.
   */
  get titleEstadoServicio(): string {
    return awaitsQuoteAnswer(this.row)
      ? this.translate.instant('presupuesto.pendienteAceptar')
      : this.service.getTitleEstadoServicio(this.row.estado || 0);
  }
  /**
   * Without a creator the role's id becomes NaN, and `getAbstractRoleName` must answer with a
   * string even then, since it is lower-cased at once.
   */
  get creatorRoleName(): string {
    const { idAbstractRole } = creatorOf(this.row) ?? {};
    return this.user.getAbstractRoleName(Number(idAbstractRole)).toLocaleLowerCase();
  }
  protected get kind(): string {
    return `servicio.tipo.${tiposServicio.find(({ value }) => value === this.row.tipo)?.display}`;
  }
  /** Those of a trip's actions that have a button. */
  protected get tripActions(): readonly TripActionName[] {
    // The view may allow actions that have no entry in `TRIP_BUTTONS`; they are left out here but
    // still count for code that reads `actions` directly, as `resolveDestino` does.
    return this.view().actions.filter((name) => !!TRIP_BUTTONS[name]);
  }
}
