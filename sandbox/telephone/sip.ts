/** A message between telephones, as far as an exchange reads it. */
export class SipMessage {
  constructor(
    readonly start: string,
    readonly headers: [name: string, value: string][],
    readonly body = '',
  ) {}

  static parse(text: string): SipMessage | null {
    const end = text.indexOf('\r\n\r\n');
    if (end < 0) return null;
    const [start, ...lines] = text.slice(0, end).split('\r\n');
    const headers = lines.map((line): [string, string] => {
      const colon = line.indexOf(':');
      return [line.slice(0, colon).trim(), line.slice(colon + 1).trim()];
    });
    return new SipMessage(start, headers, text.slice(end + 4));
  }

  /** Of an answer; 0 in a request. */
  get status(): number {
    return this.start.startsWith('SIP/2.0 ') ? Number(this.start.split(' ')[1]) : 0;
  }
  /** What is asked, or was. */
  get method(): string {
    return this.status ? (this.get('CSeq').split(' ')[1] ?? '') : this.start.split(' ')[0];
  }
  /** The name before the "@" of whom a request is for. */
  get target(): string {
    return userOf(this.start.split(' ')[1] ?? '');
  }
  get callId(): string {
    return this.get('Call-ID');
  }

  get(name: string): string {
    return this.headers.find(([key]) => key.toLowerCase() === name.toLowerCase())?.[1] ?? '';
  }

  /** The same message with other first headers of these names; an empty value drops one. */
  with(changes: Record<string, string>, start = this.start): SipMessage {
    const left = new Map(Object.entries(changes));
    const headers = this.headers.flatMap(([name, value]): [string, string][] => {
      const change = left.get(name);
      left.delete(name);
      return change === undefined ? [[name, value]] : change ? [[name, change]] : [];
    });
    return new SipMessage(
      start,
      [...headers, ...left].filter(([, value]) => value),
      this.body,
    );
  }

  /** An answer to this request. */
  reply(status: number, reason: string, headers: Record<string, string> = {}, body = ''): SipMessage {
    const kept = this.headers.filter(([name]) => /^(via|from|to|call-id|cseq|record-route)$/i.test(name));
    return new SipMessage(`SIP/2.0 ${status} ${reason}`, kept, body).with(headers);
  }

  toString(): string {
    const length = Buffer.byteLength(this.body);
    const lines = this.headers.filter(([name]) => !/^content-length$/i.test(name));
    return [
      this.start,
      ...lines.map(([name, value]) => `${name}: ${value}`),
      `Content-Length: ${length}`,
      '',
      this.body,
    ].join('\r\n');
  }
}

export const userOf = (address: string) => /sips?:([^@;>]+)@/i.exec(address)?.[1] ?? '';
export const uriOf = (address: string) => /<([^>]+)>/.exec(address)?.[1] ?? address.split(';')[0];

/** A name as it stands before an address; a quotation mark in it would end it. */
export const quoted = (name: string) => `"${name.replace(/[\\"]/g, '\\$&')}"`;
