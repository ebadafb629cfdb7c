import { UA, WebSocketInterface } from 'jssip';
import type { NewCall, SipAccount, SipReports, SipUserAgent } from './sip-user-agent';

/** Seconds between two signs of life, so that a dead line is noticed within two minutes. */
const REGISTRATION_S = 120;

export function openUserAgent(account: SipAccount, reports: SipReports): SipUserAgent {
  const { host, port, extension, password } = account;
  const socket = new WebSocketInterface(`ws://${host}:${port}/ws`);
  const agent = new UA({
    sockets: [socket],
    uri: `sip:${extension}@${host}`,
    password,
    register_expires: REGISTRATION_S,
  });
  let isOn = true;

  agent.on('registered', () => isOn && reports.registered());
  agent.on('disconnected', ({ reason }) => isOn && reports.lost(reason ?? ''));
  agent.on('newRTCSession', (event: unknown) => isOn && reports.called(event as NewCall));
  // Nobody has answered on a line that is still open: left alone, it would stay silent for ever.
  agent.on('unregistered', () => {
    if (!isOn || !agent.isConnected()) return;
    socket.disconnect();
    socket.ondisconnect(true, undefined, 'no answer');
  });

  return {
    start: () => agent.start(),
    call: (target, options) => agent.call(target, options),
    stop: () => {
      isOn = false;
      agent.stop();
    },
  };
}
