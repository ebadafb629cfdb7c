import { EventEmitter } from 'node:events';
import { functionText } from '../page-script';
import type { Bridge } from '../shell/shell';
import { createPageBridge, type FromPage, type PageCall, type PluginMap, type ToPage } from './page-bridge';

/** Nobody pastes a text of this length; a page would stand still over it. */
const LONGEST_ANSWER = 10_000_000;

type Method = (...args: unknown[]) => unknown;

/**
 * The main process's half of the bridge. The page can call the methods that a plug-in's own class declares and
 * nothing else: what it inherits stays out of reach.
 */
export class PluginHost implements Bridge {
  private readonly map: PluginMap;

  constructor(private readonly plugins: Record<string, object>) {
    this.map = Object.fromEntries(
      Object.entries(plugins).map(([name, plugin]) => [
        name,
        { methods: ownMethods(plugin), emits: plugin instanceof EventEmitter },
      ]),
    );
  }

  pageScript(send: string, receive: string): string {
    return `{
      const send = globalThis.${send};
      delete globalThis.${send};
      const create = ${functionText(createPageBridge)};
      const bridge = create(${JSON.stringify(this.map)}, (message) => send(JSON.stringify(message)));
      Object.defineProperty(globalThis, 'desktopPlatform', { value: bridge.platform });
      Object.defineProperty(globalThis, '${receive}', { value: (text) => bridge.receive(JSON.parse(text)) });
    }`;
  }

  connect(reply: (message: ToPage) => void) {
    const relays = new Map<string, () => void>();
    const stop = (name: string) => {
      relays.get(name)?.();
      relays.delete(name);
    };
    return {
      receive: (text: string) => {
        const asked = readMessage(text);
        if (!asked || !Object.hasOwn(this.map, asked.plugin)) return;
        if ('call' in asked) void this.answer(asked).then(reply);
        else if ('stop' in asked) stop(`${asked.plugin} ${asked.stop}`);
        else if (!relays.has(`${asked.plugin} ${asked.start}`)) {
          relays.set(`${asked.plugin} ${asked.start}`, this.relay(asked.plugin, asked.start, reply));
        }
      },
      end: () => [...relays.keys()].forEach(stop),
    };
  }

  private async answer({ call, plugin, method, args }: PageCall): Promise<ToPage> {
    try {
      if (!this.map[plugin].methods.includes(method)) throw new Error(`${plugin} has no ${method}.`);
      const owner = this.plugins[plugin] as Record<string, Method>;
      const value = await owner[method](...(Array.isArray(args) ? args : []));
      // What can't be copied is told here, while there is somebody to tell.
      if ((JSON.stringify(value) ?? '').length > LONGEST_ANSWER) throw new Error('The answer is too long.');
      return { call, value };
    } catch (error) {
      return { call, error: error instanceof Error ? error.message : String(error) };
    }
  }

  private relay(plugin: string, event: string, reply: (message: ToPage) => void): () => void {
    const emitter = this.plugins[plugin];
    if (!(emitter instanceof EventEmitter)) return () => {};
    const listener = (...args: unknown[]) => reply({ event, plugin, args });
    emitter.on(event, listener);
    return () => emitter.off(event, listener);
  }
}

/** Nothing for what is no message: it must not stop those that come after it. */
function readMessage(text: string): FromPage | undefined {
  try {
    const message = JSON.parse(text) as FromPage | null;
    return message && typeof message === 'object' && typeof message.plugin === 'string' ? message : undefined;
  } catch {
    return undefined;
  }
}

function ownMethods(plugin: object): string[] {
  const prototype = Object.getPrototypeOf(plugin) as Record<string, unknown>;
  return Object.getOwnPropertyNames(prototype).filter(
    (name) => name !== 'constructor' && typeof prototype[name] === 'function',
  );
}
