/*
 * Plays the telephone and its calls in memory, so that a spec decides what the exchange and the
 * other side do. `fakeAgents` gives an `open` to hand to the code under test and the list of
 * agents it has made. Calls placed and calls that ring both pass through `begin`, which reports
 * them at once; from then on the test moves them with `report` and by running `agreements`.
 */
import type { CallReport, NewCall, OpenUserAgent, SipAccount, SipCall, SipReports } from './sip-user-agent';

/** A call whose other side is the test. */
export class FakeCall {
  readonly id = 'call';
  status = 0;
  connection = null;
  state: 'ringing' | 'talking' | 'over' = 'ringing';
  held = false;
  muted = { audio: false, video: false };
  /** Answers to a change of hold, in the order in which they were asked for. */
  readonly agreements: (() => void)[] = [];
  private readonly listeners: [CallReport, (event: unknown) => void][] = [];

  constructor(
    readonly local_identity: SipCall['local_identity'],
    readonly remote_identity: SipCall['remote_identity'],
  ) {}

  on = (report: CallReport, listener: (event: unknown) => void) => this.listeners.push([report, listener]);
  /**
   * The state changes before the listeners run, so a listener that asks `isEnded` during "ended"
   * hears true. The list is copied first: a listener added meanwhile waits for the next report.
   */
  report(report: CallReport, event: unknown = {}): void {
    if (report === 'accepted') this.state = 'talking';
    if (report === 'ended' || report === 'failed') this.state = 'over';
    for (const [name, listener] of [...this.listeners]) if (name === report) listener(event);
  }

  isInProgress = () => this.state === 'ringing';
  isEstablished = () => this.state === 'talking';
  isEnded = () => this.state === 'over';
  isReadyToReOffer = () => this.state === 'talking';
  isOnHold = () => ({ local: this.held, remote: false });
  isMuted = () => this.muted;
  answer = () => this.report('accepted');
  /**
   * Ending a call twice throws, so code that hangs up without looking at the state fails its spec.
   */
  terminate = () => {
    if (this.state === 'over') throw new Error('Invalid status');
    this.report('ended');
  };
  hold = (_options: object | undefined, done?: () => void) => this.changeHold(true, done);
  unhold = (_options: object | undefined, done?: () => void) => this.changeHold(false, done);
  /** How often the voices were to find a new way. */
  renegotiated = 0;
  /**
   * Shares the queue with hold and unhold, which lets a test see what was asked for first and
   * agree in that order.
   */
  renegotiate = (_options?: object, done?: () => void) => {
    this.renegotiated++;
    this.agreements.push(done ?? (() => undefined));
    return true;
  };
  mute = (media: object = {}) => void (this.muted = { ...this.muted, ...media });
  /**
   * Clears only the kinds that are named: with both muted, `{ audio: true }` leaves audio false
   * and video true.
   */
  unmute = (media: { audio?: boolean; video?: boolean } = {}) =>
    void (this.muted = {
      audio: this.muted.audio && !media.audio,
      video: this.muted.video && !media.video,
    });
  refer = () => undefined;

  /**
   * `held` flips at once, while `done` waits in `agreements` until the test calls it, like an
   * answer still on its way.
   */
  private changeHold(held: boolean, done: (() => void) | undefined) {
    this.held = held;
    this.agreements.push(done ?? (() => undefined));
    return true;
  }
}

/** A telephone without an exchange. */
class FakeAgent {
  isOn = false;
  readonly calls: FakeCall[] = [];
  readonly called: [target: string, options: unknown][] = [];

  constructor(
    readonly account: SipAccount,
    readonly reports: SipReports,
  ) {}

  start = () => void (this.isOn = true);
  stop = () => {
    this.isOn = false;
    // Calls that are already over are passed by, as `terminate` would throw on them.
    for (const call of this.calls) if (!call.isEnded()) call.terminate();
  };
  /**
   * Follows `isOn`, so a test can freeze the line by setting that to false without ending any
   * call.
   */
  isHeard = async () => this.isOn;
  call = (target: string, options: { fromDisplayName?: string }): SipCall => {
    this.called.push([target, options]);
    // "sip:1009@pbx" gives the user "1009"; a target of another form gives undefined.
    const [, user] = /sip:(.*)@/.exec(target) ?? [];
    const call = new FakeCall({ display_name: options.fromDisplayName, uri: {} }, { uri: { user } });
    return this.begin('local', call, {});
  };

  /** Somebody rings. */
  ring(headers: Record<string, string> = {}, name = 'Anna', user = '600111222'): FakeCall {
    const call = new FakeCall({ uri: {} }, { display_name: name, uri: { user } });
    this.begin('remote', call, headers);
    return call;
  }

  private begin(originator: NewCall['originator'], call: FakeCall, headers: Record<string, string>): SipCall {
    this.calls.push(call);
    const session = call as unknown as SipCall;
    // Runs before `call` or `ring` returns, so the receiver has its listeners on the call by the
    // time the test can report anything. Header names must match letter for letter.
    this.reports.called({ originator, session, request: { getHeader: (name) => headers[name] } });
    return session;
  }
}

/** Telephones that the test registers, rings on and cuts off. */
export function fakeAgents() {
  const agents: FakeAgent[] = [];
  const open: OpenUserAgent = async (account, reports) => {
    const agent = new FakeAgent(account, reports);
    agents.push(agent);
    return agent;
  };
  return { agents, open };
}
