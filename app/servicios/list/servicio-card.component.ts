/*
 * Works out what a card shows of one vehicle's row: its look, the linked trip, the airport mark,
 * the price and the traveller's line. The parent hands in the row and says which sections stand
 * open; the getters derive the rest at each read and keep nothing. With OnPush they are read again
 * when an input gets another reference or something else marks the card, not merely because a
 * field of the same row changed. Price and traveller also depend on the user, by way of
 * ServiciosService.
 */
import { ChangeDetectionStrategy, Component, inject, Input } from '@angular/core';
import { UBICACION_AEROPUERTO } from '@core/constants/places';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { Colorized } from '@core/pages/list/colorized.directive';
import type { Highlight } from '@core/pages/list/list-view';
import { fullName } from '@core/util/text';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { pasajeroOf } from '../reglas/display';
import { mostrarPrecioTarjeta } from '../reglas/prices';
import type { PrestacionRow } from '../servicio.model';
import { ServiciosService } from '../servicios.service';
import { LooksService } from './looks.service';

/** One vehicle of a trip as a card, to be read and not to be worked with. */
@Component({
  selector: 'servicio-card',
  changeDetection: ChangeDetectionStrategy.OnPush,
  imports: [Colorized, LocalizePipe, RowIcon, TranslatePipe],
  templateUrl: './servicio-card.component.html',
  styleUrl: './servicio-card.component.css',
  host: { '[class.cancelled]': 'look.isCancelled' },
})
export class ServicioCardComponent {
  @Input({ required: true }) prestacion!: PrestacionRow;
  /** Which sections stand open. */
  @Input() pasajero = true;
  @Input() direcciones = true;
  @Input() conductor = true;
  /** The searched words, marked everywhere. */
  @Input() filter: Highlight | null = null;

  readonly servicios = inject(ServiciosService);
  private readonly looks = inject(LooksService);
  readonly fullName = fullName;

  get look() {
    // Asked of LooksService at each read. The host class cancelled hangs on it as well as the
    // template.
    return this.looks.of(this.prestacion);
  }

  /** The way there or back, which is a trip of its own. */
  get linked(): { id: number; icon: string } | undefined {
    const { idServicioAnterior: before, idServicioSiguiente: after } = this.prestacion.servicio;
    // The earlier trip wins where both are set: with 5 before and 7 after, the link leads to 5. An
    // id of 0 or null counts as none.
    if (before) return { id: before, icon: 'arrow-forward' };
    return after ? { id: after, icon: 'arrow-back' } : undefined;
  }

  get isAirport(): boolean {
    const { recogidaUbicacion, destinoUbicacion } = this.prestacion.servicio;
    // One end at an airport is enough, and an end without a place counts as no airport.
    return [recogidaUbicacion, destinoUbicacion].some((one) => one?.infraestructura === UBICACION_AEROPUERTO);
  }

  /** Nothing where the user may not know it. */
  get importe(): number | undefined {
    const { prestacion } = this;
    if (!mostrarPrecioTarjeta(this.servicios.context(), prestacion)) return undefined;
    // A total of 0 falls back on importe like a missing one: total 0 and importe '35.50' give
    // 35.5.
    return prestacion.total || Number(prestacion.importe);
  }

  get traveller(): string | undefined {
    const { prestacion, servicios } = this;
    const { cliente } = prestacion.servicio;
    const person = pasajeroOf(prestacion, prestacion.servicio);
    if (!person) return undefined;
    // pasajeroOf can answer with a word instead of a person, and then the service says who is
    // named.
    const name = fullName(person === 'anonymous' ? servicios.pasajeroAnonimo() : person);
    // The company is added just for a user with multiEmpresa and a client whose company has a
    // razonSocial; otherwise the name stands alone.
    const company = servicios.user.multiEmpresa && cliente?.empresa?.razonSocial;
    return company ? `${name} - ${company}` : name;
  }
}
