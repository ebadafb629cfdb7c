import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RTCPeerConnection } from 'werift';

/** Milliseconds of speech in a packet, and how many samples of 48 kHz these are. */
const PACKET_MS = 20;
const SAMPLES = 48 * PACKET_MS;
const SILENCE = 127;

/** The packets of a recording in an Ogg file, without its two headers. */
function packetsOf(file: string): Buffer[] {
  const data = readFileSync(join(import.meta.dirname, file));
  const packets: Buffer[] = [];
  let rest: Buffer[] = [];
  for (let page = 0; page < data.length;) {
    const lengths = data.subarray(page + 27, page + 27 + data[page + 26]);
    let at = page + 27 + lengths.length;
    for (const length of lengths) {
      rest.push(data.subarray(at, at + length));
      at += length;
      if (length === 255) continue;
      packets.push(Buffer.concat(rest));
      rest = [];
    }
    page = at;
  }
  return packets.slice(2);
}

let recording: Buffer[] | undefined;

/** One person's ear and mouth in a call. */
export class Voice {
  /** What arrived from the other side: 0 is as loud as can be, 127 silence. */
  private heard = { packets: 0, loudest: SILENCE };
  isSilent = false;
  private timer?: NodeJS.Timeout;

  private constructor(
    private readonly line: RTCPeerConnection,
    private readonly speak: (packet: Buffer, number: number) => void,
  ) {}

  /** Loaded at the first call: few who use the sandbox telephone. */
  static async create(): Promise<Voice> {
    const { MediaStreamTrack, RTCPeerConnection, RTCRtpCodecParameters, RtpHeader, RtpPacket, ...werift } =
      await import('werift');
    const opus = new RTCRtpCodecParameters({ mimeType: 'audio/opus', clockRate: 48_000, channels: 2 });
    const line = new RTCPeerConnection({
      iceServers: [],
      iceUseDefaultStunServer: false,
      iceAdditionalHostAddresses: ['127.0.0.1'],
      // Over IPv6 a browser that looks for a new way keeps to the old one, and neither side speaks on the other's.
      iceUseIpv6: false,
      codecs: { audio: [opus], video: [] },
      headerExtensions: { audio: [werift.useSdesMid(), werift.useAudioLevelIndication()], video: [] },
    });
    const mouth = new MediaStreamTrack({ kind: 'audio' });
    line.addTransceiver(mouth, { direction: 'sendrecv' });
    const voice = new Voice(line, (payload, number) => {
      const header = new RtpHeader({
        payloadType: 96,
        sequenceNumber: number & 0xffff,
        timestamp: (number * SAMPLES) >>> 0,
        marker: number === 0,
        ssrc: 1,
      });
      mouth.writeRtp(new RtpPacket(header, payload));
    });
    line.onTrack.subscribe((track) => {
      track.onReceiveRtp.subscribe((_packet, extensions) => {
        const told = extensions?.['urn:ietf:params:rtp-hdrext:ssrc-audio-level'] as
          { level: number } | undefined;
        voice.heard.packets++;
        voice.heard.loudest = Math.min(voice.heard.loudest, told?.level ?? SILENCE);
      });
    });
    return voice;
  }

  /** What was heard since the last time. */
  listen(): { packets: number; loudest: number } {
    const { heard } = this;
    this.heard = { packets: 0, loudest: SILENCE };
    return heard;
  }

  async offer(): Promise<string> {
    await this.line.setLocalDescription(await this.line.createOffer());
    return this.line.localDescription?.sdp ?? '';
  }

  async answer(sdp: string): Promise<string> {
    await this.line.setRemoteDescription({ type: 'offer', sdp });
    await this.line.setLocalDescription(await this.line.createAnswer());
    return this.line.localDescription?.sdp ?? '';
  }

  async accepted(sdp: string): Promise<void> {
    await this.line.setRemoteDescription({ type: 'answer', sdp });
  }

  /** Says the same sentence again and again; the clock counts the packets, since ticks come late. */
  begin(): void {
    recording ??= packetsOf('voice.opus');
    const began = performance.now();
    let said = 0;
    this.timer = setInterval(() => {
      for (const due = (performance.now() - began) / PACKET_MS; said < due; said++) {
        if (!this.isSilent) this.speak(recording![said % recording!.length], said);
      }
    }, PACKET_MS);
    this.timer.unref();
  }

  end(): void {
    clearInterval(this.timer);
    void this.line.close();
  }
}
