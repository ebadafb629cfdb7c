import { pause } from '@core/util/pause';
import {
  InteractionError,
  type InteractionMessage,
  InteractionProviderType,
  type InteractionSession,
} from '../interaction.model';
import type { VoiceIpCallStep } from '../exchange.model';
import { clockText, elapsedSince, untilNextTick } from './call-clock';
import { formatVoiceIpEvent, isCallInProgress, isRinging, laterState, lineOf } from './call-story';
import { isSameText, Outbox } from './outbox';
import { closingData, isChannelOn, outgoingText } from './outgoing';
import { providerChange, TELEGRAM_WORDS, WHATSAPP_WORDS } from './provider-state';

const { WhatsApp, VoiceIp } = InteractionProviderType;
const told = (type: string, values: Partial<VoiceIpCallStep> = {}) => ({
  gatewayKey: 'g',
  serverId: 's',
  observedAt: 1,
  event: { callId: 'c', type, ...values } as VoiceIpCallStep,
});
const message = (values: object) => ({ idreg: 1, kind: 1, ...values }) as InteractionMessage;
/**
 * The step travels as JSON text in `data`, while `body` repeats its type. The case with the broken
 * data '{' below shows that the type alone is enough to find the words.
 */
const step = (type: string) => message({ kind: 9, body: type, data: JSON.stringify(told(type)) });

describe('the story of a call in one line', () => {
  const queue = { name: '', number: '10' };
  const anna = { memberKey: 'm1', memberName: 'Anna-Puig' };
  // The queue has an empty name, so its number 10 stands in. A missing position or count leaves
  // its part out, but a wait of 0 seconds is still told, so a plain truth test on the value would
  // break that row. A type without words comes out as it is.
  it.each<[string, Partial<VoiceIpCallStep>, string]>([
    ['agentOfferStarted', { queue, ...anna }, 'Trucada oferta a Anna-Puig · cua 10'],
    ['callQueued', { queue, position: 1, waitingCount: 2 }, 'Trucada en cua 10 · posició 1 · 2 en espera'],
    ['callQueued', { queue }, 'Trucada en cua 10'],
    ['callQueued', {}, 'Trucada entrant en cua'],
    ['agentConnected', { ...anna, waitSeconds: 0 }, 'Anna-Puig ha atès la trucada · espera 0s'],
    ['dialStarted', {}, 'dialStarted'],
  ])('%s %j', (type, values, expected) => expect(formatVoiceIpEvent(told(type, values))).toBe(expected));

  it('says what has no words of its own', () => {
    const nameOf = (kind: string) => `<${kind}>`;
    // A voice message without a body takes the name of its kind. 'constructor' is here because a
    // lookup in a plain object would find the inherited member of that name; it has to come out as
    // ordinary text.
    const lines = [
      message({ kind: 4, body: null }),
      message({ kind: 2, body: 'Mireu' }),
      message({ kind: 9, body: 'callAbandoned', data: '{' }),
      message({ body: 'constructor' }),
    ];
    expect(lines.map((one) => lineOf(one, nameOf))).toEqual([
      '<voice>',
      'Mireu',
      'Trucada abandonada',
      'constructor',
    ]);
  });
});

// The last two columns are isRinging and isCallInProgress, in that order. An offered call counts
// as both, a connected one only goes on, and a closing date ends it whatever its last step was.
// The WhatsApp row has the same step as the first one and counts as neither.
it.each([
  [VoiceIp, ['agentOfferStarted'], null, true, true],
  [VoiceIp, ['agentConnected'], null, false, true],
  [VoiceIp, ['callLegEnded'], null, false, false],
  [VoiceIp, ['agentConnected'], '2030-01-01 10:00', false, false],
  [WhatsApp, ['agentOfferStarted'], null, false, false],
])(
  'a session of %d after %j, closed %s, rings: %s, goes on: %s',
  (providerType, steps, closed, rings, on) => {
    const session = { idreg: 1, providerType, closed, interactionMessages: steps.map(step) };
    const shown = session as unknown as InteractionSession;
    expect([isRinging(shown), isCallInProgress(shown)]).toEqual([rings, on]);
  },
);

// The later beginning wins. In the first row .7 is 700 ms and .300 is 300 ms, so reading the
// fractions as whole numbers, 7 against 300, would choose wrongly. With no date at all, the date
// of the message is used.
it.each([
  ['2030-01-01 10:00:00.7', '2030-01-01 10:00:00.300', '2030-01-01 10:00:00.7'],
  ['2030-01-01 10:00:00.7', undefined, '2030-01-01 10:00:00.7'],
  ['2030-01-01 10:00:00.7', '2030-01-01 12:00:00', '2030-01-01 12:00:00'],
  [undefined, undefined, '2030-01-01 11:00:00'],
])('a session that began at %s, and is told again with %s, began at %s', (before, now, expected) => {
  const interactionMessages = [message({ created: '2030-01-01 11:00:00' })];
  const known = before
    ? ({ idreg: 1, created: before, interactionMessages } as InteractionSession)
    : undefined;
  // Messages come along only when the session is not known yet. In the other rows the result must
  // keep those already held, although the news does not mention them.
  const told = { idreg: 1, created: now, ...(!known && { interactionMessages }) } as InteractionSession;
  expect(laterState(known, told)).toEqual({ idreg: 1, created: expected, interactionMessages });
});

