/*
 * Checks three decisions by tables: what a role may do with a whole trip, what with one of its
 * vehicles, and how far a user is involved in a trip. A row states the expected answer and just
 * what differs from the sample user, trip and vehicles; the runner below each table builds them
 * and compares. The fragments at the top are spread into rows, so a change to one reaches each row
 * that uses it. In the sample trip the first vehicle is number 7 and the second 8, which fleet
 * assignments and notifications refer to.
 */
import {
  drivenBy,
  inMinutes,
  type RoleName,
  sampleContext,
  sampleTrip,
  sampleUser,
  type UserOptions,
} from '../testing';
import type { Prestacion, Servicio } from '../servicio.model';
import type { TripSettings } from './context';
import { isUserInvolved } from './involvement';
import { servicioCanAction } from './trip-actions';
import { prestacionCanAction } from './vehicle-actions';

/**
 * `trip` and `vehicles` are laid over the sample, and `more` changes settings or permissions. A
 * hole between two commas leaves `vehicles` undefined; the runner then passes none, and the sample
 * trip is taken with its own.
 */
type Case = [
  may: boolean,
  role: RoleName,
  action: string,
  trip?: Partial<Servicio>,
  vehicles?: Partial<Prestacion>[],
  more?: { settings?: TripSettings; user?: UserOptions },
];

/**
 * Gives each row a title that shows its input, for instance `cliente may not servicios.modificar
 * [{"estado":4},null,null]`. Parts left out appear as null, because JSON has no undefined.
 */
const say = ([may, role, action, trip, vehicles, more]: Case) =>
  `${role} ${may ? 'may' : 'may not'} ${action} ${JSON.stringify([trip, vehicles, more])}`;

/**
 * A vehicle priced by a quote, where `estado` is the quote's and not the vehicle's or the trip's.
 * The answers turn on it: an admin may not quote again at 0 or 2 but may at 3 and 4, and may
 * confirm at 2 but not at 3. `tipoImporte: 4` without the other fields is a case of its own, with
 * no quote yet.
 */
const quote = (estado: number): Partial<Prestacion> => ({
  tipoImporte: 4,
  idDetallePresupuesto: 3,
  detallePresupuesto: { idPresupuesto: 2, presupuesto: { estado } },
});
/** Given to fleet 1 or by it, while the other vehicle stays where it is. */
const handedBy = (idFlotaEmisora: number) => ({
  tipo: 1,
  idFlotaEmisora,
  idFlotaReceptora: 3 - idFlotaEmisora,
});
/**
 * Fleet 1, the sample admin's, has vehicle 7 and fleet 2 has vehicle 8. Who may cancel follows
 * from who handed on: with `handedBy(1)` on the second vehicle the client is fleet 1's, and its
 * admin may; with `handedBy(2)` on the first one the trip came from fleet 2, and he may not.
 */
const shared = {
  estado: 1,
  flotasAsignadas: [
    { idFlota: 1, idPrestacion: 7 },
    { idFlota: 2, idPrestacion: 8 },
  ],
};
/**
 * Belongs to company 9. Used by itself it shows what a company's client changes: the driver may
 * print the ticket of a `cash` vehicle, and may not once this client is on the trip.
 */
const company = { idreg: 500, idUser: 5, idEmpresa: 9 };
/**
 * Closes ways of paying that the same vehicle otherwise has: `servicios.pagar` is refused, and
 * `servicios.payment.tpv` too, except where `cargoPasajero` puts the price on the passenger.
 */
const later = { cliente: { ...company, empresa: { pagoDemorado: 1 as const } } };
/**
 * Brings together what a payment by app can start from: an amount still owed and an enabled
 * gateway account at the vehicle's company.
 */
const paidByApp: Partial<Prestacion> = {
  importe: 20,
  vehiculo: { empresa: { idreg: 3, gatewaysCredentials: [{ idreg: 1, gatewayId: 20, enabled: 1 }] } },
};

