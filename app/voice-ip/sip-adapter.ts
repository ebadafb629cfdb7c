import { UA, WebSocketInterface } from 'jssip';
import type { NewCall, SipAccount, SipReports, SipUserAgent } from './sip-user-agent';

/** Seconds between two signs of life, so that a dead line is noticed within two minutes. */
const REGISTRATION_S = 120;
/** Seconds between two tries for a new line at most: somebody is in a call meanwhile. */
const RECOVERY_S = 5;
/** Milliseconds after a goodbye in which an exchange would drop a new registration along with the old line. */
const GOODBYE_MS = 3_000;

let lastGoodbye = -Infinity;

export function openUserAgent(account: SipAccount, reports: SipReports, scheme: 'ws' | 'wss'): SipUserAgent {
  const { host, port, extension, password } = account;
  const socket = new WebSocketInterface(`${scheme}://${host}:${port}/ws`);
  const agent = new UA({
    sockets: [socket],
    uri: `sip:${extension}@${host}`,
    password,
    register_expires: REGISTRATION_S,
    connection_recovery_max_interval: RECOVERY_S,
  });
  const { sendOptions } = agent as unknown as { sendOptions: UA['sendMessage'] };
  let isOn = true;

  agent.on('registered', () => isOn && reports.registered());
  agent.on('disconnected', ({ reason }) => isOn && reports.lost(reason ?? ''));
  agent.on('newRTCSession', (event: unknown) => isOn && reports.called(event as NewCall));
  agent.on('registrationFailed', ({ response }) => {
    // A lost line has its own report.
    if (!isOn || !agent.isConnected()) return;
    if (response) return reports.refused(response.status_code);
    // Nobody has answered on a line that is still open: left alone, it would stay silent for ever.
    socket.disconnect();
    socket.ondisconnect(true, undefined, 'no answer');
  });

  return {
    start: () => {
      const wait = Math.max(0, lastGoodbye + GOODBYE_MS - performance.now());
      setTimeout(() => isOn && agent.start(), wait);
    },
    call: (target, options) => agent.call(target, options),
    isHeard: () =>
      new Promise((resolve) => {
        const eventHandlers = {
          succeeded: () => resolve(true),
          // A refusal is an answer, too.
          failed: ({ originator }: { originator: string }) => resolve(originator === 'remote'),
        };
        sendOptions.call(agent, `sip:${extension}@${host}`, '', { eventHandlers });
      }),
    stop: () => {
      isOn = false;
      lastGoodbye = performance.now();
      agent.stop();
    },
  };
}
