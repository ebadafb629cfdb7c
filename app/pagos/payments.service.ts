import { Injectable } from '@angular/core';
import { answered } from '@core/api/api-error';
import { AppConfig } from '@core/config/app-config';
import { gatewayCardColor, gatewayCardIcon, gateways } from '@core/constants/payments';
import type { ApiSearchClause } from '@core/entity/clauses';
import { AppEntityService } from '@core/entity/app-entity.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import { firstValueFrom } from 'rxjs';
import { gatewayAction, paymentColor, paymentIcon, unknownGateway } from './reglas/gateways';
import type {
  CardBrand,
  FormaPago,
  GatewayCredentials,
  PaymentCliente,
  PaymentsSettings,
} from './pago.model';
import { paymentsClientesSchema } from './pagos.schema';

type Id = number | null | undefined;

/** How things are paid: methods, gateways, brands, and the cards that clients have let a gateway remember. */
@Injectable({ providedIn: 'root' })
export class PaymentsService extends AppEntityService {
  override readonly schema = paymentsClientesSchema;
  paymentsSettings?: PaymentsSettings;
  readonly paymentIcon = paymentIcon;
  readonly paymentColor = paymentColor;
  private readonly told = new Set<string>();

  constructor() {
    super();
    void this.blob.follow<PaymentsSettings>('paymentsSettings', (value) => (this.paymentsSettings = value));
  }

  get cardBrands(): readonly CardBrand[] {
    return this.paymentsSettings?.cardBrands ?? [];
  }
  /** The methods that can be chosen. */
  get formasPago(): readonly FormaPago[] {
    return this.paymentsSettings?.formasPago?.filter(({ enabled }) => enabled) ?? [];
  }

  // Gateways

  /** The account with which the platform itself collects. */
  async requestAppGatewayCredentials(): Promise<GatewayCredentials | undefined> {
    const own = ['idEmpresa', '=', AppConfig.idEmpresa];
    const accounts = this.api.post<GatewayCredentials[]>('search/gatewaysCredentials', own);
    return (await answered(accounts))[0];
  }

  gatewayName(gatewayId: Id): string {
    this.tellUnknown(gatewayAction(gatewayId) ? undefined : unknownGateway(gatewayId, null));
    return gateways.find(({ value }) => value === gatewayId)?.display ?? '';
  }
  gatewayCardIcon(gatewayId: Id, paymentCardId?: Id): string {
    this.tellUnknown(unknownGateway(gatewayId, paymentCardId));
    return gatewayCardIcon(gatewayId, paymentCardId);
  }
  /** A named colour; nothing where the theme's text colour is meant. */
  gatewayCardColor(gatewayId: Id, paymentCardId?: Id): string | undefined {
    this.tellUnknown(unknownGateway(gatewayId, paymentCardId));
    return gatewayCardColor(gatewayId, paymentCardId);
  }

  /** Lists ask at every check: once is enough. */
  private tellUnknown(line: string | undefined): void {
    if (!line || this.told.has(line)) return;
    this.told.add(line);
    console.warn(line);
  }

  // Cards

  /** The brand's name as the gateway reports it. */
  brandTarjeta({ meta }: Pick<PaymentCliente, 'meta'>): string {
    return this.brandName(meta?.Ds_Card_Brand);
  }
  brandName(brand: unknown): string {
    return this.cardBrands.find(({ idreg }) => brand && idreg === Number(brand))?.name ?? '';
  }

  /** The cards that a client may pay with again; a failure has been told. */
  async paymentsCliente(
    idCliente: Id,
    idPayment: number,
    idGatewayCredentials: Id,
    paymentCardId: Id,
  ): Promise<PaymentCliente[] | undefined> {
    const search = {
      AND: [
        ['idCliente', '=', idCliente],
        ['idPayment', '=', idPayment],
        ['idGatewayCredentials', '=', idGatewayCredentials],
        ['paymentCardId', '=', paymentCardId ?? null],
        ['store', '=', '1'],
      ],
    } as ApiSearchClause;
    // A query of its own: a list of cards may be open.
    const query = new EntityQuery(new EntityModel(paymentsClientesSchema, this.translate));
    const loader = { showLoader: true, loaderText: 'usuario.comprovandoTarjetas' };
    try {
      const options = { search, orderBy: '-favorito', ...loader };
      return await firstValueFrom(this.getRows(query, options));
    } catch (error) {
      const message = 'payments.errorRecuperandoTarjetas';
      await this.showError({ error, message });
      return undefined;
    }
  }

  /** The client wants to pay with the card again. */
  storeIdentificador(id: number, descripcion: string): Promise<unknown> {
    const body = { store: true, descripcion };
    return firstValueFrom(this.api.put(`paymentsClientes?id=${id}`, body), { defaultValue: null });
  }
  eliminarIdentificador(id: number): Promise<unknown> {
    return firstValueFrom(this.api.delete(`paymentsClientes?id=${id}`), { defaultValue: null });
  }

  // Nothing uses this at present.

  gatewayAction(gatewayId: Id): string {
    const action = gatewayAction(gatewayId);
    if (!action) this.tellUnknown(unknownGateway(gatewayId, null));
    return action;
  }
}
