/*
 * Starts a sandbox and compares two answers for the same trip: what the console's rules offer a
 * user, and what the server does when asked. A trip is written straight into the sandbox's store,
 * read back through wholeTrip and judged by the console's own rule functions. What they offer,
 * apart from names that open a page, is then sent over HTTP with the token of a signed-in role. A
 * reply that carries a message counts as a refusal, and a role's test passes when none were
 * collected.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { TripContext, TripUser } from '../../app/servicios/reglas/context.ts';
import { servicioCanAction, TRIP_ACTIONS } from '../../app/servicios/reglas/trip-actions.ts';
import { prestacionCanAction, VEHICLE_ACTIONS } from '../../app/servicios/reglas/vehicle-actions.ts';
import type { Servicio } from '../../app/servicios/servicio.model.ts';
import { type RoleName, sampleUser } from '../../app/servicios/testing.ts';
import type { Row, Values } from '../engine/entity.ts';
import { timestamp } from '../engine/store.ts';
import { fleetOfDriver } from '../entities/own-fleet.ts';
import { startSandbox } from '../server.ts';
import { wholeTrip } from './live.ts';
import { settleTrip } from './saving.ts';

/** No button of the console is there to be refused: what it offers for a trip is done. */

const { sandbox, url, close } = await startSandbox({ port: 0, rows: 200 });
after(() => close());
const { store } = sandbox;

const ACCOUNTS: Partial<Record<RoleName, string>> = {
  super: 'super',
  supervisor: 'supervisor',
  operador: 'operador',
  admin: 'flota',
  conductor: 'conductor',
  cliente: 'cliente',
};
/** These open a page. */
const PAGES = /modificar|presupuestos|pagar$|tracking|destino|Ofertas?$|imprimir/;
const [ASSIGNED, DONE, ANNULLED] = [2, 8, 9];

/**
 * The reply's status is not looked at: callers tell a refusal by the message in the body.
 */
async function send<Answer>(token: string, method: string, path: string, body: unknown): Promise<Answer> {
  const headers = { 'content-type': 'application/json', authorization: token };
  const response = await fetch(`${url}/api/${path}`, { method, headers, body: JSON.stringify(body) });
  return (await response.json()) as Answer;
}

interface Session extends Pick<TripUser, 'idreg' | 'clientes' | 'proveedor'> {
  apiToken: string;
  permissions: string[];
}

/**
 * The ids and permissions come from the server's session, so the console's rules judge the same
 * account that the token stands for.
 */
async function signIn(role: RoleName, account: string): Promise<{ user: TripUser; token: string }> {
  const credentials = { email: `${account}@quendra.test`, password: 'Clave123' };
  const session = await send<Session>('', 'POST', 'login', credentials);
  const { idreg, clientes, proveedor, permissions, apiToken: token } = session;
  const hasPermission = (name: string) => permissions.includes(name);
  return { user: { ...sampleUser(role, { idreg, clientes, proveedor }), hasPermission }, token };
}

/**
 * Two drivers are needed: the colleague, of fleet 1 as well, is the one to assign where the sample
 * driver already has a vehicle.
 */
const driver = store.table('proveedores').by('idUser', 6)[0];
const colleague = store
  .table('proveedores')
  .all()
  .find((one) => one['esConductor'] && one !== driver && fleetOfDriver(store, one) === 1)!;

/** The sample client's trip, now, in these vehicles; whoever drives one is the sample driver. */
function tripWith(states: readonly number[]): Row {
  const [from, to] = store.table('ubicaciones').all();
  const trip = store.table('servicios').add({
    tipo: 1,
    idCliente: 1,
    recogida: timestamp(),
    numVehiculos: states.length,
    recogidaIdUbicacion: from.idreg,
    destinoIdUbicacion: to.idreg,
  });
  for (const [index, estado] of states.entries()) {
    // Only the first vehicle can get the driver, and only in states 2 to 8: [2, 1] gives a driven
    // vehicle and a free one, [9, 1] two without a driver.
    const isDriven = !index && estado >= ASSIGNED && estado < ANNULLED;
    const vehicle = store.table('prestaciones').add({
      idServicio: trip.idreg,
      numVehiculo: index + 1,
      estado,
      importe: estado === DONE ? 20 : 0,
      ...(isDriven && { idProveedor: driver.idreg, idVehiculo: driver['idVehiculo'] }),
    });
    const link = { idServicio: trip.idreg, idPrestacion: vehicle.idreg, idFlota: 1 };
    store.table('flotasAsignadas').add(link);
  }
  return settleTrip(store, trip.idreg);
}

/**
 * passOn refuses to derive a vehicle when no receiving fleet is named; the trips here belong to
 * fleet 1, so 2 is another one.
 */
const MORE: Readonly<Record<string, string>> = { 'servicios.derivar': '&flotasReceptoras=2' };

async function refusalsOf(states: readonly number[], { user, token }: Awaited<ReturnType<typeof signIn>>) {
  const context: TripContext = { user, settings: {}, now: new Date() };
  // Adds a new trip at every call. The JSON round trip leaves plain data, as a client would
  // receive it, detached from the store's rows.
  const make = () => JSON.parse(JSON.stringify(wholeTrip(store, tripWith(states)))) as Servicio;
  const shown = make();
  const ofTrip = Object.keys(TRIP_ACTIONS).filter((name) => servicioCanAction(context, shown, name));
  // Vehicles are remembered by position, since their ids differ in the new trip made for each
  // press.
  const ofVehicles = Object.keys(VEHICLE_ACTIONS).flatMap((name) =>
    shown.prestaciones!.flatMap((one, index) =>
      prestacionCanAction(context, shown, one, name) ? [[name, index] as const] : [],
    ),
  );
  const refused: string[] = [];
  const press = async (name: string, index?: number) => {
    if (PAGES.test(name)) return;
    // An action may change the trip, so the next one must not start from what this one left.
    const trip = make();
    const isTaken = trip.prestaciones!.some((one) => one.idProveedor === driver.idreg);
    const chosen = name.startsWith('servicios.asignar') ? (isTaken ? colleague : driver).idreg : null;
    // Only vehicles without a driver get the chosen one: assigning on [2, 1] keeps the sample
    // driver on the first and puts the colleague on the second.
    const all = trip.prestaciones!.map((one) => ({ ...one, idProveedor: one.idProveedor ?? chosen }));
    const sent = { ...trip, prestaciones: index === undefined ? all : [all[index]] };
    const path = `${name}?id=${trip.idreg}&rel=prestaciones${MORE[name] ?? ''}`;
    const { message } = await send<Values>(token, 'PUT', path, sent);
    if (message) refused.push(`${name} of ${states.join()}: ${String(message)}`);
  };
  for (const name of ofTrip) await press(name);
  for (const [name, index] of ofVehicles) await press(name, index);
  return refused;
}

for (const [role, account] of Object.entries(ACCOUNTS)) {
  test(`whatever ${role} may press is done`, async () => {
    const session = await signIn(role as RoleName, account);
    // Twenty trips: states 0 to 9, each alone and beside a second vehicle in state 1, as in [3]
    // and [3, 1].
    const trips = Array.from({ length: ANNULLED + 1 }, (_, estado) => [[estado], [estado, 1]]).flat();
    const refused: string[] = [];
    for (const states of trips) refused.push(...(await refusalsOf(states, session)));
    // Compared once at the end, so a failure lists all refusals of the role with their states.
    assert.deepEqual(refused, []);
  });
}