// A trip is judged by what is on its vehicles as well as by its own state: an admin may cancel at
// estado 8, but not when a vehicle has an invoice line, and not at 3 when one has `pagada: 2`.
describe('what may be done with a trip', () => {
  // Limits are tested from both sides. With 61 minutes left a client may cancel and with 60 he may
  // not, so more than an hour must remain; a setting of '15', given as text, lets 20 minutes pass.
  // Estado 3 and 4 part what a client may modify, 8 and 9 what an admin may cancel. The last row
  // asks for `constructor`, a name that plain objects inherit: a lookup of actions must not take
  // it for an action.
  const cases: Case[] = [
    // A client cancels until an hour before; a request a little longer with the permission for it.
    [true, 'cliente', 'servicios.cancelar', { recogida: inMinutes(61) }],
    [false, 'cliente', 'servicios.cancelar', { recogida: inMinutes(60) }],
    [
      true,
      'cliente',
      'servicios.cancelar',
      { recogida: inMinutes(20) },
      ,
      { settings: { booking: { minutosUmbralCancelacion: '15' } } },
    ],
    [true, 'cliente', 'servicios.cancelar', { recogida: inMinutes(1), tipo: 2, estado: 5 }],
    [
      false,
      'cliente',
      'servicios.cancelar',
      { recogida: inMinutes(1), tipo: 2, estado: 5 },
      ,
      { user: { denied: ['servicios.cancelarSolicitudes'] } },
    ],
    [false, 'cliente', 'servicios.cancelar', { estado: 6 }],
    [false, 'cliente', 'servicios.cancelar', {}, [quote(1)]],
    // Staff as long as nobody has paid.
    [true, 'admin', 'servicios.cancelar', { estado: 8 }],
    [false, 'admin', 'servicios.cancelar', { estado: 9 }],
    [false, 'admin', 'servicios.cancelar', { estado: 3 }, [{ pagada: 2 }]],
    [false, 'admin', 'servicios.cancelar', { estado: 8 }, [{ idDetalleFactura: 4 }]],
    [false, 'admin', 'servicios.cancelar', {}, [quote(0)]],
    [false, 'admin', 'servicios.cancelar', {}, , { user: { denied: ['servicios.cancelar'] } }],
    [false, 'conductor', 'servicios.cancelar', {}, [drivenBy()]],
    [true, 'cliente', 'servicios.aceptarOferta', { ofertas: [{ idreg: 1, idServicio: 70, fecha: '' }] }],
    [false, 'cliente', 'servicios.aceptarOferta'],
    [true, 'cliente', 'servicios.modificar', { estado: 3 }],
    [false, 'cliente', 'servicios.modificar', { estado: 4 }],
    [true, 'operador', 'servicios.modificar', { estado: 1 }],
    [false, 'operador', 'servicios.modificar', { estado: 2 }],
    [true, 'cliente', 'servicios.tracking', { estado: 5 }],
    [false, 'cliente', 'servicios.tracking', { estado: 4 }],
    [false, 'cliente', 'servicios.tracking', { estado: 8 }],
    [false, 'cliente', 'servicios.tracking', { estado: 3 }, [{ estado: 3 }, { estado: 9 }]],
    [true, 'cliente', 'servicios.pagar', { estado: 8 }, [paidByApp]],
    [false, 'cliente', 'servicios.pagar', { estado: 8, ...later }, [paidByApp]],
    [true, 'conductor', 'servicios.pagarPorApp', { estado: 8 }, [{ ...paidByApp, ...drivenBy() }]],
    [
      false,
      'admin',
      'servicios.pagarPorApp',
      { estado: 8 },
      [paidByApp],
      { settings: { payments: { notificarPagoPorApp: true } } },
    ],
    [true, 'conductor', 'servicios.edit.destino', { estado: 7 }, [drivenBy()]],
    [false, 'colaborador', 'servicios.edit.destino', { estado: 7 }, [drivenBy()]],
    [true, 'admin', 'servicios.enviarOfertas'],
    [false, 'admin', 'servicios.enviarOfertas', { tipo: 2 }],
    [false, 'admin', 'servicios.cambiarTipo'],
    [true, 'admin', 'servicios.cambiarTipo', { tipo: 2 }],
    [true, 'admin', 'servicios.presupuestar', {}, [{ tipoImporte: 4 }]],
    [false, 'admin', 'servicios.presupuestar', {}, [quote(0)]],
    [false, 'admin', 'servicios.presupuestar', {}, [quote(2)]],
    [true, 'admin', 'servicios.presupuestar', {}, [quote(3)]],
    [true, 'admin', 'servicios.presupuestar', {}, [quote(4)]],
    [true, 'admin', 'presupuestos.emitir', {}, [quote(0)]],
    [false, 'operador', 'presupuestos.emitir', {}, [quote(0)]],
    [true, 'cliente', 'presupuestos.verPresupuesto', {}, [quote(1)]],
    [false, 'super', 'servicios.archivar', { estado: 8 }],
    // Where several fleets drive, the client's own cancels.
    [true, 'admin', 'servicios.cancelar', shared, [{}, { colaboraciones: [handedBy(1)] }]],
    [false, 'admin', 'servicios.cancelar', shared, [{ colaboraciones: [handedBy(2)] }, {}]],
    // ... and changes it as a whole.
    [false, 'admin', 'servicios.modificar', shared, [{ colaboraciones: [handedBy(2)] }, {}]],
    [
      false,
      'admin',
      'servicios.cambiarTipo',
      { ...shared, tipo: 2 },
      [{ colaboraciones: [handedBy(2)] }, {}],
    ],
    [true, 'admin', 'servicios.cambiarTipo', { ...shared, tipo: 2 }],
    // A hotel calls off the taxi that it has ordered, as a client would.
    [true, 'colaborador', 'servicios.cancelar', { idCreador: 50 }],
    [false, 'colaborador', 'servicios.cancelar', { idCreador: 51 }, [drivenBy()]],
    [false, 'colaborador', 'servicios.cancelar', { idCreador: 50, estado: 6 }],
    [false, 'super', 'constructor'],
  ];
  // Title and row go in as a pair: `%s` takes the title, and the callback skips it. `as const`
  // keeps the pair a tuple, so that the row keeps its type.
  it.each(cases.map((one) => [say(one), one] as const))(
    '%s',
    (_, [may, role, action, trip, vehicles, more]) => {
      // Built inside the test, anew for each row. The times in the rows are older: `inMinutes` is
      // called while the table is built, before the tests run.
      const context = sampleContext(sampleUser(role, more?.user), more?.settings);
      expect(servicioCanAction(context, sampleTrip(trip, ...(vehicles ?? [])), action)).toBe(may);
    },
  );

  // A missing or malformed trip gets a plain false instead of an error, even for the role `super`.
  // `as never` gets values past the compiler that the signature forbids.
  it('asks for a trip', () => {
    const context = sampleContext(sampleUser('super'));
    for (const nothing of [null, undefined, {}, [], 7]) {
      expect(servicioCanAction(context, nothing as never, 'servicios.cancelar')).toBe(false);
    }
  });
});

