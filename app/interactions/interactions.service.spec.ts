/*
 * Tests how the conversations' service keeps registered rows up to date, and how the pipes turn
 * messages and sessions into text, classes and labels. The service is built anew for each test,
 * with a few Spanish texts that the expectations quote. Queries are registered and filled by hand,
 * and reading them again is mocked. Pipes that inject something are created inside an injection
 * context, the others with a plain new.
 */
import { TestBed } from '@angular/core/testing';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { UserService } from '@core/auth/user.service';
import { rowFilter } from '@core/pages/list/row-filter';
import { provideCore } from '@core/testing/core-testing';
import { TranslateService } from '@ngx-translate/core';
import type { InteractionMessage, InteractionSession } from './interaction.model';
import type { VoiceIpCallStep } from './exchange.model';
import { interactionMessagesEntitySchema, interactionSessionsEntitySchema } from './interactions.schema';
import { InteractionsService } from './interactions.service';
import {
  InteractionMessageBodyPipe,
  InteractionMessageCssPipe,
  InteractionMessageDeliveryPipe,
} from './shared/message.pipes';
import { InteractionSessionTitlePipe } from './shared/session.pipes';

/**
 * The values come last and override the defaults. The cast lets a case give only the fields it is
 * about.
 */
const message = (values: object) => ({ idreg: 1, kind: 1, origin: 1, ...values }) as InteractionMessage;

