/*
 * Plays the absent party of a SIP call with one console: signalling goes out through the
 * telephone, sound through a Voice. A call starts either with `ring()`, which sends the INVITE
 * itself, or with `called()`, which takes one from the console and leaves it ringing until
 * `answer()`. Whatever the console sends afterwards enters through `hear()`, which hands responses
 * to `hearAnswer()`. Both directions share the dialog's two addresses, the stored invitation and
 * the state, and changes of state are reported to the callback given at construction.
 */
import { randomBytes } from 'node:crypto';
import { quoted, SipMessage, uriOf } from './sip.ts';
import { Voice } from './voice.ts';

export interface Caller {
  /** Number or extension. */
  from: string;
  /** As the exchange shows it; the number without one. */
  name?: string;
  linkedId?: string;
  /** What kind of call it is, such as the queue that it comes from. */
  alertInfo?: string;
}

/** One console's telephone, as a call needs it. */
export interface Telephone {
  readonly host: string;
  readonly extension: string;
  /** Where its requests go to. */
  readonly contact: string;
  send(message: SipMessage): void;
}

const id = () => randomBytes(8).toString('hex');
/**
 * SIP requires every branch to begin with these characters; the random part after them tells
 * transactions apart.
 */
const BRANCH = 'z9hG4bK';

/** Somebody who isn't there speaks with a console: they ring, or are called. */
export class Call {
  readonly id = id();
  readonly linkedId: string;
  /** Somebody has spoken in it. */
  isCounted = false;
  state: 'ringing' | 'answered' | 'ended' = 'ringing';
  /** Why it has ended. */
  why = '';
  onHold = false;
  referredTo = '';

  private voice?: Voice;
  private sequence = 1;
  /**
   * The INVITE that opened the call, from either side. CANCEL, the ACK of a refusal and late
   * replies are built from it.
   */
  private invitation?: SipMessage;
  /** Who speaks to whom, as every request of this call says it. */
  private dialog = { from: '', to: '' };
  private contact: string;

  constructor(
    public telephone: Telephone,
    readonly caller: Caller,
    private readonly changed: (call: Call) => void,
    readonly callId = `${id()}@quendra.test`,
  ) {
    // Without a given one, seconds and a number from the id are joined: an id beginning `00ff` at
    // second 1700000000 gives `1700000000.255`.
    this.linkedId =
      caller.linkedId ?? `${Math.floor(Date.now() / 1000)}.${parseInt(this.id.slice(0, 4), 16)}`;
    this.contact = telephone.contact;
  }

  /** What it has heard since it was last asked. */
  get heard(): { packets: number; loudest: number } {
    return this.voice?.listen() ?? { packets: 0, loudest: 127 };
  }

  /** Rings at the console. */
  async ring(): Promise<void> {
    const { telephone, caller } = this;
    const { host, extension } = telephone;
    const name = quoted(caller.name ?? caller.from);
    this.dialog = {
      from: `${name} <sip:${caller.from}@${host}>;tag=${id()}`,
      to: `<sip:${extension}@${host}>`,
    };
    this.voice = await Voice.create();
    const offer = await this.voice.offer();
    // The caller may have given up while the voice was being prepared. Nothing has been sent by
    // then, so dropping the voice is enough.
    if (this.state !== 'ringing') return this.voice.end();
    this.invitation = this.request('INVITE', offer, {
      'X-Asterisk-Linkedid': this.linkedId,
      'X-Asterisk-Uniqueid': `${this.linkedId}-1`,
      'Alert-Info': caller.alertInfo ?? '',
    });
    telephone.send(this.invitation);
  }

  /** The console calls; somebody will answer. */
  async called(invitation: SipMessage): Promise<void> {
    this.invitation = invitation;
    this.contact = uriOf(invitation.get('Contact'));
    // Seen from this side the addresses swap: the console's To, with a tag added, becomes our
    // From. This must be set before the 180 below, which takes its tag from here.
    this.dialog = { from: `${invitation.get('To')};tag=${id()}`, to: invitation.get('From') };
    this.telephone.send(invitation.reply(100, 'Trying'));
    this.telephone.send(this.reply(invitation, 180, 'Ringing'));
  }

  async answer(): Promise<void> {
    const { invitation } = this;
    if (!invitation || this.state !== 'ringing') return;
    this.voice = await Voice.create();
    const answer = await this.voice.answer(invitation.body);
    // Asked through the getter because TypeScript still holds `state` to be 'ringing' from the
    // check above, although a CANCEL may have arrived during the waits.
    if (this.hasEnded) return this.voice.end();
    this.telephone.send(this.reply(invitation, 200, 'OK', answer));
    this.begin();
  }

