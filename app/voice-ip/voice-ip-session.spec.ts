/*
 * Checks how a call session takes its name, answers, holds, mutes, hangs up and outlives a lost
 * line or an unplugged microphone. Sessions run on a FakeCall, whose reports and agreements the
 * tests set off by hand, while a stubbed navigator hands out the microphone. The microphone mock
 * and its track are shared by the tests, so calls counted or answers queued in one could reach the
 * next unless they are reset.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FakeCall } from './testing';
import { VoiceIpSession } from './voice-ip-session';

const track = Object.assign(new EventTarget(), { stop: vi.fn(), enabled: true });
const microphone = vi.fn(async () => ({ getTracks: () => [track] }));

/**
 * No reachability or microphone callbacks are given, so the session takes the exchange as
 * reachable and never asks whether it is heard.
 */
function sessionOf(call: FakeCall, originator: 'local' | 'remote' = 'remote', linkedId?: string) {
  const request = { getHeader: (name: string) => (name === 'Alert-Info' ? 'Centraleta' : undefined) };
  return new VoiceIpSession({ originator, session: call, request }, { serverKey: 'costa:s1', linkedId });
}
const incoming = () => new FakeCall({ uri: {} }, { display_name: 'Anna Puig', uri: { user: '600111222' } });

describe('a call', () => {
  beforeEach(() => {
    vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: microphone } });
    track.stop.mockClear();
  });
  afterEach(() => vi.unstubAllGlobals());

  // These sessions are built before beforeEach stubs the navigator, which works because the
  // constructor doesn't touch it. The name falls back from linked id to the user of the address,
  // then to the display name: without a user, 'Anna' gives costa:s1:Anna.
  it.each([
    [sessionOf(incoming(), 'remote', '77.1'), 'costa:s1:77.1', 'Centraleta'],
    [sessionOf(incoming()), 'costa:s1:600111222', 'Centraleta'],
    [sessionOf(new FakeCall({ uri: {} }, { display_name: 'Anna', uri: {} })), 'costa:s1:Anna', 'Centraleta'],
    [sessionOf(new FakeCall({ uri: {} }, { uri: { user: '1003' } }), 'local'), 'costa:s1:1003', ''],
  ])('is known by what the exchange says of it', (session, id, kind) => {
    expect([session.id, session.typeIncomingCall]).toEqual([id, kind]);
  });

  it('survives impatient fingers', async () => {
    const call = incoming();
    const session = sessionOf(call);
    // The second answer finds the first still opening the microphone and returns false.
    await Promise.all([session.acceptCall(), session.acceptCall()]);
    session.toggleHold();
    session.toggleHold();
    expect([call.state, call.held, call.agreements.length]).toEqual(['talking', true, 1]);
    // Until the other side agrees, a further toggle is turned away; this agreement lets the next
    // one take the call off hold.
    call.agreements[0]();
    session.toggleHold();
    expect(call.held).toBe(false);
    session.endCall();
    session.endCall();
    expect(track.stop).toHaveBeenCalledTimes(1);
  });

  // The limit is 60 seconds from 'disconnected', and 'failed' doesn't start it anew: failing after
  // 1 second, the call still ends at 60.
  it.each([
    ['comes back', 20, 'connected', 'talking'],
    ['stays away', 61, undefined, 'over'],
    ['is given up by the browser', 1, 'failed', 'over'],
    ['comes back after that', 59, 'completed', 'talking'],
  ])('ends when the voices stay away: one that %s', (_what, seconds, then, state) => {
    vi.useFakeTimers();
    const call = incoming();
    const session = sessionOf(call);
    const connection = Object.assign(new EventTarget(), { iceConnectionState: 'connected' });
    const become = (next: string) => {
      // The state is set before the event goes out, because the session reads it from the event's
      // target.
      connection.iceConnectionState = next;
      connection.dispatchEvent(new Event('iceconnectionstatechange'));
    };
    call.report('peerconnection', { peerconnection: connection });
    call.report('accepted');
    become('disconnected');
    expect([session.isSilent, call.state]).toEqual([true, 'talking']);
    vi.advanceTimersByTime(seconds * 1000);
    if (then) become(then);
    // Goes past the limit in every row: 20 + 60 = 80 seconds shows that the timer was cleared, not
    // merely still running.
    vi.advanceTimersByTime(60_000);
    expect([session.isSilent, call.state]).toEqual([false, state]);
    vi.useRealTimers();
  });

  it('takes another microphone in place of one that is unplugged, as soon as there is one', async () => {
    const devices = Object.assign(new EventTarget(), { getUserMedia: microphone });
    vi.stubGlobal('navigator', { mediaDevices: devices });
    const tracks = ['old', 'new'].map(() =>
      Object.assign(new EventTarget(), { stop: vi.fn(), enabled: true }),
    );
    for (const one of tracks) microphone.mockResolvedValueOnce({ getTracks: () => [one] });
    const call = incoming();
    // The sender to change is found by its track, so it has to hold the very one that ends.
    const sender = { track: tracks[0], replaceTrack: vi.fn() };
    Object.assign(call, { connection: { getSenders: () => [sender] } });
    const noMicrophone = vi.fn();
    const event = { originator: 'remote' as const, session: call, request: { getHeader: () => undefined } };
    await new VoiceIpSession(event, { serverKey: 'costa:s1', noMicrophone }).acceptCall();

    tracks[0].enabled = false;
    // The reset drops the answer still queued, which would otherwise be handed out before this
    // refusal.
    microphone.mockReset().mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
    tracks[0].dispatchEvent(new Event('ended'));
    await vi.waitFor(() => expect(noMicrophone).toHaveBeenCalledTimes(1));
    // Has to be in place before the device change, which asks for a microphone at once.
    microphone.mockResolvedValue({ getTracks: () => [tracks[1]] });
    devices.dispatchEvent(new Event('devicechange'));
    await vi.waitFor(() => expect(sender.replaceTrack).toHaveBeenCalledWith(tracks[1]));
    // The mute set on the old track is carried over to the new one.
    expect(tracks[1].enabled).toBe(false);
    call.terminate();
    expect(tracks[1].stop).toHaveBeenCalledTimes(1);
    microphone.mockReset().mockResolvedValue({ getTracks: () => [track] });
  });

  it('goes on ringing without a microphone', async () => {
    microphone.mockRejectedValueOnce(new DOMException('', 'NotFoundError'));
    const call = incoming();
    await expect(sessionOf(call).acceptCall()).rejects.toThrow();
    expect(call.state).toBe('ringing');
  });

  it('finds its way back from a muted microphone', () => {
    const call = incoming();
    const session = sessionOf(call);
    session.toggleAudioMute();
    expect([session.isAudioMuted, session.isMuted]).toEqual([true, false]);
    session.toggleMute();
    // Muted means audio and video together, so with audio alone muted the first press mutes both
    // and the second frees both.
    expect(session.isMuted).toBe(true);
    session.toggleMute();
    expect(session.isAudioMuted).toBe(false);
  });
});
