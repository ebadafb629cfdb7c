/*
 * Keeps the list of devices in a taxi and reports each change to its listeners. configure replaces
 * the list, announces it and, unless told otherwise, starts the link to the roof light; from then
 * on plugin states and signals flow through applyState and onSignal into update, which announces
 * only real differences. Starting takes several awaits, so stop raises a counter that the running
 * start compares after its waits. Callers and listeners get copies, never the kept objects.
 */
import { CAB_DEVICE_AUTOCAB } from '@core/constants/vehicles';
import type { ListenerHandle } from '@core/plugins/native-host';
import { deepClone } from '@core/util/deep';
import { isRecord } from '@core/util/json';
import { pause } from '@core/util/pause';
import { goOnWith } from '@core/util/told';
import type {
  AutocabService,
  AutocabSignal,
  AutocabState,
  CabDeviceConfig,
  CabDevicesChangedEvent,
  CabStatusInfo,
  CabStatusPlugin,
  RedButtonPressedEvent,
} from './cab-status.model';

export interface ConfigureOptions extends AutocabService {
  devices: readonly CabDeviceConfig[];
  /** False leaves the link to the roof light as it is. */
  autoStart?: boolean;
}

interface Events {
  changed: CabDevicesChangedEvent;
  redButtonPressed: RedButtonPressedEvent;
}
type Source = CabDevicesChangedEvent['source'];

/** Whoever presses the red button presses it several times. */
const MUTE_MS = 30_000;
/** How long a unit gets to answer, and how often it is started anew when it doesn't. */
const ANSWER_WITHIN_MS = 2_000;
/**
 * These come on top of the first start, so a silent unit is started three times in all.
 */
const ATTEMPTS = 2;

/**
 * 'AA:01' and ' aa:01 ' are the same. A null address on the left matches nothing.
 */
const sameAddress = (a: string | null, b: string) => a?.toUpperCase() === b.trim().toUpperCase();
/**
 * Leaves the light out altogether when it is unknown, and clones raw, so whoever gets the copy
 * can't alter what is kept.
 */
const copyOf = ({ model, address, connected, light, raw }: CabStatusInfo): CabStatusInfo => ({
  model,
  address,
  connected,
  ...(light !== undefined && { light }),
  raw: deepClone(raw ?? null),
});

/**
 * Gives a list of none or one, so that flatMap drops devices without a numeric model.
 */
function read({ model, address, connected, light, raw, data }: CabDeviceConfig): CabStatusInfo[] {
  if (typeof model !== 'number') return [];
  const own = deepClone(raw ?? data ?? null) as CabStatusInfo['raw'];
  // A light given outright wins over this one, which is read from the raw data: true is green,
  // false is off, and anything else leaves it unknown.
  const told =
    isRecord(own) && typeof own['light'] === 'boolean' ? (own['light'] ? 'green' : 'off') : undefined;
  return [
    copyOf({
      model,
      address: address?.trim() || null,
      connected: !!connected,
      light: light ?? told,
      raw: own,
    }),
  ];
}

/**
 * The devices of the taxi that is driven: what is known of each, and the link to the roof light, which is started anew
 * until it answers. What the telephone fails to do counts as not connected.
 */
export class CabDevicesFacade {
  private devices: CabStatusInfo[] = [];
  private options: Omit<ConfigureOptions, 'devices'> = {};
  private readonly handlers: { [Name in keyof Events]: Set<(event: Events[Name]) => void> } = {
    changed: new Set(),
    redButtonPressed: new Set(),
  };
  private listening?: ListenerHandle[];
  /**
   * The start under way, shared by callers that come meanwhile.
   */
  private starting?: Promise<void>;
  private mute?: ReturnType<typeof setTimeout>;
  /** Rises with every stop: what was begun before goes no further. */
  private ended = 0;

  /**
   * A function, so that configuring a taxi without a roof light doesn't ask for the plugin at all.
   */
  constructor(private readonly plugin: () => Promise<CabStatusPlugin>) {}

