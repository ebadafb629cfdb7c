/*
 * Checks for whom a booking is opened, by running resolveReservarInitialization against lookups
 * that answer from memory. The fake back-end writes down its questions in order, so the cases fix
 * both the result and what was asked on the way to it, including that nothing was asked. A table
 * covers the choice of the client; the tests after it cover passenger, telephone number and
 * failure.
 */
import type { InteractionSession } from '@app/interactions/interaction.model';
import type { Persona } from '@app/personas/persona.model';
import { type LookUps, resolveReservarInitialization } from './for-whom';

const cliente = (idreg: number, more = {}) => ({ idreg, ...more });
/**
 * The links of a client to fleets, nested as candidatesOf reads them from a caller.
 */
const ofFleet = (...ids: number[]) => ({ referido: { flotas: ids.map((idreg) => ({ idreg })) } });

/** Answers by what is asked; whoever isn't named is found by nobody. */
function backEnd(answers: { clientes?: object[]; chosen?: object; fails?: boolean } = {}) {
  // Compared as a whole later, so an additional question or another order fails a case.
  const asked: unknown[] = [];
  const answer = async (question: unknown[], value: unknown) => {
    // Noted before the failure is thrown, so that a lookup that fails still shows up, followed by
    // "said".
    asked.push(question);
    if (answers.fails) throw new Error('away');
    return value as never;
  };
  const lookUps: LookUps = {
    persona: (id) => answer(['persona', id], { idreg: id, nombre: 'Núria', telefono: '655' }),
    cliente: (id) => answer(['cliente', id], cliente(id)),
    // Of a clause such as ['idUser', '=', 7] the value 7 is kept. The field isn't, so a search by
    // user and one by company look alike in the record.
    clientes: (clause, idFlota) =>
      answer(['clientes', (clause as unknown[])[2], idFlota], answers.clientes ?? []),
    // Doesn't go through answer: the dialog still replies when the back-end is set to fail.
    // Without a chosen client it resolves to undefined, as if the operator had cancelled.
    choose: async (_clause, { idUser }) => {
      asked.push(['choose', idUser]);
      return answers.chosen as never;
    },
    failed: () => void asked.push('said'),
  };
  return { asked, lookUps };
}

/**
 * In the last place, undefined means that the form opens without a client, and 'no form' that
 * nothing is opened at all.
 */
type Case = [
  name: string,
  session: Partial<InteractionSession> | undefined,
  answers: Parameters<typeof backEnd>[0],
  asked: unknown[],
  idCliente: number | undefined | 'no form',
];
/**
 * The data of a session is stored as JSON text, so the caller has to pass through the parser here
 * too.
 */
const calling = (whoIsCalling: object) => JSON.stringify({ whoIsCalling });

/**
 * Neighbouring cases differ in one decisive detail. With no clients found, role 6 still leads to
 * the dialog, while role 7 goes on without a client. Deleted clients go before counting, so of 1
 * and 2 with 1 deleted, 2 is taken unasked. A company that lists client 1 twice, deleted the
 * second time, keeps the later entry, which leaves 3 alone. Where Pau calls from the number of
 * Inés, her account is dropped and nothing is asked; where both are Inés, it is searched.
 */
const CASES: Case[] = [
  ['nobody', undefined, {}, [], undefined],
  [
    'a caller who travels for a client',
    { data: calling({ persona: { idCliente: 5 } }) },
    {},
    [['cliente', 5]],
    5,
  ],
  ['a user with one client', { idUser: 7, idFlota: 4 }, { clientes: [cliente(1)] }, [['clientes', 7, 4]], 1],
  [
    'a user with one client that is left',
    { idUser: 7 },
    { clientes: [cliente(1, { deleted: '2026-01-01' }), cliente(2)] },
    [['clientes', 7, undefined]],
    2,
  ],
  [
    'a user with two, one of whom is chosen',
    { idUser: 7 },
    { clientes: [cliente(1), cliente(2)], chosen: cliente(2) },
    [
      ['clientes', 7, undefined],
      ['choose', 7],
    ],
    2,
  ],
  [
    'a user with two, none of whom is chosen',
    { idUser: 7 },
    { clientes: [cliente(1), cliente(2)] },
    [
      ['clientes', 7, undefined],
      ['choose', 7],
    ],
    'no form',
  ],
  [
    'a client of other fleets, who is asked for',
    { idUser: 7, user: { idreg: 7, idAbstractRole: 6 } },
    {},
    [
      ['clientes', 7, undefined],
      ['choose', 7],
    ],
    'no form',
  ],
  [
    'a driver, who is no client',
    { idUser: 7, user: { idreg: 7, idAbstractRole: 7 } },
    {},
    [['clientes', 7, undefined]],
    undefined,
  ],
  [
    'a colleague on the telephone',
    { data: calling({ esCliente: false, user: { idreg: 7 } }) },
    {},
    [['clientes', 7, undefined]],
    undefined,
  ],
  [
    "a passenger without client who has the number of somebody's account",
    {
      idUser: 7,
      data: calling({
        idUser: 7,
        esCliente: true,
        user: { idreg: 7, nombre: 'Inés', clientes: [cliente(1)] },
        persona: { idreg: 3, nombre: 'Pau', idCliente: null },
      }),
    },
    { clientes: [cliente(1)] },
    [],
    undefined,
  ],
  [
    'the same as a passenger and with an account',
    {
      idUser: 7,
      data: calling({
        idUser: 7,
        esCliente: true,
        user: { idreg: 7, nombre: 'Inés', clientes: [cliente(1)] },
        persona: { idreg: 3, nombre: 'Inés', idCliente: null },
      }),
    },
    { clientes: [cliente(1)] },
    [['clientes', 7, undefined]],
    1,
  ],
  [
    'a known user while the server is away',
    { idUser: 7 },
    { fails: true },
    [['clientes', 7, undefined], 'said'],
    'no form',
  ],
  [
    'a company of which one client came with this fleet',
    {
      idFlota: 4,
      data: calling({ empresa: { clientes: [cliente(1, ofFleet(9)), cliente(2, ofFleet(4))] } }),
    },
    {},
    [],
    2,
  ],
  [
    'a company with one client that is left',
    { data: calling({ empresa: { clientes: [cliente(1), cliente(1, { deleted: '2026' }), cliente(3)] } }) },
    {},
    [],
    3,
  ],
  [
    'a conversation of a company',
    { idEmpresa: 8 },
    { clientes: [cliente(6)] },
    [['clientes', 8, undefined]],
    6,
  ],
  [
    'a company with several',
    { idEmpresa: 8 },
    { clientes: [cliente(6), cliente(7)] },
    [['clientes', 8, undefined]],
    undefined,
  ],
  ['data that nobody can read', { data: '{"whoIs' }, {}, [], undefined],
];

