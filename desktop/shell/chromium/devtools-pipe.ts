import type { Readable, Writable } from 'node:stream';

export type Params = Record<string, unknown>;

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: Params;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  method: string;
  resolve(result: never): void;
  reject(error: Error): void;
}

/** On a longer message the browser hangs up, and its window would stay behind without files and bridge. */
const MOST_BYTES = 100_000_000;

/** The browser's debugging protocol over a pair of pipes: JSON messages, each ended by a zero byte. */
export class DevtoolsPipe {
  private lastId = 0;
  private readonly waiting = new Map<number, Waiting>();
  private readonly sessions = new Map<string, DevtoolsSession>();
  private readonly unfinished: Buffer[] = [];

  /** The browser itself, as opposed to one of its pages. */
  readonly browser = this.session('');

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.read(chunk));
    input.on('close', () => this.end());
    // A browser that ends while something is being written to it is no fault; the callers hear of the end.
    output.on('error', () => this.end());
  }

  session(id: string): DevtoolsSession {
    const known = this.sessions.get(id);
    if (known) return known;
    const session = new DevtoolsSession((method, params) => this.send(id, method, params));
    this.sessions.set(id, session);
    return session;
  }

  private send<T>(sessionId: string, method: string, params: Params): Promise<T> {
    const id = ++this.lastId;
    return new Promise<T>((resolve, reject) => {
      if (!this.output.writable) return reject(new Error(`${method}: the browser has ended.`));
      const message = Buffer.from(
        JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) }) + '\0',
      );
      if (message.length > MOST_BYTES) return reject(new Error(`${method}: the message is too long.`));
      this.waiting.set(id, { method, resolve, reject });
      this.output.write(message);
    });
  }

  private read(chunk: Buffer) {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const parts = [...this.unfinished.splice(0), chunk.subarray(start, end)];
      start = end + 1;
      // What goes wrong with one message is no reason to lose those that came along with it.
      try {
        this.receive(JSON.parse(Buffer.concat(parts).toString('utf8')) as Message);
      } catch (error) {
        console.error('The window goes on after an unreadable message:', error);
      }
    }
    if (start < chunk.length) this.unfinished.push(chunk.subarray(start));
  }

  private receive({ id, sessionId = '', method, params = {}, result, error }: Message) {
    if (method) {
      this.sessions.get(sessionId)?.emit(method, params);
      return;
    }
    const caller = this.waiting.get(id ?? 0);
    this.waiting.delete(id ?? 0);
    if (error) caller?.reject(new Error(`${caller.method}: ${error.message}`));
    else caller?.resolve(result as never);
  }

  private end() {
    for (const { method, reject } of this.waiting.values()) {
      reject(new Error(`${method}: the browser has ended.`));
    }
    this.waiting.clear();
  }
}

/** The browser or one page of it. */
export class DevtoolsSession {
  private readonly listeners = new Map<string, ((params: never) => void)[]>();

  constructor(private readonly send: <T>(method: string, params: Params) => Promise<T>) {}

  call<T = unknown>(method: string, params: Params = {}): Promise<T> {
    return this.send<T>(method, params);
  }

  /** Runs an expression in the page, as if the user had asked for it, and answers its value. */
  async evaluate<T>(expression: string, contextId?: number): Promise<T> {
    const answer = await this.call<{
      result: { value: T };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>('Runtime.evaluate', {
      expression,
      contextId,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    const failure = answer.exceptionDetails;
    if (failure) throw new Error(failure.exception?.description ?? failure.text);
    return answer.result.value;
  }

  on<P>(event: string, listener: (params: P) => void) {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener]);
  }

  emit(event: string, params: Params) {
    for (const listener of this.listeners.get(event) ?? []) listener(params as never);
  }
}