it('clocks of many calls tick apart, and never backwards', () => {
  const now = new Date(2030, 0, 1, 11, 0, 0).valueOf();
  // At 11:00:00 these are 59 min 59 s, 1.5 s and minus 9 s old. The half second is cut off, not
  // rounded up, and a beginning that lies in the future shows zero.
  const shown = ['2030-01-01 10:00:01', '2030-01-01 10:59:58.500', '2030-01-01 11:00:09'];
  expect(shown.map((created) => clockText(elapsedSince(created, now)))).toEqual(['59:59', '00:01', '00:00']);
  expect(clockText(3_600_000)).not.toContain(':');
  // At time 0 the waits are 1137, 1274 and 1109 ms: a second plus an offset that depends on the
  // session's idreg, which keeps the clocks from changing at the same moment.
  expect([1, 2, 7].map((idreg) => untilNextTick(0, idreg) - 1000)).toEqual([137, 274, 109]);
});

describe('what an operator writes', () => {
  const session = {
    idreg: 41,
    idFlota: 4,
    providerType: WhatsApp,
    created: '2030-01-01 10:00:00.77',
    interactionMessages: [message({})],
  } as InteractionSession;
  // The token is there to prove that outgoingText picks the person's fields by name; spreading
  // `instant` whole would send it along.
  const instant = { idreg: 8, nombre: 'Anna', token: 'secret' };
  const operator = { instant, proveedor: { idreg: 12 } } as never;

  it('leaves with who wrote it, and without what is only the list’s', () => {
    const sent = outgoingText(session, 'Bon dia', operator);
    expect(sent).toMatchObject({ idreg: 'new', idInteractionSession: 41, idProveedor: 12, body: 'Bon dia' });
    // The exact list of keys is compared because toMatchObject would let `created` and
    // `interactionMessages` slip through unnoticed.
    expect(Object.keys(sent!.interactionSession!)).toEqual(['idreg', 'idFlota', 'providerType']);
    expect(JSON.stringify(sent)).not.toContain('secret');
    expect(outgoingText(session, 'Bon dia', { instant } as never)).toBeUndefined();
  });

  // The session belongs to fleet 4. Without a fleet, or with fleet 9, the answer is true even
  // where the settings say off, since the back-end decides there. For fleet 4 the settings count,
  // as JSON text or as an object, and missing ones mean off.
  it.each([
    [undefined, true],
    [{ idreg: 9, whatsApp: '{"enabled":false}' }, true],
    [{ idreg: 4, whatsApp: '{"enabled":false}' }, false],
    [{ idreg: 4, whatsApp: { enabled: 1 } }, true],
    [{ idreg: 4 }, false],
  ])('may leave for who has the fleet %j: %s', (flota, expected) =>
    expect(isChannelOn(session, { flota })).toBe(expected),
  );

  it('is known again when it arrives without an answer', () => {
    const sent = { body: 'Ok', idProveedor: 12, after: 900 };
    // Only a message above 900 can be the sent one, so 900 itself fails. Another author or another
    // case of the letters fails too.
    const found = [
      { idreg: 901 },
      { idreg: 900 },
      { idreg: 901, idProveedor: 13 },
      { idreg: 901, body: 'ok' },
    ];
    expect(found.map((one) => isSameText(message({ idProveedor: 12, body: 'Ok', ...one }), sent))).toEqual([
      true,
      false,
      false,
      false,
    ]);
  });

  it('closes a session without forgetting its data', () => {
    const data = JSON.stringify({ callerNumber: '655', whoIsCalling: { idUser: 1 } });
    expect(closingData({ ...session, data }, 12)).toBe('{"callerNumber":"655","closedBy":12}');
    // The text 'null' is valid JSON, yet taking fields out of null would throw; each of these
    // inputs has to end up as an empty object.
    for (const nothing of [null, 'null', '{']) {
      expect(closingData({ ...session, data: nothing }, 12)).toBe('{"closedBy":12}');
    }
  });
});

