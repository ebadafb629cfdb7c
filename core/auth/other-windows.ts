import { Injectable, type OnDestroy } from '@angular/core';
import { filter, fromEvent, map, NEVER, type Observable } from 'rxjs';

/** What a window tells the others of the same browser: who came in, went, or goes on with a new token. */
export interface WindowNews {
  event: 'entered' | 'left' | 'renewed';
  idreg: number;
}

/** One browser has one session: its windows keep each other informed. */
@Injectable({ providedIn: 'root' })
export class OtherWindows implements OnDestroy {
  private readonly channel =
    typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel('quendra.session');

  readonly news: Observable<WindowNews> = this.channel
    ? fromEvent<MessageEvent<WindowNews>>(this.channel, 'message').pipe(
        map(({ data }) => data),
        filter((news) => !!news?.event),
      )
    : NEVER;

  tell(event: WindowNews['event'], idreg: number | 'new'): void {
    if (idreg !== 'new') this.channel?.postMessage({ event, idreg } satisfies WindowNews);
  }

  ngOnDestroy(): void {
    this.channel?.close();
  }
}
