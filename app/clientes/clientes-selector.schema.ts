/*
 * Describes to the entity layer how client links are requested, ordered, searched and filtered
 * when one has to be picked. Detail and list share the same relations and differ in what they ask
 * of the user. Rows pass through withFleets, and on the page that picks a row also through that
 * page's own test of requirements.
 */
import type { TripCliente } from '@app/servicios/servicio.model';
import { type EntityRow, type EntitySchema } from '@core/entity/entity-schema';
import { fleetParam } from '@core/entity/fleet';
import { readJson } from '@core/util/json';

export type ClienteLink = EntityRow & TripCliente;

/**
 * Asked for twice in relations, below the attributes of the person and below those of the client,
 * so both are extended here at once.
 */
const REQUIREMENTS = [
  'atributosVehiculo->requisitosVehiculo{idRequisitosVehiculo}',
  'atributosConductor->requisitosConductor{idRequisitosConductor}',
];
/**
 * Only the part about the user is a parameter, because the list names the few fields it needs.
 */
const relations = (user: string) => [
  user,
  ['atributosPersona{idAtributosPersona}', ...REQUIREMENTS],
  'empresa{idEmpresa}(-created,updated,deleted)',
  ['atributosCliente{idAtributosCliente}', ...REQUIREMENTS],
];

/** The back-end writes the fleets of a client as text. */
export const withFleets = (cliente: ClienteLink): ClienteLink =>
  Object.assign(cliente, { flotasIds: (readJson(cliente.flotasIds) as number[] | null) ?? [] });

/** Clients as whoever asks "for whom?" needs them: the person, the company, and what both require. */
export const clientesSelectorSchema: EntitySchema<ClienteLink> = {
  name: { singular: 'cliente', plural: 'clientes' },
  queryKey: 'selectorClientes',
  detail: {
    headerTitle: 'empresas.cliente',
    confirmDelete: false,
    relations: relations('user{idUser}(-pin,password)'),
  },
  list: {
    headerTitle: 'generic.clientes',
    loadingText: 'common.loading',
    addNewText: 'servicios.pasajero_anonimo',
    params: fleetParam,
    requestOnInit: false,
    fields: 'idreg,idUser,idEmpresa,esAdminEmpresa,idReferido,deleted',
    relations: relations(
      'user{idUser}(idreg,idRole,idAbstractRole,nombre,apellidos,email,telefono,telefono2,banned,idDireccion,acceptedPolicy,nacimiento)',
    ),
    search: ['deleted', 'is', null],
    orderBy: 'user?.nombre,empresa?.razonSocial',
    // Changes the row itself and returns it: a flotasIds of "[4,9]" becomes the array [4, 9], and
    // one that reads as null becomes an empty array.
    map: (row: ClienteLink) => withFleets(row),
    filter: {
      pipe: [
        ...['user?.nombre', 'user?.apellidos', 'user?.email', 'user?.telefono'],
        ...['empresa?.razonSocial', 'empresa?.codigo', 'empresa?.nif', 'empresa?.email', 'empresa?.telefono'],
      ],
      filterBehavior: 'backend',
      // Requirements matter only while a row is being picked. The page is seen through an optional
      // shape, so one without matchingAtributos lets each row pass instead of failing.
      preFilter: (row, page) => {
        const list = page as { isPickRowMode?: boolean; matchingAtributos?(row: ClienteLink): boolean };
        return !list.isPickRowMode || (list.matchingAtributos?.(row) ?? true);
      },
    },
  },
};
