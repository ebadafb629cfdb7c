import { Injectable, type OnDestroy } from '@angular/core';
import { pause } from '@core/util/pause';
import { uuid } from '@core/util/uuid';
import { filter, fromEvent, map, NEVER, type Observable } from 'rxjs';

/** What a window tells the others of the same browser: who came in, went, or goes on with a new token. */
export interface WindowNews {
  event: 'entered' | 'left' | 'renewed';
  idreg: number;
}

/** A question to all other windows, and what each of them answers. */
type Talk = { asks: string } | { answers: string; loss: string };

const ANSWER_WITHIN_MS = 500;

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

  constructor() {
    this.talk.subscribe((talk) => {
      if (!('asks' in talk)) return;
      for (const loss of this.losses())
        this.channel?.postMessage({ answers: talk.asks, loss } satisfies Talk);
    });
  }

  /** What the other windows would lose by now; one that says nothing has nothing to lose. */
  async lossesElsewhere(): Promise<string[]> {
    const asks = uuid();
    const losses = new Set<string>();
    const answers = this.talk.subscribe((talk) => {
      if ('answers' in talk && talk.answers === asks) losses.add(talk.loss);
    });
    this.channel?.postMessage({ asks } satisfies Talk);
    await pause(ANSWER_WITHIN_MS);
    answers.unsubscribe();
    return [...losses];
  }

  tell(event: WindowNews['event'], idreg: number | 'new'): void {
    if (idreg !== 'new') this.channel?.postMessage({ event, idreg } satisfies WindowNews);
  }

  ngOnDestroy(): void {
    this.channel?.close();
  }
}
