import { ApiErrorCode } from '../api/api-error';

/** What the session does with addresses and refusals, as plain questions and answers. */

/** Whether the token may travel with a request: only to the back-end's own address, never to a look-alike. */
export function isApiAddress(url: string, base: string | undefined): boolean {
  const root = base?.replace(/\/+$/, '');
  return !!root && url.startsWith(root) && ['', '/', '?', '#'].includes(url.charAt(root.length));
}

export const isApiCall = (url: string, base: string | undefined, name: string): boolean =>
  isApiAddress(url, base) && url.split(/[?#]/)[0] === `${base?.replace(/\/+$/, '')}/${name}`;

/** What may be asked before somebody is let in: everything that leads there, and what open pages need. */
const DOOR_CALLS = [
  ...['login', 'register', 'passwordRecoveryPIN', 'refreshToken', 'logout'],
  ...['sendPin', 'validate', 'googleAuth'],
  ...['legal', 'users.acceptPolicy', 'checkAppVersion', 'checkAppMantinance'],
  ...['search/lang', 'i18n', 'help', 'contactar'],
];

export const isDoorCall = (url: string, base: string | undefined): boolean =>
  DOOR_CALLS.some((name) => isApiCall(url, base, name));

interface Refusal {
  http_code?: number;
  api_code?: number;
}

/**
 * Decided by the codes in the body; the transport's own status says nothing.
 * - `refresh`: the token has expired; renew it and ask again
 * - `leave`: the session is over
 * - `refused`: about the session, but it goes on
 * - `failed`: an ordinary failure
 */
type Verdict = 'refresh' | 'leave' | 'refused' | 'failed';

export function judge(body: Refusal | null | undefined): Verdict {
  if (body?.http_code === ApiErrorCode.FORBIDDEN) return 'leave';
  if (body?.http_code !== ApiErrorCode.UNAUTHORIZED) return 'failed';
  switch (body.api_code) {
    case ApiErrorCode.SESSION_EXPIRED:
      return 'refresh';
    case ApiErrorCode.UNAUTHORIZED:
    case ApiErrorCode.INVALID_CREDENTIALS:
    case ApiErrorCode.INVALID_TOKEN:
      return 'leave';
    default:
      return 'refused';
  }
}

/** Whether the back-end has turned a session away. Whatever else went wrong says nothing about it. */
export function isTurnedAway(failure: unknown): boolean {
  const body = (failure as { error?: Refusal } | undefined)?.error ?? (failure as Refusal | undefined);
  return judge(body) !== 'failed';
}

/** Another environment that the back-end sends its user to. */
export interface ForceRedirectEnvironment {
  env?: string;
  api?: string;
  websockUrl?: string;
  websockPath?: string;
  voiceIpServer?: string;
}

interface Configuration {
  env: string;
  api: string;
  ws: { url: string; path: string };
  voiceIp?: { server?: string };
}

/** Passwords follow a redirect, so it must lead to an encrypted address or stay on this machine. */
function isSafeAddress(text: unknown): text is string {
  if (typeof text !== 'string' || !URL.canParse(text)) return false;
  const { protocol, hostname } = new URL(text);
  return /^(https|wss):$/.test(protocol) || /^(localhost|127\.0\.0\.1|\[::1\])$/.test(hostname);
}

/** Where the console asks, by its running configuration. */
export const addressesOf = ({ env, api, ws, voiceIp }: Configuration): Configuration => ({
  env,
  api,
  ws: { url: ws.url, path: ws.path },
  ...(voiceIp && { voiceIp: { server: voiceIp.server } }),
});

export function goBackTo({ env, api, ws, voiceIp }: Configuration, config: Configuration): void {
  Object.assign(config, { env, api });
  Object.assign(config.ws, ws);
  if (config.voiceIp) config.voiceIp.server = voiceIp?.server;
}

/** Rewrites the running configuration as ordered; true when requests now go to another environment. */
export function applyRedirect(order: ForceRedirectEnvironment, config: Configuration): boolean {
  if (order.voiceIpServer !== undefined) (config.voiceIp ??= {}).server = order.voiceIpServer;
  if (!order.env || order.env === config.env || !isSafeAddress(order.api)) return false;
  config.env = order.env;
  config.api = order.api;
  if (isSafeAddress(order.websockUrl)) config.ws.url = order.websockUrl;
  if (order.websockPath) config.ws.path = order.websockPath;
  return true;
}

/** A configured whole address marks that account; an ending marks accounts of that domain only. */
export function isDeveloperAddress(email?: string | null, developerEmail?: string): boolean {
  const address = email?.trim().toLowerCase();
  const mark = developerEmail?.trim().toLowerCase();
  if (!address || !mark) return false;
  if (mark.indexOf('@') > 0) return address === mark;
  if (!address.endsWith(mark)) return false;
  return /^[@.]/.test(mark) || /[@.]/.test(address.charAt(address.length - mark.length - 1));
}