describe('conversations', () => {
  let service: InteractionsService;

  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    service = TestBed.inject(InteractionsService);
    // The texts hold markup of their own, which has to survive, while the values put into them
    // must not bring any. Event types left out here serve to test what happens without a text.
    const translate = TestBed.inject(TranslateService);
    translate.setTranslation('es', {
      common: { unknown: 'desconocido' },
      interaction: {
        event: { callQueued: 'A la cola <b>{{queue}}</b>', agentConnected: 'Con <b>{{memberName}}</b>' },
        ivr: {
          Hallamado: 'Ha llamado a {{appName}}.',
          Atendido: '<ul><li>1</li></ul>',
          Un_momento: 'Un momento',
        },
      },
    });
    translate.use('es');
  });

  it('a message takes the place of its former state, in its own conversation only', () => {
    // Both queries use one schema and differ by the name they are registered under, so each keeps
    // rows of its own.
    const own = service.registerQuery(interactionMessagesEntitySchema, 'interactionMessages 41');
    const other = service.registerQuery(interactionMessagesEntitySchema, 'interactionMessages 42');
    const sessions = service.registerQuery(interactionSessionsEntitySchema);
    own.take([message({ idreg: 900, body: 'a' })]);
    sessions.take([{ idreg: 41, interactionMessages: [message({ idreg: 900 })] } as InteractionSession]);
    // Message 900 stands in its list and inside session 41, and both places must show the new
    // delivery status.
    service.reconcileChatMessage(message({ idreg: 900, idInteractionSession: 41, deliveryStatus: 3 }));
    // Message 901 belongs to the same conversation but stands in no row yet. The service leaves
    // adding it to the screens, so the length stays 1.
    service.reconcileChatMessage(message({ idreg: 901, idInteractionSession: 41 }));
    expect([own.rows.length, own.rows[0].deliveryStatus, other.rows.length]).toEqual([1, 3, 0]);
    expect(sessions.rows[0].interactionMessages?.[0].deliveryStatus).toBe(3);
    // No screen is active in this test, so nothing holds the query back from being forgotten.
    service.forgetQuery(own);
    expect(service.queries).not.toContain(own);
  });

  it('chats, which have no caller, are searched like calls', () => {
    // The relations are null on purpose: the filter's paths have to pass over them without
    // throwing. The chat has data but no callerNumber in it.
    const rows = [
      {
        flota: null,
        user: { nombre: 'Maria', apellidos: 'Puig', telefono: '' },
        persona: null,
        empresa: null,
        data: {},
      },
      { flota: null, user: null, persona: null, empresa: null, data: { callerNumber: '633000101' } },
    ] as InteractionSession[];
    const { filter } = interactionSessionsEntitySchema.list!;
    expect(['maria', '633000', 'nobody'].map((text) => rows.filter(rowFilter(text, filter)))).toEqual([
      [rows[0]],
      [rows[1]],
      [],
    ]);
  });

  it('after a reconnection only what somebody looks at is read again, and only for who follows calls', async () => {
    // Each renewal fails, which lets the test see that the old rows stay and that the busy flag is
    // still taken back.
    const renew = vi.spyOn(service, 'renewRows').mockRejectedValue(new Error('no answer'));
    const may = vi.spyOn(TestBed.inject(UserService), 'hasPermission').mockReturnValue(true);
    const shown = service.registerQuery(interactionSessionsEntitySchema, 'shown');
    const closed = service.registerQuery(interactionSessionsEntitySchema, 'closed');
    for (const query of [shown, closed]) query.take([{ idreg: 1 } as InteractionSession]);
    // Both queries have rows, but no screen is active yet, so nothing may be read.
    await service.refreshVoiceIpQueries();
    expect(renew).not.toHaveBeenCalled();
    // The selector must be one of those the service counts as its screens. The query on the
    // component is what makes it the one to renew.
    TestBed.inject(ActiveComponentsService).add({ query: shown } as object, 'app-interaction-sessions');
    // The first call sets its flag before it waits for anything, so the second finds it set and
    // returns at once. One renewal is therefore expected, not two.
    await Promise.all([service.refreshVoiceIpQueries(), service.refreshVoiceIpQueries()]);
    expect(renew.mock.calls).toEqual([[shown]]);
    expect([shown.rows.length, service.refreshingVoiceIpQueries]).toEqual([1, false]);
    // Without the permission the call ends before any read, and the count of renewals stays at
    // one.
    may.mockReturnValue(false);
    await service.refreshVoiceIpQueries();
    expect(renew).toHaveBeenCalledOnce();
  });

  // The whole text has to fit the pattern. A trailing "&", a part outside custom/ or a leading
  // space gives an empty list, not the names that could still be read.
  it.each([
    ['IVR_MSG=custom/Hallamado&custom/Atendido', ['Hallamado', 'Atendido']],
    ['IVR_MSG=custom/Reserva2', ['Reserva2']],
    ['IVR_MSG=custom/Reserva2&', []],
    ['IVR_MSG=custom/Reserva2&lang=es', []],
    [' IVR_MSG=custom/Reserva2', []],
    [undefined, []],
  ])('the recordings of %j are %j', (data, names) =>
    expect(service.resolveIvrApplicationMessages(data)).toEqual(names),
  );

  describe('the text of a message', () => {
    // Builds a message of a call, whose body is the type of the event and whose data carries the
    // step itself.
    const told = (type: string, values: Partial<VoiceIpCallStep> = {}) =>
      message({
        kind: 9,
        body: type,
        data: { serverId: 's', observedAt: 1, event: { callId: 'c', type, ...values } },
      });
    const menu = told('ivrApplicationEntered', {
      applicationData: 'IVR_MSG=custom/Hallamado&custom/Atendido',
    });
    // The pipe receives the list and the index too, because the meaning of a digit depends on the
    // message above it.
    const body = (one: InteractionMessage, above?: InteractionMessage, providerType = 3) => {
      const shown = above ? [above, one] : [one];
      const pipe = TestBed.runInInjectionContext(() => new InteractionMessageBodyPipe());
      return pipe.transform(one, providerType, shown, shown.indexOf(one));
    };

    it('is never markup, whoever has written or told it', () => {
      expect(body(message({ body: '<img onerror=x>\nHola' }), undefined, 1)).toBe(
        '&lt;img onerror=x&gt;<br>Hola',
      );
      const names = [
        body(told('callQueued', { queue: { name: '<i>' } })),
        body(told('agentConnected', { memberName: '<b>-x' })),
        body(told('ivrApplicationEntered', { applicationData: 'IVR_MSG=custom/<s>x' })),
        body(told('ivrDigitReceived', { digit: '<u>' })),
      ];
      for (const name of names) expect(name.replace(/<\/?(b|i)\b[^>]*>/g, '')).not.toContain('<');
    });

    it('tells a call', () => {
      // The two recordings are joined by a line break. The first text gets the application's
      // title, the second keeps its list markup.
      expect(body(menu)).toBe('Ha llamado a Quendra.<br><ul><li>1</li></ul>');
      // Digit 2 gets a flag only right after this menu. Digit 3 gets none there, and neither does
      // 2 when nothing stands above it.
      expect(body(told('ivrDigitReceived', { digit: '2' }), menu)).toContain('flags/ca.svg');
      expect(body(told('ivrDigitReceived', { digit: '3' }), menu)).not.toContain('flags');
      expect(body(told('ivrDigitReceived', { digit: '2' }))).not.toContain('flags');
      // A queue without a name is called by the general word for unknown, and an event without a
      // text gives an empty string, not its key.
      expect(body(told('callQueued'))).toBe('A la cola <b>desconocido</b>');
      expect(body(told('dialStarted'))).toBe('');
    });
  });

  it('a run of one sender begins where somebody else has spoken before', () => {
    const css = new InteractionMessageCssPipe();
    const shown = [
      { origin: 1 },
      { origin: 3, idProveedor: 7 },
      { origin: 3, idProveedor: 7 },
      { origin: 2 },
    ];
    // What counts is whether the key is present. The third message has the sender and provider of
    // the second, so it continues the run.
    const begins = shown.map((one, index) => 'changed' in css.transform(one as never, shown as never, index));
    expect(begins).toEqual([true, true, false, true]);
    expect(css.transform({ origin: 9 } as never, [], 0)).toEqual({});
  });

  it.each([
    [{ deliveryStatus: 3 }, 'Llegit'],
    [{ deliveryStatus: 2 }, 'Lliurat'],
    [{ deliveryStatus: 5 }, undefined],
    [{ deliveryStatus: 3, origin: 1 }, undefined],
    [{ deliveryStatus: 3, data: chat(1, { remoteJid: '12-3@g.us' }) }, undefined],
    [{ deliveryStatus: 3, data: chat(2, { chatId: -100 }) }, undefined],
    [{ deliveryStatus: 1, data: chat(2, { chatId: 100 }) }, 'Enviat'],
  ])('of %j one reads %s', (values, label) => {
    const sent = message({ origin: 3, interactionSession: { providerType: 1 }, ...values });
    expect(new InteractionMessageDeliveryPipe().transform(sent)?.label).toBe(label);
  });

  // A name goes before a telephone, and a caller's company before the number. The number serves as
  // a title only for calls: with provider type 1 the same data gives the word for unknown.
  it.each([
    [{ user: { nombre: 'Nom', apellidos: '' } }, 'Nom'],
    [{ user: { telefono: '655' } }, '655'],
    [{ persona: {} }, ''],
    [
      { providerType: 3, data: { callerNumber: '655', whoIsCalling: { empresa: { razonSocial: 'Hotel' } } } },
      'Hotel',
    ],
    [{ providerType: 3, data: '{"callerNumber":"655"}' }, '655'],
    [{ providerType: 1, data: { callerNumber: '655' } }, 'desconocido'],
  ])('%j is called %s', (session, title) => {
    const pipe = TestBed.runInInjectionContext(() => new InteractionSessionTitlePipe());
    expect(pipe.transform(session as never)).toBe(title);
  });
});

/**
 * Has to stay a function declaration: the tables above call it while the tests are being declared,
 * before a constant down here would have a value. The result is text, so the pipe must parse it.
 */
function chat(providerType: number, providerData: object) {
  return JSON.stringify({ schemaVersion: 1, providerType, providerData });
}