// The action is asked of the first vehicle in the row; the others stand beside it and can change
// the answer. A driver may take a free vehicle, but not when the second one is already his, unless
// that one is at estado 9.
describe('what may be done with one vehicle', () => {
  // Twenty minutes ahead is inside the half hour in which a driver may be on his way. For
  // `servicios.llegando` the same 20 is refused when the setting says 20 minutes, and allowed
  // without it.
  const soon = { recogida: inMinutes(20) };
  // Twenty-three hours old, one short of the day allowed: a setting of 22 makes it too late, and 0
  // still gives the day. It names no vehicle, and beside a second vehicle the answer is false.
  const paid = { notifications: [{ idNotificationType: 24, created: inMinutes(-23 * 60) }] };
  // A payment that the sample driver may take back while its notification is recent enough.
  // `idPayment` matters: with 9 in place of 1 the same row is refused.
  const cash: Partial<Prestacion> = { ...drivenBy(), estado: 8, pagada: 1, idPayment: 1, importe: 9 };
  // Writes notifications as type, vehicle and hours ago: `[24, 7, 3]` is type 24 for vehicle 7,
  // created 180 minutes ago. Their order in time decides: a 54 after the 24 closes the way for
  // that vehicle, a newer 24 opens it again, and a 54 for vehicle 8 leaves vehicle 7 as it was.
  const told = (...all: [type: number, vehicle: number, hoursAgo: number][]) => ({
    estado: 8,
    notifications: all.map(([idNotificationType, idPrestacion, hours]) => {
      return { idNotificationType, idPrestacion, created: inMinutes(-60 * hours) };
    }),
  });
  // Names just the giving fleet, on which the answer turns: after `from(1)` the admin of fleet 1
  // may not hand the vehicle on again, after `from(2)` he may.
  const from = (idFlotaEmisora: number) => ({ colaboraciones: [{ tipo: 1, idFlotaEmisora }] });

  // Trip and vehicle each have an estado, and they can differ: with the trip at 7 and the vehicle
  // at 2, an admin may still reject and the driver may not. `servicios.anular` is refused for a
  // lone vehicle and allowed with two. A price that its discount uses up, 9 less 9, leaves nothing
  // for `servicios.payment.tpv`, while `servicios.suplementos` stays open. `toString` at the end
  // is an inherited name, like `constructor` above.
  const cases: Case[] = [
    [true, 'admin', 'servicios.confirmar'],
    [false, 'admin', 'servicios.confirmar', { tipo: 4 }],
    [false, 'admin', 'servicios.confirmar', {}, [{ tipoImporte: 4 }]],
    [true, 'admin', 'servicios.confirmar', {}, [quote(2)]],
    [false, 'admin', 'servicios.confirmar', {}, [quote(3)]],
    [false, 'admin', 'servicios.asignar'],
    [true, 'admin', 'servicios.asignar', { estado: 7 }],
    [false, 'conductor', 'servicios.asignar', { estado: 1 }],
    [true, 'conductor', 'servicios.asignarDisponible', { estado: 1 }],
    [false, 'conductor', 'servicios.asignarDisponible', { estado: 1 }, [{ idProveedor: 51 }]],
    [false, 'conductor', 'servicios.asignarDisponible', { estado: 1 }, [{ estado: 9 }, {}]],
    [false, 'conductor', 'servicios.asignarDisponible', { estado: 1 }, [{}, drivenBy()]],
    [true, 'conductor', 'servicios.asignarDisponible', { estado: 1 }, [{}, { ...drivenBy(), estado: 9 }]],
    [true, 'admin', 'servicios.desasignar', { estado: 3 }],
    [false, 'admin', 'servicios.desasignar', { estado: 4 }],
    [true, 'conductor', 'servicios.aceptar', { estado: 2 }, [drivenBy()]],
    [false, 'conductor', 'servicios.aceptar', { estado: 2 }, [drivenBy(51, 6)]],
    [true, 'conductor', 'servicios.rechazar', { estado: 2 }, [drivenBy()]],
    [false, 'conductor', 'servicios.rechazar', { estado: 7 }, [{ ...drivenBy(), estado: 2 }]],
    [true, 'admin', 'servicios.rechazar', { estado: 7 }, [{ estado: 2 }]],
    [false, 'admin', 'servicios.anular', { estado: 3 }],
    [true, 'admin', 'servicios.anular', { estado: 3 }, [{}, {}]],
    // Half an hour before, unless the vehicle's fleet says otherwise.
    [true, 'conductor', 'servicios.enCamino', { ...soon, estado: 3 }, [drivenBy()]],
    [false, 'conductor', 'servicios.enCamino', { estado: 3 }, [drivenBy()]],
    [
      true,
      'conductor',
      'servicios.enCamino',
      { estado: 3 },
      [
        {
          ...drivenBy(),
          vehiculo: { empresa: { flota: { flotasConfig: { minutosUmbralMostrarEnCamino: '121' } } } },
        },
      ],
    ],
    [
      false,
      'admin',
      'servicios.llegando',
      { ...soon, estado: 4 },
      ,
      { settings: { tracking: { preTracking: { llegando: { minutos: 20 } } } } },
    ],
    [true, 'admin', 'servicios.llegando', { ...soon, estado: 4 }],
    [true, 'conductor', 'servicios.esperando', { estado: 5 }, [drivenBy()]],
    [true, 'conductor', 'servicios.iniciar', { estado: 6 }, [drivenBy()]],
    [false, 'conductor', 'servicios.iniciar', { estado: 6 }, [{ ...drivenBy(), ...quote(1) }]],
    [true, 'colaborador', 'servicios.finalizar', { estado: 7 }, [drivenBy()]],
    [true, 'admin', 'servicios.payment.tpv', { estado: 8 }, [{ importe: 9 }]],
    [false, 'admin', 'servicios.payment.tpv', { estado: 8 }, [{ importe: 9, pagada: 2 }]],
    [false, 'admin', 'servicios.payment.tpv', { estado: 8, ...later }, [{ importe: 9 }]],
    [true, 'admin', 'servicios.payment.tpv', { estado: 8, ...later }, [{ importe: 9, cargoPasajero: 1 }]],
    [false, 'admin', 'servicios.payment.tpv', { estado: 8 }, [{ importe: 9, descuento: 9 }]],
    [true, 'admin', 'servicios.suplementos', { estado: 8 }, [{ importe: 9, descuento: 9 }]],
    [true, 'admin', 'servicios.suplementos', { estado: 8 }, [{ importe: 9 }]],
    [false, 'admin', 'servicios.suplementos', { estado: 9 }, [{ importe: 9 }]],
    [true, 'cliente', 'servicios.valorar', { estado: 8 }],
    [false, 'cliente', 'servicios.valorar', { estado: 9 }],
    [false, 'cliente', 'servicios.valorar', { estado: 8 }, [{ valoracionVehiculo: 4 }]],
    // A day to give a cash payment back, also where the setting says 0.
    [
      true,
      'conductor',
      'servicios.anularPagoConductor',
      { ...paid, estado: 8 },
      [cash],
      { settings: { booking: { horasUmbralAnularPago: 0 } } },
    ],
    [
      false,
      'conductor',
      'servicios.anularPagoConductor',
      { ...paid, estado: 8 },
      [cash],
      { settings: { booking: { horasUmbralAnularPago: 22 } } },
    ],
    [
      false,
      'conductor',
      'servicios.anularPagoConductor',
      { ...paid, estado: 8 },
      [{ ...cash, idPayment: 9 }],
    ],
    [false, 'conductor', 'servicios.anularPagoConductor', { ...paid, estado: 8 }, [cash, { estado: 8 }]],
    // Once for each payment, vehicle by vehicle.
    [true, 'conductor', 'servicios.anularPagoConductor', told([24, 7, 3], [54, 8, 2]), [cash, { estado: 8 }]],
    [
      false,
      'conductor',
      'servicios.anularPagoConductor',
      told([24, 7, 3], [54, 7, 2]),
      [cash, { estado: 8 }],
    ],
    [true, 'conductor', 'servicios.anularPagoConductor', told([24, 7, 3], [54, 7, 2], [24, 7, 1]), [cash]],
    [true, 'admin', 'servicios.cancelarProcesoPago', { estado: 8 }, [{ pagada: 2 }]],
    [true, 'conductor', 'servicios.imprimirTicket', { estado: 8 }, [cash]],
    [false, 'conductor', 'servicios.imprimirTicket', { estado: 8, cliente: company }, [cash]],
    // A fleet hands on what is its own, and not twice in a row; giving up may be repeated.
    [true, 'admin', 'servicios.derivar', { estado: 1 }],
    [false, 'admin', 'servicios.derivar', { estado: 0 }],
    [true, 'admin', 'servicios.derivar', { estado: 0, cliente: { ...company, idReferido: 1 } }],
    [false, 'admin', 'servicios.derivar', { estado: 1 }, [from(1)]],
    [true, 'admin', 'servicios.derivar', { estado: 1 }, [from(2)]],
    [false, 'admin', 'servicios.derivar', { estado: 1 }, [{ liberada: true }]],
    [true, 'admin', 'servicios.liberar', { estado: 1 }, [{ liberada: true }]],
    [false, 'super', 'servicios.liberar', { estado: 1 }],
    // Of two vehicles with two fleets each office has its own.
    [
      false,
      'admin',
      'servicios.asignar',
      { estado: 1, flotasAsignadas: [{ idFlota: 1, idPrestacion: 8 }] },
      [{}, {}],
    ],
    [
      true,
      'admin',
      'servicios.asignar',
      { estado: 1, flotasAsignadas: [{ idFlota: 1, idPrestacion: 7 }] },
      [{}, {}],
    ],
    [false, 'super', 'toString'],
  ];
  it.each(cases.map((one) => [say(one), one] as const))(
    '%s',
    (_, [may, role, action, trip, vehicles, more]) => {
      const context = sampleContext(sampleUser(role, more?.user), more?.settings);
      const servicio = sampleTrip(trip, ...(vehicles ?? []));
      // The vehicle is taken out of the very trip that is passed along, so that the two belong
      // together.
      expect(prestacionCanAction(context, servicio, servicio.prestaciones![0], action)).toBe(may);
    },
  );
});

