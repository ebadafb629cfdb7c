/*
 * Runs `openUserAgent` with the real jssip library over a scripted WebSocket, under fake timers.
 * What the library sends ends in `send`, which answers registrations with the status in the static
 * `answer`; the reports that follow are gathered in `told`. Both lists are emptied before each
 * case, but the time of the last goodbye lives in the adapter's module and passes from one case to
 * the next.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { openUserAgent } from './sip-adapter';

/** An exchange that answers each registration as it is told. */
class Line extends EventTarget {
  static readonly opened: Line[] = [];
  static answer: number | undefined = 200;
  readonly OPEN = 1;
  readyState = 1;
  onopen?: () => void;
  onclose?: (event: object) => void;
  onmessage?: (event: object) => void;
  readonly heard: string[] = [];

  constructor(readonly url: string) {
    super();
    Line.opened.push(this);
    // Opens a moment later, because the library can set its handlers only once the constructor has
    // returned.
    setTimeout(() => this.onopen?.(), 1);
  }

  send(request: string): void {
    this.heard.push(request);
    const { answer } = Line;
    if (!answer || !request.startsWith('REGISTER')) return;
    // A reply is matched to its request by these headers, and jssip ignores an accepted
    // registration whose reply has no Contact.
    const kept = request.split('\r\n').filter((line) => /^(via|from|to|call-id|cseq|contact):/i.test(line));
    const reply = [`SIP/2.0 ${answer} Told`, ...kept, 'Content-Length: 0', '', ''].join('\r\n');
    setTimeout(() => this.onmessage?.({ data: reply.replace(/^(To: .*)$/m, '$1;tag=1') }), 1);
  }

  close(): void {
    this.readyState = 3;
    this.onclose?.({ wasClean: true });
  }
}

describe('the telephone library', () => {
  const told: string[] = [];
  const open = (scheme: 'ws' | 'wss' = 'ws') => {
    const account = { host: 'pbx', port: 8089, extension: '1003', password: 'secret' };
    return openUserAgent(
      account,
      {
        registered: () => told.push('registered'),
        refused: (status) => told.push(`refused ${status}`),
        lost: () => told.push('lost'),
        called: () => told.push('called'),
      },
      scheme,
    );
  };

  beforeAll(() => {
    vi.useFakeTimers();
    vi.stubGlobal('WebSocket', Line);
  });
  beforeEach(() => {
    // Emptied in place, since the closures in `open` and the class hold on to these very arrays.
    Line.opened.length = told.length = 0;
  });
  afterAll(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  it.each([
    ['accepted', 200, ['registered']],
    ['refused', 403, ['refused 403']],
    ['without an answer', undefined, ['lost']],
  ])('says once what became of a registration that was %s', async (_what, answer, reports) => {
    Line.answer = answer;
    const agent = open('wss');
    agent.start();
    // An unanswered SIP request is given up after 32 seconds, so one second more shows all three
    // outcomes.
    await vi.advanceTimersByTimeAsync(33_000);
    expect([Line.opened[0].url, told]).toEqual(['wss://pbx:8089/ws', reports]);
    agent.stop();
    // Outlasts the three seconds kept after a goodbye, which would otherwise delay the start in
    // the next case.
    await vi.advanceTimersByTimeAsync(60_000);
  });

  it('tells a refused sign of life and a lost line apart, and comes back only after its goodbye', async () => {
    Line.answer = 200;
    const agent = open();
    agent.start();
    await vi.advanceTimersByTimeAsync(1_000);
    Line.answer = 403;
    // A registration lasts 120 seconds and is renewed before that, so the renewal is what meets
    // the 403.
    await vi.advanceTimersByTimeAsync(120_000);
    expect(told).toEqual(['registered', 'refused 403']);
    Line.opened[0].close();
    expect(told.at(-1)).toBe('lost');

    agent.stop();
    const lines = Line.opened.length;
    const next = open();
    next.start();
    // The goodbye holds the start back for 3,000 ms: at 2,900 no line has been added, at 3,100
    // there is one more.
    await vi.advanceTimersByTimeAsync(2_900);
    expect(Line.opened).toHaveLength(lines);
    await vi.advanceTimersByTimeAsync(200);
    expect(Line.opened).toHaveLength(lines + 1);
    next.stop();
  });
});