  async addListener<Name extends keyof Events>(
    name: Name,
    handler: (event: Events[Name]) => void,
  ): Promise<ListenerHandle> {
    // The own-property test also turns down inherited names such as 'toString', which the types
    // can't prevent at run time.
    const handlers = Object.hasOwn(this.handlers, name) && this.handlers[name];
    if (!handlers) throw new Error(`Event no suportat: ${name}`);
    handlers.add(handler);
    // Handlers form a set: one that was added twice is called once, and a single remove takes it
    // off.
    return { remove: () => void handlers.delete(handler) };
  }

  /**
   * Listeners hear of the new list before the link is started. The answer waits for the start,
   * which takes some four seconds with a silent unit, and so includes its outcome.
   */
  async configure({ devices, ...options }: ConfigureOptions): Promise<{ devices: CabStatusInfo[] }> {
    this.endMute();
    this.options = options;
    this.devices = devices.flatMap(read);
    this.announce('configure');
    if (options.autoStart !== false) await this.startOnce();
    return this.snapshot();
  }

  async stop({ stopForegroundService = true } = {}): Promise<{ devices: CabStatusInfo[] }> {
    // Done before the first await: a start under way will see the new number and leave, and a
    // later configure begins its own start instead of joining the old one.
    this.ended++;
    this.starting = undefined;
    this.endMute();
    const { target } = this;
    const plugin = await this.plugin();
    const state = await plugin.autocabStop({ stopForegroundService }).catch(goOnWith());
    // When stopping gave no state, the roof light is marked as not connected all the same.
    if (state) this.applyState(state, 'stop');
    else if (target) this.update(target, { connected: false }, 'stop');
    const listening = this.listening?.splice(0) ?? [];
    this.listening = undefined;
    for (const handle of listening) await Promise.resolve(handle.remove()).catch(goOnWith());
    return this.snapshot();
  }

  private snapshot() {
    return { devices: this.devices.map(copyOf) };
  }
  private announce(source: Source, device?: CabStatusInfo) {
    // One event object goes to all handlers. The device is named only when a single one changed.
    const event = { ...this.snapshot(), source, ...(device && { device: copyOf(device) }) };
    for (const handler of this.handlers.changed) handler(event);
  }

  /** The roof light that is spoken with. */
  private get target(): CabStatusInfo | undefined {
    // The first roof light with an address; further ones stay in the list but aren't started.
    return this.devices.find(({ model, address }) => model === CAB_DEVICE_AUTOCAB && address);
  }
  private at(address: string): CabStatusInfo | undefined {
    return this.devices.find((one) => one.model === CAB_DEVICE_AUTOCAB && sameAddress(one.address, address));
  }

  /** Tells only what has changed. */
  private update(device: CabStatusInfo, change: Partial<CabStatusInfo>, source: Source) {
    const { light } = change;
    const known = isRecord(device.raw) ? device.raw : {};
    // Keeps the light in raw in step with the field: green is stored as true beside whatever raw
    // held. Without news of the light, raw stays untouched.
    const raw = light === undefined ? device.raw : { ...known, light: light === 'green' };
    const changed = { ...device, ...change, raw };
    // Comparing as text works because spreading keeps the key order of the device, so equal values
    // give equal strings.
    if (JSON.stringify(changed) === JSON.stringify(device)) return;
    // Changed in place, so the list goes on holding the same object.
    Object.assign(device, changed);
    this.announce(source, device);
  }

  // The link to the roof light

  private startOnce(): Promise<void> {
    if (this.starting) return this.starting;
    const starting = this.start().finally(() => {
      // A stop followed by a new start may have put another promise here; the old one must not
      // clear it when it ends.
      if (this.starting === starting) this.starting = undefined;
    });
    return (this.starting = starting);
  }

