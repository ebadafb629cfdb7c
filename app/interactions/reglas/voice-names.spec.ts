/*
 * Checks how telephone numbers and exchange names are cleaned and taken apart, and how a called
 * number leads to its fleet. One table runs the readers of voice-names, and a second case joins
 * the two lookups of spare on the same number.
 */
import { resolveVoiceIpCalledNumberFromIvrEvent, resolveVoiceIpFlotaByCalledNumber } from './spare';
import {
  normalizePhoneNumber,
  normalizeVoiceIpExtensionName,
  parseVoiceIpQueueExtensionName,
  parseVoiceIpUserExtensionName,
} from './voice-names';

// In '34 612 345 67' only eight digits follow the 34, so it is not taken as a prefix and stays. A
// user's role needs exactly three letters, and the name may not be empty. A queue's '02' becomes
// 2, and X is no known kind of queue.
it.each([
  [normalizePhoneNumber, '+34 612 345 678', '612345678'],
  [normalizePhoneNumber, '0034612345678', '612345678'],
  [normalizePhoneNumber, '34 612 345 67', '3461234567'],
  [normalizePhoneNumber, '(93) 123-45-67', '931234567'],
  [normalizePhoneNumber, undefined, ''],
  [normalizeVoiceIpExtensionName, ' Recepció  Nord ', 'Recepcio-Nord'],
  [normalizeVoiceIpExtensionName, "Cua d'espera nº 2", 'Cua-d-espera-n-2'],
  [parseVoiceIpUserExtensionName, ' opr:12-Nom-Cognom ', { role: 'OPR', idUser: 12, name: 'Nom-Cognom' }],
  [parseVoiceIpUserExtensionName, 'OP:12-x', undefined],
  [parseVoiceIpUserExtensionName, 'OPR:12x-y', undefined],
  [parseVoiceIpUserExtensionName, 'OPR:12-', undefined],
  [parseVoiceIpQueueExtensionName, 'W:02-Entrada', { kind: 'callCenterEntry', id: 2, name: 'Entrada' }],
  [parseVoiceIpQueueExtensionName, 'X:2-Entrada', undefined],
])('%o reads %j as %j', (read: (value: unknown) => unknown, value, expected) =>
  expect(read(value)).toEqual(expected),
);

it('finds the fleet by the number that was called', () => {
  // The empty inbound number would match an empty called one if that were not turned away first.
  const centre = { idreg: 4, inboundNumbers: ['', '+34 931 234 567'] };
  const cluster = { callCenters: [{ idreg: 1 }, { idreg: 3, flotas: [centre] }] };
  expect(resolveVoiceIpFlotaByCalledNumber(cluster, '931234567')).toBe(centre);
  expect(resolveVoiceIpFlotaByCalledNumber(cluster, '')).toBeUndefined();
  expect(resolveVoiceIpFlotaByCalledNumber(undefined, '931234567')).toBeUndefined();
  const type = 'ivrApplicationEntered';
  // The first text yields the extension, the next two their own number; the last yields nothing
  // although an extension is there.
  const told = ['__DIRECTION = inbound', '__FROM_DID=+34 (931) 234-567 ', 'cdr(DID) = 931234567', 'Atendido'];
  const numbers = told.map((applicationData) =>
    resolveVoiceIpCalledNumberFromIvrEvent({ type, applicationData, extension: '931234567' }),
  );
  expect(numbers).toEqual(['931234567', '931234567', '931234567', undefined]);
});
