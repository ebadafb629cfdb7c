import type { EntityRow } from '@core/entity/entity-schema';
import type { MaybeAsync } from '@core/util/streams';
import { fullName } from '@core/util/text';
import type { UsuarioDetailPage } from './usuario-detail.page';

const NATURAL_PERSON = 1;
const LEGAL_PERSON = 2;

/** What the side menu may ask of the record on screen, by the names of its entries. */
export function usuarioActions(page: UsuarioDetailPage): Record<string, () => MaybeAsync<unknown>> {
  /** Opens a list of what belongs to one of the account's clients. */
  const openOfCliente = (route: string, more?: () => object) => async () => {
    const cliente = await page.service.selectCliente(page.row.clientes ?? []);
    if (!cliente) return;
    const queryParams = { idCliente: cliente.idreg ?? 'null', ...more?.() };
    await page.navigate([route.replace(':id', String(cliente.idreg))], { queryParams });
  };
  return {
    goToPermissions: () =>
      page.navigate(['/permissions'], {
        queryParams: { idUser: page.row.idreg, userName: fullName(page.row) },
      }),
    goToPasajeros: openOfCliente('/mi-perfil/personas'),
    navigateServiciosCliente: openOfCliente('/servicio/:id/servicios', () => ({
      empresa: fullName(page.row),
    })),
    navigatePresupuestosCliente: openOfCliente('/presupuestos'),
    crearDatosFacturacion: () => {
      const { clientes, idreg } = page.row;
      // Who has a company as a natural person already founds a legal one.
      const hasOwn = clientes?.some(({ empresa }) => empresa?.entidad === NATURAL_PERSON);
      const queryParams = { miPerfil: true, idUser: idreg, ...(hasOwn && { entidad: LEGAL_PERSON }) };
      return page.navigate(['/mi-perfil/mis-datos-facturacion/new'], { queryParams });
    },
    addCuponUser: async () => {
      const cupon = await page.service.pickRow<EntityRow>({ route: 'cupones' });
      return cupon && page.service.addCupon(Number(cupon.idreg), Number(page.row.idreg));
    },
    desvincularCodigoReferido: () => page.desvincularCodigoReferido(),
  };
}