describe('for whom one books from a conversation', () => {
  it.each(CASES)('%s', async (_name, session, answers, expected, idCliente) => {
    const { asked, lookUps } = backEnd(answers);
    const request = { tipo: 1, interactionSession: session as InteractionSession | undefined };
    const found = await resolveReservarInitialization(request, lookUps);
    // The two outcomes have to be told apart first, because found?.cliente would be undefined for
    // both.
    expect(found ? found.cliente?.idreg : 'no form').toBe(idCliente);
    expect(asked).toEqual(expected);
  });

  it('takes the passenger that was chosen as they are, and looks up the others', async () => {
    const { asked, lookUps } = backEnd();
    const persona = { idreg: 3, nombre: 'Pau', idCliente: null } as unknown as Persona;
    // Identity, not equality: an idCliente of null already counts as known, so the object is
    // passed on without a lookup. With neither session nor caller, no client is searched either.
    expect((await resolveReservarInitialization({ tipo: 1, persona }, lookUps))?.persona).toBe(persona);
    expect(asked).toEqual([]);
    // A session that has just the id makes the resolver fetch the passenger, whose 655 then goes
    // before the 600 of the session's user.
    const session = { idPersona: 4, user: { telefono: '600' } } as InteractionSession;
    const found = await resolveReservarInitialization({ tipo: 2, interactionSession: session }, lookUps);
    expect([found?.persona?.nombre, found?.telefono, found?.tipo]).toEqual(['Núria', '655', 2]);
  });

  // A number on record wins over the one in the conversation. The latter loses its country prefix
  // and spaces, so "+34 600 111 222" becomes "600111222".
  it.each([
    ['a call', { data: { callerNumber: '+34 600 111 222' } }, '600111222'],
    ['a chat with a number', { externalId: '34600111222@s.whatsapp.net' }, '600111222'],
    ['a chat without one', { externalId: '5581', providerType: 3 }, undefined],
    [
      'somebody whose number is known',
      { externalId: '34600111222@s.whatsapp.net', user: { telefono: '655' } },
      '655',
    ],
  ])('calls back %s', async (_name, session, telefono) => {
    const request = { tipo: 1, interactionSession: session as InteractionSession };
    expect((await resolveReservarInitialization(request, backEnd().lookUps))?.telefono).toBe(telefono);
  });

  // The search finds no client, and for role 7 that is an answer rather than a cancelled choice,
  // so the form opens. The passenger is then built from the user's name.
  it('has drivers travel under their name, with the number from which they call', async () => {
    const user = { idreg: 7, idAbstractRole: 7, nombre: 'Marc', apellidos: 'Gil' };
    const session = { idUser: 7, user, data: { callerNumber: '600111222' } } as unknown as InteractionSession;
    const found = await resolveReservarInitialization(
      { tipo: 1, interactionSession: session },
      backEnd().lookUps,
    );
    // The user's idreg must not appear: it numbers a user, not a passenger.
    expect(found?.persona).toEqual({ nombre: 'Marc', apellidos: 'Gil', telefono: '600111222' });
  });

  it('knows whoever calls without a conversation by what was found out about them', async () => {
    const { asked, lookUps } = backEnd();
    const persona = { idreg: 4, nombre: 'Núria', idCliente: 5 };
    // Given as a plain object where the next test gives a promise; the resolver awaits it and so
    // takes both.
    const request = { tipo: 1, telefono: '0034600111222', whoIsCalling: { persona } };
    const found = await resolveReservarInitialization(request, lookUps);
    // The passenger comes with idCliente 5, which spares the lookup of the person and leaves that
    // of the client.
    expect([found?.persona, found?.cliente?.idreg, found?.telefono]).toEqual([persona, 5, '600111222']);
    expect(asked).toEqual([['cliente', 5]]);
  });

  it('takes nobody for a stranger who could not be looked up', async () => {
    const { asked, lookUps } = backEnd();
    // Rejects once awaited, which stands for a caller lookup that failed before the booking was
    // asked for.
    const request = { tipo: 1, telefono: '600111222', whoIsCalling: Promise.reject(new Error('away')) };
    expect(await resolveReservarInitialization(request, lookUps)).toBeUndefined();
    // The failure is told once and nothing else is asked, although the number alone would have
    // been enough to open a form.
    expect(asked).toEqual(['said']);
  });
});
