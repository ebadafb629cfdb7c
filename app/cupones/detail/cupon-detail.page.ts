/*
 * Edits one coupon, translating between the stored row and a form that has one extra field,
 * validoTipoString, for the kind of validity. On the way in, mapping derives that field and fills
 * in the values that the kind leaves unused; on the way out, saving drops the field and empties
 * those values again. The two have to stay each other's counterpart. In between, the figure is
 * converted whenever its type changes.
 */
import { Component, inject } from '@angular/core';
import {
  CUPON_VALIDO_DURACION,
  CUPON_VALIDO_PERIODO,
  tiposCuponAcumulable,
  tiposValores,
} from '@core/constants/coupons';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RecordRules } from '@core/pages/detail/record-rules';
import { serverClock } from '@core/util/server-clock';
import { TranslatePipe } from '@ngx-translate/core';
import { asTipoValor, type Cupon, isImporte, type Validez, validezOf } from '../cupon.model';
import { CuponesService } from '../cupones.service';

type CuponForm = Cupon & { validoTipoString?: Validez };

/** A coupon: what it is worth, how long and with which others. Only developers make one or rename it. */
@Component({
  selector: 'app-cupon-detail',
  imports: [...RecordParts, TranslatePipe],
  templateUrl: './cupon-detail.page.html',
})
export class CuponDetailPage extends AbstractDetailComponent<CuponForm> {
  override readonly service = inject(CuponesService);
  override readonly rules = new RecordRules(this, {
    fields: {},
    of: () => this.service.user,
    // Being either a developer or a super global user is enough to leave it unlocked.
    locked: ({ isDeveloper, isSuperGlobal }) => !isDeveloper && !isSuperGlobal,
  });
  readonly tiposValores = tiposValores;
  readonly tiposCuponAcumulable = tiposCuponAcumulable;
  readonly validez = [
    { value: 'duracion', display: 'cupones.validTipoDuracion' },
    { value: 'periodo', display: 'cupones.validTipoPeriodo' },
  ];

  /**
   * Read from the form and not from the saved row, so the format follows the type while it is
   * being edited.
   */
  get valorFormat(): 'currency' | 'percent' {
    return isImporte(this.frm.value) ? 'currency' : 'percent';
  }

  /** What doesn't count now begins where one would expect it, should it be wanted. */
  override mapping(row: CuponForm): CuponForm {
    const validoTipoString = validezOf(row);
    const today = serverClock.today();
    // Spread last in the result, these replace what the row holds: a coupon by duration gets today
    // in both dates, one by period gets 0 days.
    const unused =
      validoTipoString === 'duracion' ? { validoDesde: today, validoHasta: today } : { validoDias: 0 };
    return { ...row, validoTipoString, ...unused };
  }

  override saving({ validoTipoString, ...row }: CuponForm): CuponForm {
    return validoTipoString === 'duracion'
      ? { ...row, validoTipo: CUPON_VALIDO_DURACION, validoDesde: null, validoHasta: null }
      : { ...row, validoTipo: CUPON_VALIDO_PERIODO, validoDias: null };
  }

  /** 5 % becomes 5 €, and the other way round. */
  tipoValorChanged(): void {
    // The type is already the new one while the figure is still in the old: 0.05 with the type now
    // money becomes 5, and 5 turned back becomes 0.05.
    const { tipoValor, valor } = this.frm.value as Cupon;
    this.frm.patchValue({ valor: asTipoValor(tipoValor, valor) });
  }
}
