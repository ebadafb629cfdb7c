import { markTold } from '@core/util/told';
/** An answer came back for a session that is over; whoever asked for it is no longer there. */
export class SessionEndedError extends Error {
  constructor() {
    super('auth.sessionEnded');
    markTold(this);
  }
}

/** The servers keep pointing at each other. */
export class RedirectLoopError extends Error {
  constructor() {
    super('auth.redirectLoop');
  }
}

export type SessionAction = 'login' | 'refresh' | 'logout';

/** What the session needs of the world around it. */
export interface SessionPorts<User> {
  read(): Promise<User | null | undefined>;
  store(user: User): Promise<unknown>;
  forget(): Promise<unknown>;
  /** Whether the record is of the user who is signed in now. */
  isPresent(user: User): boolean;
  tokenOf(user: User | null | undefined): string;
  /** Asks the back-end for a new user record in exchange for the token. */
  renew(token: string): Promise<User>;
  /** Renews while no other window does: the next one has to find the new token stored. */
  alone<T>(renewal: () => Promise<T>): Promise<T>;
  /** Follows the answer to another environment; true when the same question must be asked there. */
  redirect(answer: User): boolean;
  /** Marks where the console asks now; answers the way back there. */
  here(): () => void;
  /** The session is over: whatever belongs to it ends at once. */
  ended(): void;
  /** Someone entered or left. */
  changed(action: SessionAction, user: User | null): void;
  /** A new token, the same person. */
  renewed(): void;
}

const MAX_REDIRECTS = 3;

/**
 * Who is signed in, from the first answer to the last. Every session has a number: an answer that was
 * asked for under another number is dropped, so nobody is signed in again after having left.
 */
export class Session<User> {
  isAuthenticated = false;
  private number = 0;
  private renewal: Promise<User> | null = null;
  /** Tokens that this session has renewed: requests sent with them are still its own. */
  private readonly spent = new Set<string>();

  constructor(private readonly world: SessionPorts<User>) {}

  async login(ask: () => Promise<User>): Promise<User> {
    const number = this.number;
    return this.enter(await this.follow(ask, number), 'login');
  }

  /** One renewal however many ask for it, and everybody gets its answer. */
  refresh(): Promise<User> {
    if (!this.renewal) {
      const { number } = this;
      const renewal = this.world
        .alone(() => this.renew(number))
        .finally(() => {
          if (this.renewal === renewal) this.renewal = null;
        });
      this.renewal = renewal;
    }
    return this.renewal;
  }

  /** Whether a request sent with this token was sent by the user who is signed in now. */
  owns(token: string, current: string): boolean {
    return token === current || this.spent.has(token);
  }

  /** A valid token for one that has expired; renewed only when nobody did it since. */
  async exchange(expired: string): Promise<string> {
    const current = this.world.tokenOf(await this.world.read());
    if (!this.owns(expired, current)) throw new SessionEndedError();
    return expired === current ? this.world.tokenOf(await this.refresh()) : current;
  }

  /** Another window of the same user has renewed the token; requests sent with the former one are still their own. */
  succeed(former: string): void {
    this.spent.add(former);
  }

  /** Takes the user of an answer as the one who is signed in. */
  async enter(user: User, action: 'login' | 'refresh'): Promise<User> {
    // Somebody else takes over, through an invitation to register for one: the former user leaves first.
    if (this.isAuthenticated && !this.world.isPresent(user)) await this.leave();
    const stays = this.isAuthenticated;
    this.isAuthenticated = true;
    if (action === 'login') this.start();
    const number = this.number;
    await this.world.store(user);
    if (number !== this.number) throw new SessionEndedError();
    if (stays && action === 'refresh') this.world.renewed();
    // Whoever signed the user in hears of it first, the listeners afterwards.
    else if (!stays) setTimeout(() => void this.announce(action, number));
    return user;
  }

  /** Nothing of the user stays behind, with or without network. */
  async leave(): Promise<void> {
    this.isAuthenticated = false;
    this.start();
    this.world.ended();
    try {
      await this.world.forget();
    } finally {
      this.world.changed('logout', null);
    }
  }

  private start() {
    this.number++;
    this.renewal = null;
    this.spent.clear();
  }

  private async renew(number: number): Promise<User> {
    const token = this.world.tokenOf(await this.world.read());
    // While another window renewed, somebody else may have signed in here.
    if (number !== this.number) throw new SessionEndedError();
    // Somebody else's refusal has ended it meanwhile, and said so.
    if (!token) throw new SessionEndedError();
    const answer = await this.follow(() => this.world.renew(token), number);
    this.spent.add(token);
    return this.enter(answer, 'refresh');
  }

  private async follow(ask: () => Promise<User>, number: number): Promise<User> {
    const goBack = this.world.here();
    try {
      for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
        const answer = await ask();
        if (number !== this.number) throw new SessionEndedError();
        if (!this.world.redirect(answer)) return answer;
      }
      throw new RedirectLoopError();
    } catch (error) {
      // Whoever isn't let in elsewhere asks again where they came from.
      if (number === this.number) goBack();
      throw error;
    }
  }

  private async announce(action: SessionAction, number: number) {
    const user = await this.world.read();
    if (number === this.number) this.world.changed(action, user ?? null);
  }
}
