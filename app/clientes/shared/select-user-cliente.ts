import type { TripCliente } from '@app/servicios/servicio.model';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import type { SignedInUser } from '@core/auth/signed-in-user';
import type { AppEntityService } from '@core/entity/app-entity.service';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { fullName } from '@core/util/text';

export interface SelectUserClienteOptions extends PickRowWishes {
  /** To choose among, in place of the list of all clients. */
  clientes?: readonly TripCliente[];
  /** Where the choice is asked for; the list explains itself accordingly. */
  origin?: string;
}

/** A client by company or, where the users of one company are listed, by person. */
export function clienteIconAndText(
  { idreg, idEmpresa, empresa, user }: TripCliente,
  { clientesFromEmpresa = false } = {},
): { id: string; icon: string; text: string } {
  const kind = empresa && empresa.entidad !== ENTIDAD_FISICA ? 'juridica' : 'fisica';
  const person = fullName(user);
  const texts = clientesFromEmpresa ? [person, empresa?.razonSocial] : [empresa?.razonSocial, person];
  const isCompany = clientesFromEmpresa ? !!idEmpresa : !!empresa;
  return {
    id: `cliente_${idreg}`,
    icon: isCompany ? `assets/icon/entidad-${kind}.svg` : 'person',
    text: texts.find(Boolean) ?? '',
  };
}

/** People who are billed in their own name stand there twice: the line with their billing data says so. */
function toldApart(candidates: readonly TripCliente[], translate: (key: string) => string) {
  const lines = candidates.map((cliente) => ({ cliente, ...clienteIconAndText(cliente) }));
  return lines.map((line) => {
    const { empresa } = line.cliente;
    const isTwice = lines.some((other) => other !== line && other.text === line.text);
    if (!isTwice || !empresa) return line;
    const text = [line.text, (empresa['nif'] as string) || translate('empresa.Datos_facturacion')].join(', ');
    return { ...line, icon: 'assets/icon/invoice.svg', text };
  });
}

/** Trips travel with the person whom they are for, but not with what opens that person's session and telephone. */
function withoutKeys(user: SignedInUser) {
  const { apiToken: _session, token: _former, device: _device, idUnique: _telephone, ...person } = user;
  return person;
}

/**
 * For whom somebody does something: clients choose among their own links, everybody else in the list of clients.
 * Nothing when it closes without a choice.
 */
export async function selectUserCliente(
  service: AppEntityService,
  { clientes, origin, ...picker }: SelectUserClienteOptions = {},
): Promise<TripCliente | undefined> {
  const { user } = service;
  const candidates = user.isCliente
    ? (user.clientes as readonly TripCliente[]).filter(({ deleted }) => !deleted)
    : clientes;
  if (!user.isCliente && !candidates?.length) {
    const queryParamsForDetail = origin ? { origin } : undefined;
    return service.pickRow<TripCliente>({
      route: 'clientes-selector',
      canCreate: true,
      queryParamsForDetail,
      ...picker,
    });
  }
  const copy = (cliente: TripCliente): TripCliente => ({
    ...service.clone(cliente),
    ...(user.isCliente && { user: service.clone(withoutKeys(user.user!)) }),
  });
  if (candidates?.length === 1) return copy(candidates[0]);
  return service.showActionSheet<TripCliente | undefined>(
    toldApart(candidates ?? [], (key) => service.translate.instant(key) as string).map(
      ({ cliente, ...look }) => ({ ...look, handler: () => copy(cliente) }),
    ),
    { header: 'clientes.select_cliente', cancelHandler: () => undefined },
  );
}
