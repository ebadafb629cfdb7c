/*
 * Runs ServerPresence on fake timers against a server that is a mere function, whose answer and
 * delay each test sets. What is checked is the state, the number of questions asked and the
 * returns reported.
 */
import { TestBed } from '@angular/core/testing';
import { pause } from '@core/util/pause';
import { NetworkPlugin } from '../plugins/network.plugin';
import { ASK_SERVER, ServerPresence } from './server-presence';

describe('ServerPresence', () => {
  let answers = true;
  let asked = 0;
  /** Milliseconds. */
  let delay = 0;
  const start = (connected = true) => {
    const ask = async () => {
      asked++;
      if (delay) await pause(delay);
      return answers;
    };
    TestBed.configureTestingModule({ providers: [{ provide: ASK_SERVER, useValue: ask }] });
    // Must be in place before the service is injected, since its constructor asks for the status
    // at once.
    vi.spyOn(TestBed.inject(NetworkPlugin), 'getStatus').mockResolvedValue({ connected });
    const server = TestBed.inject(ServerPresence);
    const seen: string[] = [];
    server.returned.subscribe(() => seen.push('returned'));
    return { server, seen };
  };
  beforeEach(() => {
    vi.useFakeTimers();
    // The variables are shared by all tests, so each one starts from a quick server that answers.
    [answers, asked, delay] = [true, 0, 0];
  });
  afterEach(() => void vi.useRealTimers());

  it('believes a lost answer only when the server gives no other, and asks until it is back', async () => {
    const { server, seen } = start();
    await server.doubt();
    expect([server.now, asked, seen]).toEqual(['there', 1, []]);

    answers = false;
    void server.doubt();
    // A second doubt joins the round under way and asks nothing by itself.
    void server.doubt();
    await vi.advanceTimersByTimeAsync(3_500);
    // One question from before, then three at 0, 1 and 3 seconds, as the pause doubles. The next
    // is due at 7 seconds, within the 10 that follow.
    expect([server.now, asked]).toEqual(['no-server', 4]);
    answers = true;
    await vi.advanceTimersByTimeAsync(10_000);
    expect([server.now, seen]).toEqual(['there', ['returned']]);
  });

  it('takes a slow server for one that is there', async () => {
    const { server, seen } = start();
    delay = 10_000;
    void server.doubt();
    await vi.advanceTimersByTimeAsync(9_000);
    // The first question is given 8 seconds, then a pause of 1 passes before the second. Slowness
    // alone doesn't change the state; only a failed answer would.
    expect([server.now, asked]).toEqual(['there', 2]);
    await vi.advanceTimersByTimeAsync(60_000);
    // The first answer, after 10 seconds, ends the round, so no third question follows and no
    // return is reported.
    expect([server.now, asked, seen]).toEqual(['there', 2, []]);
  });

  it('knows at the start that there is no network, and asks at once when there is one', async () => {
    const { server, seen } = start(false);
    // Lets the promise of the network's status settle without moving the clock.
    await vi.advanceTimersByTimeAsync(0);
    expect(server.now).toBe('no-network');
    window.dispatchEvent(new Event('online'));
    await vi.advanceTimersByTimeAsync(0);
    expect([server.now, seen]).toEqual(['there', ['returned']]);
  });
});
