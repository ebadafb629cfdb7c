import { Injectable } from '@angular/core';
import { failureText } from '@core/api/api-error';
import { askText } from '@core/base/ask-text';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { CuponUser } from './cupon.model';
import { cuponesSchema } from './cupones.schema';

@Injectable({ providedIn: 'root' })
export class CuponesService extends AppEntityService {
  override readonly schema = cuponesSchema;

  /**
   * Asks for a coupon's code and gives the coupon to the signed-in user, for a trip (`'new'` while it isn't saved) or for
   * later. Nothing when they type none, false when it was refused.
   */
  async addCupon(idServicio: number | string | null = null): Promise<CuponUser | false | undefined> {
    const codigo = await askText(this, {
      header: 'cuponesUsers.addNew',
      message: 'cuponesUsers.addNewText',
      button: 'common.add',
      input: { placeholder: this.translate.instant('validation.enterCode') as string, cssClass: 'centered' },
    });
    if (!codigo) return undefined;
    const options = { body: { codigo, idServicio }, showLoader: true, alertError: false };
    try {
      return await this.act<CuponUser>('cuponesUsers', null, options);
    } catch (error) {
      const message = failureText(error);
      await this.showAlert({ header: 'common.Atencion', message, interpolateMessage: { codigo } });
      return false;
    }
  }
}