describe('what a chat account reports', () => {
  const qr = { qr: { base64: 'abc' } };
  const provider = (status: string, lastEvent?: object) => ({
    status,
    aiEnabled: true,
    interactionSessions: [],
    lastEvent,
  });
  const code = 'interaction.error';
  // The QR and pairing rows are recognised by the shape of their data, not by the event's name. A
  // snapshot that is pairing replays its last event, which brings back the QR that the status
  // alone lacks. A status without a snapshot changes nothing.
  it.each<[string, unknown, object]>([
    ['requireAction', qr, { isPairing: true, requireQr: qr, requirePairing: undefined }],
    ['notice', { pairingCode: '12' }, { isPairing: true, requirePairing: { pairingCode: '12' } }],
    ['ready', null, { isReady: true, isPairing: false, requireQr: undefined, failed: false }],
    [
      'statusChanged',
      { status: 'disconnected', provider: provider('disconnected') },
      { botActivated: false },
    ],
    [
      'statusChanged',
      { status: 'pairing', provider: provider('pairing', { event: 'requireAction', data: qr }) },
      { isPairing: true, requireQr: qr },
    ],
    ['statusChanged', { status: 'ready' }, {}],
    ['authFailure', { reason: 'x', code: 4 }, { botActivated: false, failed: `${code}.InvalidCredentials` }],
    ['authFailure', { reason: 'x', code: 77 }, { failed: 'Unknown error' }],
    ['closed', { code: 3, data: {} }, { failed: `${code}.NotProviderInstance` }],
  ])('%s %j', (event, data, expected) => {
    const change = providerChange(event as never, data, WHATSAPP_WORDS);
    // toMatchObject({}) would accept any change, so an expected nothing needs the strict
    // comparison.
    if (Object.keys(expected).length) expect(change).toMatchObject(expected);
    else expect(change).toEqual({});
  });

  // The words for the code go first, then the event's own message, then the general ones. Code 77
  // has no words, so 'Flood' gets through; null is no close event and takes the other branch.
  it.each([
    [{ code: 3, data: {} }, `${code}.ProviderDisconnected`],
    [{ code: 77, data: { message: 'Flood' } }, 'Flood'],
    [{ code: 77, data: null }, `${code}.ProviderDisconnected`],
    [null, `${code}.NotProviderInstance`],
  ])('Telegram says why it has closed: %j', (data, failed) =>
    expect(providerChange('closed', data, TELEGRAM_WORDS)).toMatchObject({ failed }),
  );
});

describe('what an operator sends', () => {
  const TIMEOUT = { code: InteractionError.Timeout };
  /** Answers each text when told. */
  const chat = () => {
    const box = new Outbox();
    const waiting: { body: string; answer: (failed?: object) => Promise<void> }[] = [];
    const send = (body: string) =>
      box.send(7, { body, idProveedor: 12 }, (text) => {
        // Without `after`, isSameText refuses every message, and findSent could never recognise
        // this text.
        text.after = 900;
        return new Promise((resolve) => {
          // The pause after the answer lets the loop in Outbox.send go on and hand over the next
          // text before the test looks.
          const answer = async (failed?: object) => {
            resolve(failed);
            await pause(0);
          };
          waiting.push({ body: text.body, answer });
        });
      });
    return { box, waiting, send };
  };

  it('goes out one after the other, in its order', async () => {
    const { box, waiting, send } = chat();
    // The second call finds 'Hola' still out and returns at once; the loop of the first call
    // delivers 'segundo' later.
    const sent = [send('Hola'), send('segundo')];
    expect(waiting.map(({ body }) => body)).toEqual(['Hola']);
    await waiting[0].answer();
    expect(waiting.map(({ body }) => body)).toEqual(['Hola', 'segundo']);
    await waiting[1].answer();
    expect([await Promise.all(sent), box.onTheWay(7), box.drafts.get(7)]).toEqual([
      [undefined, undefined],
      [],
      undefined,
    ]);
  });

  it('goes out once, also when the one before is seen before its answer comes', async () => {
    const { box, waiting, send } = chat();
    void send('Hola');
    // This takes 'Hola' off the list, so the next send delivers 'segundo' itself. When the first
    // loop wakes, it finds 'segundo' already marked as out and stops, which prevents a second
    // delivery.
    box.findSent(7, [message({ idreg: 901, idProveedor: 12, body: 'Hola' })]);
    void send('segundo');
    await waiting[0].answer();
    expect(waiting.map(({ body }) => body)).toEqual(['Hola', 'segundo']);
  });

  it('comes back before what was typed since when it was refused', async () => {
    const { box, waiting, send } = chat();
    // Only the first call reports the refusal; the second has already ended with undefined, though
    // its text returns to the box as well.
    const [refused] = [send('Hola'), send('segundo')];
    box.drafts.set(7, 'ter');
    await waiting[0].answer({ code: 1 });
    expect([(await refused)?.code, box.drafts.get(7), waiting]).toEqual([
      1,
      'Hola\nsegundo\nter',
      [expect.anything()],
    ]);
  });

  it('leaves the box again when it has arrived after all', async () => {
    const { box, waiting, send } = chat();
    void send('Hola');
    // A timeout puts 'Hola' back in the draft and also keeps a lost copy, which findSent can still
    // match. Its four letters are then cut from the start of the draft, and what follows them
    // stays.
    await waiting[0].answer(TIMEOUT);
    box.drafts.set(7, `${box.drafts.get(7)} y más`);
    box.findSent(7, [message({ idreg: 901, idProveedor: 12, body: 'Hola' })]);
    expect(box.drafts.get(7)).toBe(' y más');
  });
});
