import { inject, Injectable, InjectionToken } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  firstValueFrom,
  map,
  type Observable,
  race,
  skip,
  Subject,
  timer,
} from 'rxjs';
import { NetworkPlugin } from '../plugins/network.plugin';
import { pause } from '../util/pause';
import { joinUrl } from './urls';

export type Presence = 'there' | 'no-network' | 'no-server';

/** What a gateway says of a server behind it that doesn't answer. */
export const isGatewayFailure = (status: number): boolean => [502, 503, 504].includes(status);

/** A server that takes its time is there: it has as long as for any other answer. */
const ANSWER_WITHIN_MS = 30_000;
/** A line that was dead keeps its questions: by then another one is on its way. */
const NEXT_QUESTION_AFTER_MS = 8_000;
const FIRST_PAUSE_MS = 1_000;
const LONGEST_PAUSE_MS = 10_000;
/** How long somebody who goes on as soon as the network is back waits for the server's first answer. */
const RETURNS_WITHIN_MS = 2_000;

/** Asks the back-end something that it answers to everybody; what it says doesn't matter. */
export const ASK_SERVER = new InjectionToken<() => Promise<boolean>>('ASK_SERVER', {
  providedIn: 'root',
  factory: () => async () => {
    const options = {
      cache: 'no-store',
      credentials: 'include',
      signal: AbortSignal.timeout(ANSWER_WITHIN_MS),
    } as const;
    const { status } = await fetch(joinUrl(AppConfig.api, 'checkAppMantinance'), options);
    return !isGatewayFailure(status);
  },
});

/**
 * The one answer to "is the server there?", for the banner, the requests and whoever waits for its return. A request
 * without an answer makes it doubtful: then the server is asked, until it answers.
 */
@Injectable({ providedIn: 'root' })
export class ServerPresence {
  private readonly ask = inject(ASK_SERVER);
  private readonly state = new BehaviorSubject<Presence>('there');
  private asking?: Promise<void>;
  private askAgain = () => {};
  /** The network is back; whether the server is there is being asked. */
  private isReturning = false;

  /** Every return of the server. */
  readonly returned: Observable<void> = this.state.pipe(
    distinctUntilChanged(),
    skip(1),
    filter((state) => state === 'there'),
    map(() => undefined),
  );

  constructor() {
    const network = inject(NetworkPlugin);
    network.getStatus().then(
      ({ connected }) => connected || this.state.next('no-network'),
      () => undefined,
    );
    network.connectionChangedSubject.subscribe(({ connected }) => {
      this.isReturning = connected && this.now === 'no-network';
      if (!connected) this.state.next('no-network');
      else if (this.asking) this.askAgain();
      else void this.doubt();
    });
  }

  get now(): Presence {
    return this.state.value;
  }

  get isThere(): boolean {
    return this.now === 'there';
  }

  /** What to wait for before anything is refused, if there is something. */
  get returning(): Promise<unknown> | undefined {
    return this.isReturning ? Promise.race([this.asking, pause(RETURNS_WITHIN_MS)]) : undefined;
  }

  /** The text that says why nothing can be asked now. */
  get absence(): string {
    return this.now === 'no-network' ? 'api.internetConnectionRequired' : 'api.serverAway';
  }

  /** A request got no answer. Settles when the server has given one. */
  doubt(): Promise<void> {
    return (this.asking ??= this.untilAnswered().finally(() => {
      this.asking = undefined;
      this.isReturning = false;
      this.state.next('there');
    }));
  }

  private async untilAnswered(): Promise<void> {
    let isAnswered = false;
    const answers = new Subject<void>();
    const ask = async () => {
      isAnswered ||= await this.ask().catch(() => false);
      if (!isAnswered && this.isThere) this.state.next('no-server');
      answers.next();
    };
    for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
      void ask();
      await firstValueFrom(race(answers, timer(NEXT_QUESTION_AFTER_MS)));
      if (isAnswered) return;
      const called = new Promise<void>((resolve) => (this.askAgain = resolve));
      await firstValueFrom(race(answers.pipe(filter(() => isAnswered)), called, timer(pause)));
      if (isAnswered) return;
    }
  }
}
