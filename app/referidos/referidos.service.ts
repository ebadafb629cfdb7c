import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import { goOnWith } from '@core/util/told';
import { firstValueFrom } from 'rxjs';
import type { Referido } from './referido.model';
import { referidosListSchema } from './referidos.schema';

/** The codes with which fleets bring clients. */
@Injectable({ providedIn: 'root' })
export class ReferidosService extends AppEntityService {
  override readonly schema = referidosListSchema;

  /** Shows a code to be held up to a client: the only one, or the one that the user chooses. */
  async qrSelector(): Promise<void> {
    const codes = await this.getReferidos().catch((error: unknown) => {
      console.warn('qrSelector() =>', error);
      return [];
    });
    const show = ({ codigoReferido }: Referido) =>
      this.navigate(['/referido-qr'], { queryParams: { codigoReferido } });
    if (codes.length < 2) return void (codes.length && (await show(codes[0])));
    const buttons = codes.map((code) => ({
      id: `referido_${code.idreg}`,
      text: code.codigoReferido,
      icon: 'qr-code-outline',
      handler: () => show(code),
    }));
    // Closed without a choice.
    await this.showActionSheet(buttons, { header: 'referidos.listTitle' }).catch(goOnWith());
  }

  /** Those that the signed-in user may see. */
  getReferidos(): Promise<Referido[]> {
    const query = new EntityQuery(new EntityModel(referidosListSchema, this.translate));
    return firstValueFrom(this.getRows(query, { host: {} }));
  }

  /** A picture's source. */
  getQrReferido(codigoReferido: string): Promise<string> {
    const address = `qrReferido?codigoReferido=${encodeURIComponent(codigoReferido)}`;
    return firstValueFrom(this.api.get<string>(address));
  }
}
