/** What the page may call: for each plug-in class its own methods, and whether it emits events. */
export type PluginMap = Record<string, { methods: string[]; emits: boolean }>;

/**
 * The page picks the number in `call`, and the answer repeats it; that is how answers find their
 * promises in whatever order they arrive.
 */
export interface PageCall {
  call: number;
  plugin: string;
  method: string;
  args: unknown[];
}

export type FromPage = PageCall | { start: string; plugin: string } | { stop: string; plugin: string };

/**
 * An answer without `error` is a success, even when `value` is absent: JSON leaves out an
 * undefined value.
 */
export type ToPage =
  { call: number; value?: unknown; error?: string } | { event: string; plugin: string; args: unknown[] };

/**
 * The page's half of the bridge: `platform` is what the page sees, `receive` takes the main process's messages.
 * Runs in the page, so it uses nothing from outside itself.
 */
export function createPageBridge(plugins: PluginMap, send: (message: FromPage) => void) {
  type Listener = { plugin: string; type: string; callback: (...args: unknown[]) => void };
  const calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Listener>();
  let lastCall = 0;

  // Five bytes give ten hex digits; the padding keeps the length fixed, as 10 becomes "0a".
  const newId = () =>
    [...crypto.getRandomValues(new Uint8Array(5))].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  const hasListener = (plugin: string, type: string) =>
    [...listeners.values()].some((listener) => listener.plugin === plugin && listener.type === type);

  const forwarder =
    (plugin: string, method: string) =>
    (...args: unknown[]) =>
      new Promise((resolve, reject) => {
        // The promise is stored before the message goes out, since an answer may arrive while
        // `send` still runs.
        calls.set(++lastCall, { resolve, reject });
        send({ call: lastCall, plugin, method, args });
      });

  const eventOperations = (plugin: string) => ({
    addListener(type: string, callback: Listener['callback']) {
      // Asked before the new listener is stored, so one `start` goes out for the first listener of
      // a type and none for the second.
      if (!hasListener(plugin, type)) send({ start: type, plugin });
      const id = newId();
      listeners.set(id, { plugin, type, callback });
      return id;
    },
    removeListener(id: string) {
      const listener = listeners.get(id);
      // An unknown id and an id of another plug-in both end here, with nothing removed.
      if (listener?.plugin !== plugin) throw new Error('Invalid id');
      listeners.delete(id);
      // Checked after the deletion: the relay stops once the last listener of this type is gone.
      if (!hasListener(plugin, listener.type)) send({ stop: listener.type, plugin });
    },
    removeAllListeners(type: string) {
      for (const [id, listener] of listeners) {
        if (listener.plugin === plugin && listener.type === type) listeners.delete(id);
      }
      // Sent even if nobody listened; the host ignores a stop for a relay it doesn't have.
      send({ stop: type, plugin });
    },
  });

  const operations = Object.entries(plugins).map(([plugin, { methods, emits }]) => {
    const forwarders = methods.map((method) => [method, forwarder(plugin, method)]);
    // For a class without events `emits` is false, and spreading false adds nothing.
    return [plugin, { ...Object.fromEntries(forwarders), ...(emits && eventOperations(plugin)) }];
  });

  return {
    platform: { name: 'desktop', plugins: Object.fromEntries(operations) },
    receive(message: ToPage) {
      if ('event' in message) {
        // The loop goes over a copy, so callbacks may add or remove listeners: one added now waits
        // for the next event, one removed now still hears this one.
        for (const { plugin, type, callback } of [...listeners.values()]) {
          if (plugin === message.plugin && type === message.event) callback(...message.args);
        }
        return;
      }
      // A number that nobody waits for finds no caller, and the message has no effect.
      const caller = calls.get(message.call);
      calls.delete(message.call);
      if (message.error === undefined) caller?.resolve(message.value);
      else caller?.reject(new Error(message.error));
    },
  };
}
