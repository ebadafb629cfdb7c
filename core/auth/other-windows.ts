import { Injectable, type OnDestroy } from '@angular/core';
import { pause } from '@core/util/pause';
import { goOnWith } from '@core/util/told';
import { uuid } from '@core/util/uuid';
import { filter, fromEvent, map, NEVER, type Observable } from 'rxjs';

/** What a window tells the others of the same browser: who came in, went, or goes on with a new token. */
export interface WindowNews {
  event: 'entered' | 'left' | 'renewed';
  idreg: number;
}

/** A question to all other windows, and what each of them answers. */
type Talk = { asks: string } | { answers: string; from: string; losses: string[] };

/** Each window holds a lock of this name and its own key for as long as it is there. */
const WINDOW = 'quendra.window.';
/** How long a window may be busy with something else, and how often one looks whether all have answered. */
const [ANSWER_WITHIN_MS, LOOK_EVERY_MS] = [5_000, 20];
/** Where windows can't be counted, as on plain http. */
const UNCOUNTED_ANSWER_WITHIN_MS = 500;
/** One that stays silent may hold something. */
const UNKNOWN_LOSS = 'common.descartarCambios';

/** One browser has one session: its windows keep each other informed. */
@Injectable({ providedIn: 'root' })
export class OtherWindows implements OnDestroy {
  private readonly channel =
    typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel('quendra.session');

  private readonly heard: Observable<WindowNews | Talk> = this.channel
    ? fromEvent<MessageEvent<WindowNews | Talk>>(this.channel, 'message').pipe(
        map(({ data }) => data),
        filter(Boolean),
      )
    : NEVER;
  readonly news = this.heard.pipe(filter((said): said is WindowNews => 'event' in said));
  private readonly talk = this.heard.pipe(
    filter((said): said is Talk => 'asks' in said || 'answers' in said),
  );

  /** What this window would lose if the session ended, as translation keys of questions. */
  losses: () => string[] = () => [];

  private readonly locks = globalThis.navigator?.locks;
  private readonly key = uuid();
  private leave = () => {};

  constructor() {
    this.talk.subscribe((talk) => {
      if (!('asks' in talk)) return;
      const answer = { answers: talk.asks, from: this.key, losses: this.losses() };
      this.channel?.postMessage(answer satisfies Talk);
    });
    const stay = () => new Promise<void>((resolve) => (this.leave = resolve));
    this.locks?.request(WINDOW + this.key, stay).catch(goOnWith());
  }

  /** What the other windows would lose by now. A busy one is waited for. */
  async lossesElsewhere(): Promise<string[]> {
    const asks = uuid();
    const losses = new Set<string>();
    const heard = new Set([this.key]);
    const answers = this.talk.subscribe((talk) => {
      if (!('answers' in talk) || talk.answers !== asks) return;
      heard.add(talk.from);
      for (const loss of talk.losses) losses.add(loss);
    });
    this.channel?.postMessage({ asks } satisfies Talk);
    if (await this.isSilent(heard)) losses.add(UNKNOWN_LOSS);
    answers.unsubscribe();
    return [...losses];
  }

  /** Whether a window that is there hasn't been heard in time. */
  private async isSilent(heard: ReadonlySet<string>): Promise<boolean> {
    if (!this.locks) {
      await pause(UNCOUNTED_ANSWER_WITHIN_MS);
      return false;
    }
    const end = performance.now() + ANSWER_WITHIN_MS;
    for (;;) {
      const { held = [] } = await this.locks.query();
      const windows = held.flatMap(({ name = '' }) =>
        name.startsWith(WINDOW) ? name.slice(WINDOW.length) : [],
      );
      if (windows.every((key) => heard.has(key))) return false;
      if (performance.now() > end) return true;
      await pause(LOOK_EVERY_MS);
    }
  }

  tell(event: WindowNews['event'], idreg: number | 'new'): void {
    if (idreg !== 'new') this.channel?.postMessage({ event, idreg } satisfies WindowNews);
  }

  ngOnDestroy(): void {
    this.channel?.close();
    this.leave();
  }
}
