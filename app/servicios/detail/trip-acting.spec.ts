/*
 * Checks how TripActions runs one action at a time, bills a trip after payment or on demand, and
 * carries the changes TripEdits makes. The first and last tests share one trip, one mocked service
 * and one TripActions, so each must leave them free for the next. The billing test builds its own
 * service, whose answers differ just enough to tell which trip was billed.
 */
import type { ActionHost } from '../actions/run';
import { sampleContext, sampleTrip, sampleUser } from '../testing';
import type { Servicio } from '../servicio.model';
import { TripActions } from './trip-acting';
import { TripEdits } from './trip-edits';

describe('a trip is acted on', () => {
  const trip = sampleTrip({ estado: 9, tipo: 2 });
  const tellFailure = vi.fn();
  // Answers with the trip as changed and records its calls, which the last test reads.
  const servicioDoAction = vi.fn(async (_action: string, changes: object) => ({ ...trip, ...changes }));
  const servicios = {
    busy: new Set<unknown>(),
    user: { isSuper: true },
    tellFailure,
    servicioDoAction,
    // Chooses the first button offered, so the values expected in the last test depend on the
    // order of the choices.
    showActionSheet: async (buttons: { text: string; handler: () => unknown }[]) => buttons[0].handler(),
  } as unknown as ActionHost['servicios'];
  const actions = new TripActions(
    () => trip,
    { servicios, dialogs: {} as ActionHost['dialogs'] },
    (act) => act(),
    async () => undefined,
  );

  it('in one way at a time, and a failure leaves its buttons free', async () => {
    // Keeps the first action pending until the test calls finish, so that a second one can be
    // tried meanwhile.
    let finish!: (answer: typeof trip) => void;
    const first = actions.run('servicios.cancelar', () => new Promise((resolve) => (finish = resolve)));
    // Read before anything is awaited: run has to mark itself busy at once, not in a later turn.
    expect([actions.isBusy, actions.loading]).toEqual([true, 'servicios.cancelar']);
    expect(await actions.run('servicios.pagar', async () => trip)).toBe(false);
    finish(trip);
    expect([await first, actions.isBusy]).toEqual([trip, false]);

    // A rejected action resolves to false instead of throwing, is told once, and releases the busy
    // state.
    expect(await actions.run('a', () => Promise.reject(new Error('x')))).toBe(false);
    expect([actions.isBusy, tellFailure.mock.calls.length]).toEqual([false, 1]);
  });

  it('and billed as it is paid, also while the screen is still reading it again', async () => {
    const empresa = { facturarAutomaticamente: 1, periodoFacturacion: 0 };
    const cliente = { idreg: 500, idEmpresa: 30, empresa } as Servicio['cliente'];
    // Two trips alike but for pagada: 0 for the one on screen, 1 for the one that the payment
    // answers with.
    const [shown, paid] = [0, 1].map((pagada) => sampleTrip({ estado: 8, cliente }, { importe: 20, pagada }));
    const facturarServicioAutomaticamente = vi.fn();
    const office = {
      busy: new Set<unknown>(),
      user: { canFacturar: true },
      clone: structuredClone,
      showAlert: async () => true,
      // Still gives the unpaid trip, so billing the paid one proves that the payment's own answer
      // was used.
      getServicio: async () => shown,
      prestacionCanAction: () => true,
      prestacionDoAction: async () => paid,
      context: () => sampleContext(sampleUser('admin')),
      injector: { get: () => ({ facturarServicioAutomaticamente }) },
    } as unknown as ActionHost['servicios'];
    const host = { servicios: office, dialogs: {} as ActionHost['dialogs'] };
    const acting = new TripActions(
      () => shown,
      host,
      (act) => act(),
      async () => undefined,
    );
    await acting.prestacionDoAction('servicios.payment.efectivo', shown.prestaciones![0]);
    expect(facturarServicioAutomaticamente).toHaveBeenLastCalledWith(paid);
    // By its button it is billed as it is by now: the client's VAT may be another.
    const now = sampleTrip({ estado: 8, cliente }, { importe: 21 });
    // The host holds this same object, so acting reads the new trip, with importe 21 instead of
    // 20, from here on.
    office.getServicio = async () => now;
    await acting.serviceDoAction('facturas.facturarServicio');
    expect(facturarServicioAutomaticamente).toHaveBeenLastCalledWith(now);
  });

  it('to correct its kind and its state, with that alone', async () => {
    const edits = new TripEdits(servicios, () => trip, actions);
    await edits.cambiarTipoServicio();
    expect(await edits.cambiarEstadoServicio()).toBe(true);
    // Compares the whole list of calls: each edit sends the idreg and its one changed field, and
    // nothing else was sent before.
    expect(servicioDoAction.mock.calls).toEqual([
      ['servicios.cambiarTipo', { idreg: 70, tipo: 4 }],
      ['servicios.edit.estado', { idreg: 70, estado: 0 }],
    ]);
  });
});