// In these rows the words build on one another: `asignado` comes with `editable`, and `editable`
// with `involved`.
describe('who has to do with a trip', () => {
  // Gives the trip to fleet 2, which leaves an admin of fleet 1 out of it. Further facts bring him
  // back as `involved`: estado 0, having created the trip, or a client whose `idReferido` is his
  // fleet.
  const other = { flotasAsignadas: [{ idFlota: 2, idPrestacion: 7 }], estado: 1 };
  // The answer comes first, empty where nothing holds. Rows with `denied` show a permission taking
  // away what the role alone would give: a driver finds the sample trip `involved editable`, and
  // has nothing to do with it without `servicios.verPendientesAsignar`.
  const cases: [
    answer: string,
    role: RoleName,
    trip?: Partial<Servicio>,
    vehicle?: Partial<Prestacion>,
    user?: UserOptions,
  ][] = [
    ['involved editable asignado', 'cliente'],
    ['', 'cliente', { idCliente: 501, cliente: { idUser: 6 } }],
    [
      'involved editable asignado',
      'cliente',
      { idCliente: 501, cliente: { idUser: 6, idEmpresa: 9 } },
      {},
      { clientes: [{ idreg: 1, idEmpresa: 9, esAdminEmpresa: 1 }] },
    ],
    ['', 'colaborador'],
    ['involved', 'colaborador', { idCreador: 50 }],
    ['involved editable asignado', 'colaborador', {}, drivenBy()],
    ['involved editable', 'conductor'],
    ['', 'conductor', {}, {}, { denied: ['servicios.verPendientesAsignar'] }],
    ['', 'conductor', { estado: 3 }, {}, { denied: ['servicios.verAsignadosOtrosConductores'] }],
    [
      '',
      'conductor',
      {},
      { requisitosVehiculo: { adaptado: true } },
      { denied: ['servicios.autoAsignarSinCoincidirRequisitos'] },
    ],
    ['involved', 'conductor', { ...other, estado: 0 }],
    ['involved editable', 'admin'],
    ['', 'admin', other],
    ['involved', 'admin', { ...other, estado: 0 }],
    ['involved', 'admin', { ...other, idCreador: 50 }],
    ['involved', 'admin', { ...other, cliente: { idUser: 6, idReferido: 1 } }],
    // Whoever handed it on sees it, and leaves it to the other fleet.
    ['involved', 'admin', other, { colaboraciones: [handedBy(1)] }],
    ['involved editable', 'admin', other, drivenBy(51, 6)],
    ['involved editable asignado', 'admin', other, drivenBy(50, 5, 2)],
    ['involved editable asignado', 'super'],
    ['', 'super', {}, {}, { denied: ['areas.accesoGlobal'] }],
    ['involved editable', 'supervisor', {}, drivenBy()],
    ['', 'operador', other],
  ];
  it.each(cases)('%s: %s %j %j %j', (answer, role, trip, vehicle = {}, user = {}) => {
    // The vehicles are taken off the trip, so that it can be asked about in two ways: with its
    // vehicles put back, and without them but with one vehicle beside it.
    const { prestaciones, ...servicio } = sampleTrip(trip, vehicle);
    // Turns the result into the words of the table: a true `isEditable` loses its first two
    // letters and becomes `editable`. The words keep the order of the object's keys, so another
    // order there would fail the rows with more than one word.
    const words = (found: ReturnType<typeof isUserInvolved>) =>
      Object.entries(found)
        .flatMap(([name, holds]) => (holds ? [name.slice(2).toLowerCase()] : []))
        .join(' ');
    expect(words(isUserInvolved(sampleUser(role, user), { ...servicio, prestaciones }))).toBe(answer);
    // A row of the list stands for the vehicles that its trip no longer brings along.
    expect(words(isUserInvolved(sampleUser(role, user), servicio, prestaciones![0]))).toBe(answer);
  });
});