  private async start(): Promise<void> {
    const { target, ended } = this;
    if (!target?.address) return;
    const plugin = await this.plugin();
    await this.listen(plugin);
    const running = await plugin.autocabGetState().catch(goOnWith());
    if (ended !== this.ended) return;
    // A link that already runs to this address is taken over as it is; starting anew would
    // interrupt it.
    if (running?.running && sameAddress(running.address, target.address)) {
      return this.applyState(running, 'start');
    }
    await this.startTarget(plugin, target.address);
    // Waits, asks, and starts again if there is no connection: checks come after about 2 and 4
    // seconds. The last start isn't waited for.
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      await pause(ANSWER_WITHIN_MS);
      if (ended !== this.ended) return;
      const state = await plugin.autocabGetState().catch(goOnWith());
      if (ended !== this.ended) return;
      if (state) this.applyState(state, 'state');
      // Looked up anew, since configure may have replaced the list during the wait. If the address
      // is gone, there is nothing left to start.
      const device = this.at(target.address);
      if (!device || device.connected) return;
      const stopForegroundService = this.options.startForegroundService !== false;
      await plugin.autocabStop({ stopForegroundService }).catch(goOnWith());
      if (ended !== this.ended) return;
      await this.startTarget(plugin, target.address);
    }
  }

  private async startTarget(plugin: CabStatusPlugin, address: string) {
    const { ended } = this;
    // The four texts are picked one by one so that autoStart, which is left in the rest, doesn't
    // reach the plugin.
    const { autoReconnect = true, startForegroundService = true, ...texts } = this.options;
    const { notificationTitle, notificationText, channelId, channelName } = texts;
    const notice = { notificationTitle, notificationText, channelId, channelName };
    await plugin.initialize();
    // A failed pairing doesn't end the attempt; the start that follows decides.
    await plugin.pairDevice({ address }).catch(goOnWith());
    if (ended !== this.ended) return;
    const state = await plugin
      .autocabStart({ address, autoReconnect, startForegroundService, ...notice })
      .catch(goOnWith({ address, connected: false }));
    // A failed start arrives here as not connected. After a stop, even a successful answer is
    // ignored.
    if (ended === this.ended) this.applyState(state, 'start');
  }

  private async listen(plugin: CabStatusPlugin) {
    if (this.listening) return;
    // Set before the first await, so that a second call meanwhile doesn't register the listeners
    // twice.
    this.listening = [];
    this.listening.push(
      await plugin.addListener('autocabSignalReceived', (signal) => this.onSignal(signal)),
      await plugin.addListener('autocabStateChanged', (state) => this.applyState(state, 'state')),
    );
  }

  /**
   * A state without an address, or with one that isn't configured, changes nothing. A missing
   * connected counts as false, while a missing light leaves the known one.
   */
  private applyState({ address, connected, light }: Partial<AutocabState>, source: Source) {
    const device = address ? this.at(address) : undefined;
    if (device)
      this.update(device, { connected: !!connected, ...(light !== undefined && { light }) }, source);
  }

  private onSignal({ deviceAddress, businessType, id, timestamp }: AutocabSignal) {
    if (!deviceAddress || !businessType || businessType === 'unknown') return;
    if (businessType === 'button_red_pressed') return this.onRedButton(id, timestamp);
    const device = this.at(deviceAddress);
    // Other kinds give no light, but a signal from a known device still shows that it is
    // connected.
    const light = { light_on: 'green', light_off: 'off' }[businessType];
    if (device) this.update(device, { connected: true, ...(light && { light }) }, 'signal');
  }

  private onRedButton(eventId: string, occurredAt: string) {
    const { target } = this;
    // Without a roof light the press is dropped and no mute begins. Otherwise the first press is
    // passed on and the next 30 seconds are silent; muted presses don't prolong that.
    if (this.mute || !target) return;
    this.mute = setTimeout(() => (this.mute = undefined), MUTE_MS);
    const { model, address } = target;
    for (const handler of this.handlers.redButtonPressed) {
      handler({ eventId, occurredAt, model, address, source: 'autocab' });
    }
  }
  private endMute() {
    // The timer has to go too: left running, it would cut short the mute of a later press.
    clearTimeout(this.mute);
    this.mute = undefined;
  }
}
