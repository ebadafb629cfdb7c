/*
 * Drives the facade against a fake plugin and fake timers, to pin down when the roof light is
 * started, stopped and reported. Each test sets link, the state that the plugin will report, then
 * configures devices and moves the clock. What the facade tells is collected in heard and presses,
 * and the plugin's starts and stops are counted in calls.
 */
import { CabDevicesFacade, type ConfigureOptions } from './cab-devices';
import type {
  AutocabSignal,
  AutocabState,
  CabDevicesChangedEvent,
  CabStatusPlugin,
} from './cab-status.model';

const ADDRESS = 'AA:01';
/**
 * Lower case and padded on purpose: it must still match the address that the plugin reports.
 */
const AUTOCAB = { model: 1, address: ` ${ADDRESS.toLowerCase()} ` };

describe('the devices of a taxi', () => {
  let link: Partial<AutocabState>;
  let heard: string[];
  let presses: string[];
  let facade: CabDevicesFacade;
  let signal: (signal: Partial<AutocabSignal>) => void;
  // The plugin closes over this object, so beforeEach resets its counts in place instead of
  // replacing it.
  const calls = { autocabStart: 0, autocabStop: 0 };
  const plugin = {
    initialize: async () => undefined,
    // Pairing fails throughout, so each test that reaches a start also shows that a failed pairing
    // doesn't prevent it.
    pairDevice: () => Promise.reject(new Error('paired already')),
    autocabGetState: async () => ({ ...link }),
    // Counted before it rejects. A start by itself thus never connects; only link can say that the
    // unit is there.
    autocabStart: async () => (calls.autocabStart++, Promise.reject(new Error('out of reach'))),
    autocabStop: async () => (calls.autocabStop++, {}),
    // Keeps the facade's own handler, so that tests can send signals as the telephone would.
    addListener: (event: string, handler: typeof signal) => {
      if (event === 'autocabSignalReceived') signal = handler;
      return { remove: () => undefined };
    },
  } as unknown as CabStatusPlugin;
  const configure = (devices: ConfigureOptions['devices'], more = {}) =>
    facade.configure({ devices, ...more });
  // The async variant also lets pending promises run, so pass(0) is enough to get through the
  // awaits before the first start.
  const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  // Shortens an event to text such as 'signal on green', with '-' for an unknown light and the
  // source alone when no device is named.
  const tell = ({ source, device }: CabDevicesChangedEvent) =>
    heard.push(`${source}${device ? ` ${device.connected ? 'on' : 'off'} ${device.light ?? '-'}` : ''}`);

  beforeEach(async () => {
    vi.useFakeTimers();
    [link, heard, presses] = [{}, [], []];
    Object.assign(calls, { autocabStart: 0, autocabStop: 0 });
    facade = new CabDevicesFacade(async () => plugin);
    await facade.addListener('changed', tell);
    await facade.addListener('redButtonPressed', ({ eventId }) => presses.push(eventId));
  });
  afterEach(() => vi.useRealTimers());

  // A blank address becomes null and a device without a model is dropped. The third has an address
  // but is no roof light; its green comes from light: true in its data.
  it.each([
    ['no address', [{ model: 1, address: ' ' }], [{ model: 1, address: null, connected: false, raw: null }]],
    ['no model', [{ address: 'BB' }], []],
    [
      'another one',
      [{ model: 2, address: 'BB', data: { light: true } }],
      [{ model: 2, address: 'BB', connected: false, light: 'green', raw: { light: true } }],
    ],
  ])('with %s are listed, and nothing is started', async (_, devices, listed) => {
    expect(await configure(devices)).toEqual({ devices: listed });
    expect(calls.autocabStart).toBe(0);
  });

  // Starts fall at 0, 2,000 and 4,000 ms. At 3,800 ms there have been two and nobody is answered;
  // at 4,100 ms the third has failed and both callers go on.
  it('are started three times, and whoever asks again meanwhile waits for the same start', async () => {
    const answers: string[] = [];
    void configure([AUTOCAB]).then(() => answers.push('first'));
    await pass(1_900);
    void configure([AUTOCAB]).then(() => answers.push('second'));
    await pass(1_900);
    expect([calls.autocabStart, answers]).toEqual([2, []]);
    await pass(300);
    expect([calls.autocabStart, answers]).toEqual([3, ['first', 'second']]);
  });

  it('are left as they are where the link runs already, and started anew where it is another one', async () => {
    link = { running: true, address: ADDRESS, connected: true };
    expect((await configure([AUTOCAB])).devices[0]).toMatchObject({ connected: true });
    expect(calls.autocabStart).toBe(0);
    // The link runs, but to another address, so it doesn't count as this taxi's.
    link = { running: true, address: 'CC', connected: true };
    void configure([AUTOCAB]);
    await pass(0);
    expect(calls.autocabStart).toBe(1);
  });

  it('are not started any more once they have been stopped', async () => {
    void configure([AUTOCAB]);
    // Stopped within the first wait of 2,000 ms; the later 10 seconds would show any start still
    // pending.
    await pass(100);
    await facade.stop();
    await pass(10_000);
    expect([calls.autocabStart, calls.autocabStop]).toEqual([1, 1]);
  });

  it('tell what has changed, once', async () => {
    link = { running: true, address: ADDRESS };
    await configure([AUTOCAB]);
    // The repeated light_on and the two that say nothing of the light change nothing, so they
    // aren't told. Neither is the signal below, from an address that isn't configured.
    for (const businessType of ['light_on', 'light_on', 'unknown', 'other', 'light_off']) {
      signal({ deviceAddress: ADDRESS, businessType });
    }
    signal({ deviceAddress: 'CC', businessType: 'light_on' });
    expect(heard).toEqual(['configure', 'signal on green', 'signal on off']);
  });

  // 'b' comes 10 seconds after 'a' and is muted, 'c' after 31 seconds is heard. 'd' follows at
  // once because configuring ends the mute, and 'e' is dropped because no roof light is left.
  it('hear the red button every half minute, and at once after a new configuration', async () => {
    link = { running: true, address: ADDRESS };
    await configure([AUTOCAB]);
    const press = (id: string) => signal({ deviceAddress: ADDRESS, businessType: 'button_red_pressed', id });
    press('a');
    await pass(10_000);
    press('b');
    await pass(21_000);
    press('c');
    await configure([AUTOCAB]);
    press('d');
    await configure([]);
    press('e');
    expect(presses).toEqual(['a', 'c', 'd']);
  });
});
