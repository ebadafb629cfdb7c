/*
 * Declares how fleets share work: the hands a trip passes through, the commissions companies owe
 * each other, and the standing agreements between two fleets. The first two refuse every signed-in
 * writer. Agreements are written by staff: checkAgreement runs before one is stored, and
 * tellReceiver notifies the receiving fleet's managers once it is added or changed, and just
 * before it is removed.
 */
import { collaborationListSettings, commissionListSettings } from '../billing/commission-settings.ts';
import { apiError, type Call } from '../engine/action.ts';
import { entity, isStaff, type Row, type Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { notify } from '../notify.ts';
import { seesTrip } from '../trips/visible.ts';
import { companiesOf } from './empresas.ts';
import { fleetOf, managersOf, ownsFleet, visibleTo, workplaceOf } from './own-fleet.ts';
import { tripOfVehicle } from './servicios.ts';

/** One hand of a vehicle's way: the fleet that gave it on, by name or for whoever took it, and what it keeps. */
export const colaboraciones = entity({
  plural: 'colaboraciones',
  singular: 'colaboracion',
  // How fleets share a fare is theirs alone.
  visible: visibleTo({ staff: seesTrip(tripOfVehicle), fleet: seesTrip(tripOfVehicle) }),
  // mayWrite is false for everybody, staff included, so a save, delete or action that asks for
  // rights is refused.
  writers: () => false,
  relations: ['flotas->flotaEmisora{idFlotaEmisora}', 'flotas->flotaReceptora{idFlotaReceptora}'],
  columns: {
    idPrestacion: null,
    tipo: 1,
    nivel: 1,
    idFlotaEmisora: null,
    idFlotaReceptora: null,
    comision: 0,
    comisionFlotante: 0,
  },
  params: {
    // The fleet may stand on either side. Keys are numbers, hence the conversion before the strict
    // comparison of includes.
    idFlota: (_store, value) => (row) =>
      [row['idFlotaEmisora'], row['idFlotaReceptora']].includes(Number(value)),
  },
  userSettings: { colaboracionesListSettings: collaborationListSettings },
  tell: () => {},
});

/**
 * An empty side never counts: without the test of id, a user whose fleet has no company (null)
 * would match rows that lack one too.
 */
const between = (companies: readonly unknown[]) => (row: Row) =>
  [row['idEmpresaEmisora'], row['idEmpresaReceptora']].some((id) => !!id && companies.includes(id));

/** What one company owes another; the trips' sample rows bring those of a month. */
export const comisiones = entity({
  plural: 'comisiones',
  singular: 'comision',
  writers: () => false,
  columns: {
    tipo: 1,
    idPrestacion: null,
    idColaboracion: null,
    idEmpresaEmisora: null,
    idEmpresaReceptora: null,
    baseImponible: 0,
    comision: 0,
    total: 0,
    idDetalleFactura: null,
    idPendiente: null,
  },
  relations: ['empresas->empresaReceptora{idEmpresaReceptora}', 'empresas->empresaEmisora{idEmpresaEmisora}'],
  visible: visibleTo({
    fleet: (user, store) => between([store.table('flotas').get(fleetOf(store, user))?.['idEmpresa']]),
    client: (user, store) => between([...companiesOf(store, user)]),
    driver: (user, store) => between([workplaceOf(store, user)]),
    hotel: (user, store) => between([workplaceOf(store, user)]),
  }),
  params: {
    // The company is looked up once for the whole filter, not again for each row.
    idFlota: (store, value) => {
      const company = store.table('flotas').get(value)?.['idEmpresa'];
      return (row) => row['idEmpresaEmisora'] === company || row['idEmpresaReceptora'] === company;
    },
    idEmpresa: (_store, value) => (row) =>
      [row['idEmpresaEmisora'], row['idEmpresaReceptora']].includes(Number(value)),
  },
  userSettings: { comisionesListSettings: commissionListSettings },
  tell: () => {},
});

const [MADE, CHANGED, ENDED] = [51, 52, 53];

/** The other fleet hears of what is agreed with it. */
function tellReceiver(type: number, agreement: Row, { store, user }: Call): void {
  const flota = store.table('flotas').get(agreement['idFlotaEmisora'])?.['nombre'];
  // Whoever made the change isn't told of it, even when they manage the receiving fleet as well.
  const to = managersOf(store, agreement['idFlotaReceptora']).filter((id) => {
    const manager = store.table('users').get(id);
    return id !== user?.idreg && manager?.['idAbstractRole'] !== 2;
  });
  notify(store, { type, data: { idDerivado: agreement.idreg, flota }, to });
}

function checkAgreement(values: Values, before: Row | undefined, { store, user }: Call): Values {
  // Checks run on the merged row, so a change that sends only comision is still tested against the
  // stored fleets. What is returned is just the sent values.
  const agreement: Values = { ...before, ...values };
  const { idFlotaEmisora, idFlotaReceptora, comision } = agreement;
  const share = Number(comision);
  // The writers rule sees the stored row alone; this tests the giving fleet as it will be, so
  // nobody adds an agreement for another fleet or moves one there.
  if (user && !ownsFleet(user, idFlotaEmisora, store))
    throw apiError(400, 482, "No tiene permisos para crear filas en la entidad 'derivados'.");
  if (!store.table('flotas').get(idFlotaReceptora))
    throw apiError(400, 474, 'Indique la flota receptora de la derivación.');
  if (idFlotaEmisora === idFlotaReceptora) throw apiError(400, 474, 'derivado.errorConSiMismo');
  // Phrased as a negation so that NaN, which fails both comparisons, is refused too. The share is
  // a fraction: 0.25 passes, 25 doesn't.
  if (!(share >= 0 && share <= 1)) throw apiError(400, 474, 'La comisión va del 0 al 100 %.');
  const twin = agreementOf(store, idFlotaEmisora, idFlotaReceptora);
  // Finding itself is no clash, or no agreement could be saved twice.
  if (twin && twin.idreg !== before?.idreg) throw apiError(409, 409, 'derivado.derivacionYaExiste');
  return values;
}

/**
 * Direction counts: an agreement from 1 to 3 isn't found when asking from 3 to 1.
 */
export const agreementOf = (store: Store, idFlotaEmisora: unknown, idFlotaReceptora: unknown) =>
  store
    .table('derivados')
    .by('idFlotaEmisora', idFlotaEmisora)
    .find((one) => one['idFlotaReceptora'] === idFlotaReceptora);

/** To whom a fleet hands trips on, and how the two share. */
export const derivados = entity({
  plural: 'derivados',
  singular: 'derivado',
  visible: visibleTo({
    // A user without a fleet sees none.
    fleet: (user, store) => {
      const own = fleetOf(store, user);
      return (row) => !!own && [row['idFlotaEmisora'], row['idFlotaReceptora']].includes(own);
    },
  }),
  writers: (user, row, store) => isStaff(user) && (!row || ownsFleet(user, row['idFlotaEmisora'], store)),
  columns: { idFlotaEmisora: null, idFlotaReceptora: null, comision: 0.5, automatica: 0 },
  relations: ['flotas->flotaEmisora{idFlotaEmisora}', 'flotas->flotaReceptora{idFlotaReceptora}'],
  saving: checkAgreement,
  saved: (row, before, call) => tellReceiver(before ? CHANGED : MADE, row, call),
  // Runs while the row still stands, so its fleets can be read.
  removing: (row, call) => tellReceiver(ENDED, row, call),
  // Sample rows go straight to Table.add, past checkAgreement, so they have to keep its rules
  // themselves. The second takes automatica 0 from the columns.
  rows: () => [
    { idFlotaEmisora: 1, idFlotaReceptora: 2, comision: 0.5, automatica: 1 },
    { idFlotaEmisora: 1, idFlotaReceptora: 3, comision: 0.6 },
    { idFlotaEmisora: 2, idFlotaReceptora: 3, comision: 0.5 },
    { idFlotaEmisora: 3, idFlotaReceptora: 1, comision: 0.25 },
  ],
});
