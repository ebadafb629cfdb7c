/*
 * Plays the chat accounts of the fleets: starting, pairing by code, stopping and reporting their
 * state. Commands come in through command(), which finds or makes the account's row in
 * chatAccounts and either refuses with a coded error or changes the row and tells the provider's
 * listeners. That row is the one shared state: the timers of a pairing read it again before they
 * act, so a change of status ends them. Settings are kept apart from it, as JSON in the fleet's
 * own row.
 */
import type { ChatProviderCommand, ChatProviderEventName } from '../../core/realtime/channel-contract.ts';
import { apiError } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { qrPicture } from '../documents/qr.ts';
import type { Sandbox } from '../sandbox.ts';
import { TELEGRAM, tellProvider } from './chat.ts';
import { setAssistant } from './people.ts';

/**
 * These go out with status 400, which the refusals share, so the code is what tells them apart.
 */
const [NOT_RUNNING, DISCONNECTED, INVALID_CREDENTIALS, INVALID_PASSWORD] = [2, 3, 4, 6];
/** Seconds for which a code can be scanned, and after which somebody has done it. */
const RENEWED_AFTER_S = 10;
/**
 * Leaves room for three codes, after 1, 11 and 21 seconds; the renewal due after 31 finds the
 * account ready and stops.
 */
const SCANNED_AFTER_S = 25;
/** The second-factor password of every sample account that has one. */
const PASSWORD = 'Clave123';

const columnOf = (providerType: number) => (providerType === TELEGRAM ? 'telegram' : 'whatsApp');

/** The account's settings, as they stand in its fleet. */
export const settingsOf = (store: Store, providerType: number, idFlota: unknown): Values => {
  // No such fleet, or an empty column, gives empty settings; text that isn't JSON throws.
  const text = store.table('flotas').get(idFlota)?.[columnOf(providerType)];
  return JSON.parse(String(text || '{}')) as Values;
};

function accountOf({ store }: Sandbox, providerType: number, idFlota: number): Row {
  const accounts = store.table('chatAccounts');
  // Compared strictly, so providerType has to be a number; a string would find nothing and add a
  // second row. That is why callers with a loose row convert first.
  const own = accounts.by('idFlota', idFlota).find((row) => row['providerType'] === providerType);
  // Even a question about the state makes the row, so the functions below can count on one.
  return own ?? accounts.add({ idFlota, providerType });
}

/** What is sent over an account that isn't linked reaches nobody. */
export function checkReady(sandbox: Sandbox, { providerType, idFlota }: Row): void {
  // An account that is still pairing is refused as well.
  const { status } = accountOf(sandbox, Number(providerType), Number(idFlota));
  if (status !== 'ready') throw apiError(400, DISCONNECTED, 'La cuenta no está conectada.');
}

/**
 * Without a setting the assistant counts as enabled; an explicit false is kept, since ?? replaces
 * only null and undefined. An empty lastEvent is left out altogether.
 */
const snapshotOf = (sandbox: Sandbox, account: Row) => ({
  status: account['status'],
  aiEnabled: !!(
    settingsOf(sandbox.store, Number(account['providerType']), account['idFlota'])['aiEnabled'] ?? true
  ),
  interactionSessions: [],
  ...(account['lastEvent'] ? { lastEvent: account['lastEvent'] } : {}),
});

/**
 * Looks at the form alone: a positive number, also as text, and at least 32 characters. Nothing
 * given fails, as Number(undefined) is NaN.
 */
function isCredentials(given: unknown): boolean {
  const { apiId, apiHash } = (given ?? {}) as Record<string, unknown>;
  return Number(apiId) > 0 && String(apiHash ?? '').length >= 32;
}