  /** What the console says of this call. */
  async hear(message: SipMessage): Promise<void> {
    if (message.status) return this.hearAnswer(message);
    switch (message.method) {
      case 'ACK':
        return;
      case 'CANCEL':
        this.telephone.send(message.reply(200, 'OK'));
        // A CANCEL gets its own 200, and the pending INVITE a separate 487. Once answered, the
        // call goes on unaffected.
        if (this.state !== 'ringing' || !this.invitation) return;
        this.telephone.send(this.reply(this.invitation, 487, 'Request Terminated'));
        return this.end('cancelled');
      case 'BYE':
        this.telephone.send(message.reply(200, 'OK'));
        return this.end('hung up');
      case 'INVITE': {
        // An INVITE within the call renegotiates it: `sendonly` or `inactive` puts it on hold, and
        // a body with neither resumes it.
        this.onHold = /a=(sendonly|inactive)/.test(message.body);
        if (this.voice) this.voice.isSilent = this.onHold;
        const answer = await this.voice?.answer(message.body);
        this.telephone.send(this.reply(message, 200, 'OK', answer));
        return this.changed(this);
      }
      case 'REFER':
        this.telephone.send(message.reply(202, 'Accepted'));
        // Stored before hanging up, so that the callback already finds the target when it is told
        // of the end.
        this.referredTo = uriOf(message.get('Refer-To'));
        return this.hangUp('transferred');
      default:
        this.telephone.send(message.reply(200, 'OK'));
    }
  }

  /** The caller gives up, or has said everything. */
  hangUp(why = 'hung up by the caller'): void {
    if (this.hasEnded) return;
    // An answered call ends with BYE. While ringing, a From equal to ours means that we sent the
    // INVITE and must cancel it; otherwise the console's own INVITE is declined. With no INVITE
    // yet, nothing is sent.
    if (this.state === 'answered') this.telephone.send(this.request('BYE'));
    else if (this.invitation?.get('From') === this.dialog.from) {
      const { headers } = this.invitation;
      // A CANCEL is matched to its INVITE by the same Via branch and sequence number, so these are
      // copied instead of made anew: `1 INVITE` becomes `1 CANCEL`.
      const kept = headers.filter(([name]) => /^(via|max-forwards|from|to|call-id)$/i.test(name));
      const start = this.invitation.start.replace('INVITE', 'CANCEL');
      const sequence = this.invitation.get('CSeq').replace('INVITE', 'CANCEL');
      this.telephone.send(new SipMessage(start, [...kept, ['CSeq', sequence]]));
    } else if (this.invitation) this.telephone.send(this.reply(this.invitation, 486, 'Busy Here'));
    this.end(why);
  }

  /** A line was lost, and the console hasn't come back on another one. */
  leave(telephone: Telephone): void {
    // A line that took over the call has replaced `telephone`, so the old line's late notice then
    // does nothing.
    if (this.telephone === telephone) this.end('line lost');
  }

  end(why: string): void {
    // The first reason stands: the 487 that follows our own CANCEL arrives here again and changes
    // nothing.
    if (this.hasEnded) return;
    this.state = 'ended';
    this.why = why;
    this.voice?.end();
    this.changed(this);
  }

  private get hasEnded(): boolean {
    return this.state === 'ended';
  }

  private async hearAnswer(answer: SipMessage): Promise<void> {
    if (answer.method !== 'INVITE' || answer.status < 200) return;
    // The console's To now carries its tag, which the ACK and later requests must repeat.
    this.dialog.to = answer.get('To');
    if (answer.status >= 300) {
      // The ACK of a refusal belongs to the INVITE's transaction and reuses its branch; that of a
      // 200 gets a new one.
      const branch = this.invitation?.get('Via').split('branch=')[1];
      this.telephone.send(this.request('ACK', '', {}, branch));
      // Cuts off `SIP/2.0 `, so `SIP/2.0 486 Busy Here` leaves `486 Busy Here`.
      return this.end(answer.start.slice(8));
    }
    this.contact = uriOf(answer.get('Contact')) || this.contact;
    this.telephone.send(this.request('ACK'));
    // The console picked up just as the caller gave up: its 200 still needs the ACK, and then a
    // BYE to end what it believes is open.
    if (this.hasEnded) return this.telephone.send(this.request('BYE'));
    // A repeated 200 is acknowledged again but doesn't begin the call twice.
    if (this.state === 'answered') return;
    await this.voice?.accepted(answer.body);
    this.begin();
  }

  private begin(): void {
    this.state = 'answered';
    this.voice?.begin();
    this.changed(this);
  }

  private reply(request: SipMessage, status: number, reason: string, sdp = ''): SipMessage {
    const { host } = this.telephone;
    // Only the one who was called has still to say who they are.
    const to = /;tag=/.test(request.get('To')) ? request.get('To') : this.dialog.from;
    return request.reply(
      status,
      reason,
      {
        To: to,
        Contact: `<sip:${this.caller.from}@${host};transport=ws>`,
        'Content-Type': sdp && 'application/sdp',
      },
      sdp,
    );
  }

  private request(
    method: string,
    body = '',
    more: Record<string, string> = {},
    branch = `${BRANCH}${id()}`,
  ): SipMessage {
    const { host } = this.telephone;
    // An ACK carries the number of its INVITE, which is 1 as the first request of `ring()`; a BYE
    // after it gets 2. Headers with empty values are dropped below, such as Alert-Info when the
    // caller has none.
    const sequence = method === 'ACK' ? 1 : this.sequence++;
    return new SipMessage(
      `${method} ${this.contact} SIP/2.0`,
      Object.entries({
        Via: `SIP/2.0/WS ${host};branch=${branch}`,
        'Max-Forwards': '70',
        From: this.dialog.from,
        To: this.dialog.to,
        'Call-ID': this.callId,
        CSeq: `${sequence} ${method}`,
        Contact: `<sip:${this.caller.from}@${host};transport=ws>`,
        'Content-Type': body && 'application/sdp',
        ...more,
      }).filter(([, value]) => value),
      body,
    );
  }
}
