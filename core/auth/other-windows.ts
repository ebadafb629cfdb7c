import { Injectable, type OnDestroy } from '@angular/core';
import { uuid } from '@core/util/uuid';
import { filter, firstValueFrom, fromEvent, map, NEVER, type Observable, takeUntil, timer } from 'rxjs';

/** What a window tells the others of the same browser: who came in, went, or goes on with a new token. */
export interface WindowNews {
  event: 'entered' | 'left' | 'renewed';
  idreg: number;
}

/** A question to all other windows, and what each of them answers. */
type Talk = { asks: string } | { answers: string; loss?: string };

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

  /** What this window would lose if the session ended, as the translation key of a question. */
  loss: () => string | undefined = () => undefined;

  constructor() {
    this.talk.subscribe((talk) => {
      const loss = 'asks' in talk && this.loss();
      if (loss) this.channel?.postMessage({ answers: talk.asks, loss } satisfies Talk);
    });
  }

  /** What any other window would lose by now; one that says nothing has nothing to lose. */
  lossElsewhere(): Promise<string | undefined> {
    const asks = uuid();
    const answer = this.talk.pipe(
      map((talk) => ('answers' in talk && talk.answers === asks ? talk.loss : undefined)),
      filter(Boolean),
      takeUntil(timer(ANSWER_WITHIN_MS)),
    );
    const heard = firstValueFrom(answer, { defaultValue: undefined });
    this.channel?.postMessage({ asks } satisfies Talk);
    return heard;
  }

  tell(event: WindowNews['event'], idreg: number | 'new'): void {
    if (idreg !== 'new') this.channel?.postMessage({ event, idreg } satisfies WindowNews);
  }

  ngOnDestroy(): void {
    this.channel?.close();
  }
}