/** Does what an administrator's page asks of an account; `success` is the answer. */
export function command(
  sandbox: Sandbox,
  providerType: number,
  idFlota: number,
  asked: ChatProviderCommand,
): unknown {
  const account = accountOf(sandbox, providerType, idFlota);
  const settings = settingsOf(sandbox.store, providerType, idFlota);
  switch (asked.type) {
    // A linked account that has been stopped still answers with its snapshot.
    case 'getProviderSnapshot':
      // Enabled, and nobody runs it.
      if (!account['isLinked'] && account['status'] === 'disconnected')
        throw apiError(400, NOT_RUNNING, 'El canal no está en marcha.');
      return snapshotOf(sandbox, account);
    case 'start':
      if (providerType === TELEGRAM && !account['isLinked'] && !isCredentials(settings['auth']))
        throw apiError(400, INVALID_CREDENTIALS, 'Las credenciales no son válidas.');
      return start(sandbox, account);
    case 'startWithCredentials': {
      const { password } = (asked['credentials'] ?? {}) as Record<string, unknown>;
      if (!isCredentials(asked['credentials']))
        throw apiError(400, INVALID_CREDENTIALS, 'Las credenciales no son válidas.');
      // Compared only when one is given, and after the credentials, so that faulty credentials are
      // reported first.
      if (password && password !== PASSWORD)
        throw apiError(400, INVALID_PASSWORD, 'La contraseña no es correcta.');
      return start(sandbox, account);
    }
    case 'stop':
      // isLinked stays as it is, so a linked account is ready at its next start without a code.
      become(sandbox, account.idreg, { status: 'disconnected', lastEvent: null });
      tellProvider(sandbox, providerType, idFlota, 'commandExecuted', { type: 'stop' });
      return {};
    case 'setAiEnabled': {
      const enabled = Boolean(asked['enabled']);
      const session = sandbox.store.table('interactionSessions').get(asked['idInteractionSession']);
      // A session that is found has its own assistant switched; otherwise the provider's listeners
      // are told, and the fleet's settings aren't written here.
      if (session) setAssistant(sandbox, session, enabled);
      else tellProvider(sandbox, providerType, idFlota, 'commandExecuted', { type: 'setAiEnabled', enabled });
      return {};
    }
  }
}

/**
 * Changes the row first and takes the snapshot from the result, so listeners get the new status.
 */
function become(sandbox: Sandbox, id: number, values: Values): Row {
  const row = sandbox.store.table('chatAccounts').change(id, values);
  const provider = snapshotOf(sandbox, row);
  const { providerType, idFlota, status } = row;
  tellProvider(sandbox, Number(providerType), Number(idFlota), 'statusChanged', { status, provider });
  return row;
}

/** A linked account runs at once; another one shows codes until somebody has scanned one. */
function start(sandbox: Sandbox, { idreg, isLinked }: Row): { status: unknown } {
  const { clock, store } = sandbox;
  const { status } = become(sandbox, idreg, { status: isLinked ? 'ready' : 'pairing', lastEvent: null });
  if (isLinked) return { status };
  const begun = clock.seconds;
  // Reads the row afresh, because the one handed to start() may be out of date by the time a timer
  // fires.
  const isPairing = () => store.table('chatAccounts').get(idreg)?.['status'] === 'pairing';
  const report = (event: ChatProviderEventName, data: unknown, values: Values = {}) => {
    // Kept in the row before it is told, so that a page which asks for a snapshot later still gets
    // the current code.
    const { providerType, idFlota } = store.table('chatAccounts').change(idreg, {
      lastEvent: { event, data },
      ...values,
    });
    tellProvider(sandbox, Number(providerType), Number(idFlota), event, data);
  };
  const renew = (turn: number) => {
    if (!isPairing()) return;
    report('requireAction', { qr: { base64: qrPicture(`2@quendra-sandbox/${idreg}/${begun}/${turn}`) } });
    clock.after(RENEWED_AFTER_S, () => renew(turn + 1));
  };
  clock.after(1, () => renew(1));
  clock.after(SCANNED_AFTER_S, () => {
    // Goes through report() and not become(): listeners get 'ready' instead of 'statusChanged',
    // and isLinked is stored in the same change.
    if (isPairing()) report('ready', null, { status: 'ready', isLinked: 1 });
  });
  return { status };
}
