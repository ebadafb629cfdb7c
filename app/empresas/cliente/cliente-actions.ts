/*
 * Builds the actions of the side menu for one company page, most of which open another page with
 * the company, one of its links or a fleet in the query. The page creates them once, while it is
 * being constructed, so they read its row only when they run. Where a target needs a single link,
 * selectLink finds it or asks the user.
 */
import { clienteIconAndText } from '@app/clientes/shared/select-user-cliente';
import { FlotasService } from '@app/flotas/flotas.service';
import type { TripCliente } from '@app/servicios/servicio.model';
import { ENTIDAD_FISICA } from '@core/constants/companies';
import type { MaybeAsync } from '@core/util/streams';
import { fullName } from '@core/util/text';
import type { EmpresaCliente } from '../empresa.model';
import type { EmpresaClienteDetailPage } from './empresa-cliente-detail.page';

/** What the side menu may ask of a client company on screen, by the names of its entries. */
export function clienteActions(page: EmpresaClienteDetailPage): Record<string, () => MaybeAsync<unknown>> {
  const links = (): EmpresaCliente[] => page.row.clientes ?? [];
  /** The company without what hangs on it, which every one of its links speaks for. */
  const company = () => {
    // The rest pattern makes a new object, so goToPasajeros can write a name into it without
    // changing the row on screen.
    const { clientes: _links, ...empresa } = page.service.clone(page.row);
    return empresa;
  };
  const goTo = (route: string, queryParams: Record<string, unknown>) =>
    page.navigate([route], { queryParams });

  /** The only link, or the one that the user chooses by the person's name. */
  const selectLink = async (
    header: string,
    iconOf?: (link: TripCliente) => string,
  ): Promise<TripCliente | undefined> => {
    const empresa = company();
    const candidates = links().map((link) => ({ ...link, empresa }) as TripCliente);
    // Without links this is undefined, and the callers then stay where they are.
    if (candidates.length < 2) return candidates[0];
    return page.showActionSheet<TripCliente | undefined>(
      candidates.map((link) => ({
        ...clienteIconAndText(link, { clientesFromEmpresa: true }),
        ...(iconOf && { icon: iconOf(link) }),
        handler: () => link,
      })),
      { header, cancelHandler: () => undefined },
    );
  };

  return {
    goToPasajeros: async () => {
      // A link without a user is the company's own, and then it alone is offered; otherwise the
      // links of all its people are.
      const own = links().find(({ idUser }) => !idUser);
      const clientes = (own ? [own] : links()).map((link) => {
        const { user } = link;
        // Made anew for each link, as the person's name is written into it; a shared object would
        // show the last name everywhere.
        const empresa = company();
        // Where the company has no link of its own, its people are told apart by their names.
        if (user)
          Object.assign(empresa, {
            razonSocial: fullName(user),
            entidad: ENTIDAD_FISICA,
          });
        return { ...link, empresa } as TripCliente;
      });
      if (!clientes.length) return;
      const cliente = await page.service.selectUserCliente({ canCreate: false, clientes });
      if (cliente) await goTo('/mi-perfil/personas', { idCliente: cliente.idreg ?? 'null' });
    },
    goToTarifas: async () => {
      const { user } = page;
      let { idFlota } = user;
      // These two roles take the fleet from the company's live links; everyone else goes by their
      // own, whatever the links name.
      if (user.isSuper || user.isCallCenter) {
        const live = links().filter(({ deleted }) => !deleted);
        // As a set, the fleets [2, 2] leave one and 2 is taken without asking, while [1, 2] or
        // none at all lead to the selection.
        const fleets = new Set(
          live.flatMap(({ referido }) => referido?.referidosFlotas ?? []).map((link) => link.idFlota),
        );
        const flotas = page.injector.get(FlotasService);
        idFlota =
          fleets.size === 1
            ? [...fleets][0]
            : Number((await flotas.selectFlota({ ignorePredeterminada: true }))?.idreg) || null;
        // A cancelled selection ends here: Number(undefined) is NaN, which becomes null.
        if (!idFlota) return;
      }
      await goTo('/precios-tarifas', { idFlota, idEmpresa: page.row.idreg });
    },
    goToComisionesCliente: () => goTo('/comisiones', { idEmpresa: page.row.idreg }),
    goToDireccionesCliente: async () => {
      const link = await selectLink('generic.clientes', ({ user }) => (user ? 'person' : 'business'));
      if (link) await goTo('/mi-perfil/mis-direcciones', { idCliente: link.idreg });
    },
    navigateServiciosCliente: () => {
      const live = links().filter(({ deleted }) => !deleted);
      // Links 3 and 8 go into the address together as "3,8".
      const idCliente = live.map(({ idreg }) => idreg).join();
      return goTo('/servicios', { idCliente, empresa: page.row.razonSocial });
    },
    // Asks for no choice: the first link goes along with the company.
    navigateFacturasCliente: () =>
      goTo('/facturas-pago', { idCliente: links().at(0)?.idreg, idEmpresa: page.row.idreg }),
    navigatePresupuestosCliente: async () => {
      const link = await selectLink('clientes.select_cliente');
      if (link) await goTo('/presupuestos', { idCliente: link.idreg });
    },
    desvincularCodigoReferido: () => page.desvincularCodigoReferido(),
  };
}
