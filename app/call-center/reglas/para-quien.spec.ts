/*
 * Checks for whom a booking is made, by running resolveReservarInitialization against a fake
 * back-end that records each question. A table of cases gives the session, the answers, the
 * questions expected and the client that should come out. A separate test covers the passenger and
 * the telephone number.
 */
import type { InteractionSession } from '@app/interactions/interaction.model';
import type { Persona } from '@app/personas/persona.model';
import { type LookUps, resolveReservarInitialization } from './para-quien';

const cliente = (idreg: number, more = {}) => ({ idreg, ...more });
/**
 * The links by which a client belongs to fleets: ofFleet(9) gives { referido: { flotas: [{ idreg:
 * 9 }] } }.
 */
const ofFleet = (...ids: number[]) => ({ referido: { flotas: ids.map((idreg) => ({ idreg })) } });

/** Answers by what is asked; whoever isn't named is found by nobody. */
function backEnd(answers: { clientes?: object[]; chosen?: object; fails?: boolean } = {}) {
  // Holds the questions in the order in which they were asked, so a lookup too many fails a case
  // just as a missing one does.
  const asked: unknown[] = [];
  const answer = async (question: unknown[], value: unknown) => {
    // Recorded before the error is thrown, so that a failed lookup still shows among the
    // questions.
    asked.push(question);
    if (answers.fails) throw new Error('away');
    return value as never;
  };
  const lookUps: LookUps = {
    // The passenger comes without idCliente, and with a number other than the session's, so that a
    // test can tell which of the two was used.
    persona: (id) => answer(['persona', id], { idreg: id, nombre: 'Núria', telefono: '655' }),
    cliente: (id) => answer(['cliente', id], cliente(id)),
    // The third part of a clause is its value, so a user 7 is recorded as 7 and a company 8 as 8,
    // without the field that was searched.
    clientes: (clause, idFlota) =>
      answer(['clientes', (clause as unknown[])[2], idFlota], answers.clientes ?? []),
    // Bypasses answer, so choosing never fails here; without a chosen client it answers undefined,
    // as for an operator who picks none.
    choose: async (_clause, { idUser }) => {
      asked.push(['choose', idUser]);
      return answers.chosen as never;
    },
    failed: () => void asked.push('said'),
  };
  return { asked, lookUps };
}

/**
 * "no form" means that nothing was resolved and no booking opens, while undefined means a booking
 * that opens without a client.
 */
type Case = [
  name: string,
  session: Partial<InteractionSession> | undefined,
  answers: Parameters<typeof backEnd>[0],
  asked: unknown[],
  idCliente: number | undefined | 'no form',
];
/**
 * The session carries its data as JSON text, so the cases go through the real parsing.
 */
const calling = (whoIsCalling: object) => JSON.stringify({ whoIsCalling });

/**
 * The cases follow the order of the rules: the passenger's client, the user's clients, those that
 * came with the call, then a search by company. Where client 1 is named twice, the later copy is
 * deleted, so only client 3 is left and nothing needs to be asked.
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
    'a user without a choice',
    { idUser: 7 },
    {},
    [
      ['clientes', 7, undefined],
      ['choose', 7],
    ],
    'no form',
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
    // Keeps the two kinds of undefined apart: no result at all, and a result without a client.
    expect(found ? found.cliente?.idreg : 'no form').toBe(idCliente);
    expect(asked).toEqual(expected);
  });

  it('takes the passenger that was chosen as they are, and looks up the others', async () => {
    const { asked, lookUps } = backEnd();
    // null says that it is settled that this passenger has no client; only undefined would cause a
    // lookup.
    const persona = { idreg: 3, nombre: 'Pau', idCliente: null } as unknown as Persona;
    expect((await resolveReservarInitialization({ tipo: 1, persona }, lookUps))?.persona).toBe(persona);
    expect(asked).toEqual([]);
    // Only an id is known, so passenger 4 is looked up, and the number 655 found there goes before
    // the 600 of the session's user.
    const session = { idPersona: 4, user: { telefono: '600' } } as InteractionSession;
    const found = await resolveReservarInitialization({ tipo: 2, interactionSession: session }, lookUps);
    expect([found?.persona?.nombre, found?.telefono, found?.tipo]).toEqual(['Núria', '655', 2]);
  });
});
