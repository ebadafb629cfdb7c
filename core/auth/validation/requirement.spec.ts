/*
 * Checks the rules for what a validation asks: the wording of a requirement, whether typed PINs
 * meet it, and what `pendingValidation` still demands in a given situation. The tables use the raw
 * bits 1 for phone, 2 for e-mail and 4 for Google Authenticator, with an inner list meaning "one
 * of these". The last cases cover masked targets and the countdown.
 */
import {
  isMet,
  maskEmail,
  maskPhone,
  pinState,
  Requirement,
  requirementTitle,
  secondsLeft,
} from './requirement';
import { pendingValidation } from './validation-options';

/**
 * Capitalised as labels are; the expected titles show that phone and e-mail are lowered while the
 * product name keeps its capitals.
 */
const TEXTS: Record<string, string> = {
  'person.telefono_movil': 'Teléfono móvil',
  'common.email': 'Correo electrónico',
  'validation.googleAuthenticator': 'Google Authenticator',
  'common.AND': 'y',
  'common.OR': 'o',
};

describe('what a validation asks for', () => {
  it.each<[Requirement, string]>([
    [[1], 'teléfono móvil'],
    [[1, 2, 4], 'teléfono móvil, correo electrónico y Google Authenticator'],
    [[[1, 2], 4], '(teléfono móvil o correo electrónico) y Google Authenticator'],
    [[[1, 2]], 'teléfono móvil o correo electrónico'],
  ])('%j reads "%s"', (required, title) =>
    expect(requirementTitle(required, (key) => TEXTS[key])).toBe(title),
  );

  // A field outside the requirement is ignored, as with the "1" typed for bit 2 in the fourth row.
  // Inside a group a half-typed PIN spoils a valid neighbour, as in the sixth.
  it.each<[Requirement, Record<number, string>, boolean]>([
    [[1], { 1: '012345' }, true],
    [[1], { 1: '12345' }, false],
    [[1], { 1: '12a456' }, false],
    [[1], { 1: '123456', 2: '1' }, true],
    [[[1, 2], 4], { 1: '123456', 4: '123456' }, true],
    [[[1, 2], 4], { 1: '123456', 2: '12345', 4: '123456' }, false],
    [[[1, 2], 4], { 4: '123456' }, false],
  ])('%j with %j typed → %s', (required, pins, met) =>
    expect(isMet(required, (bit) => pinState(pins[bit]))).toBe(met),
  );

  // In the last row the e-mail is already confirmed, so `visible` leaves out 2; in the row before
  // it is not, so it is shown although only the phone is required.
  it.each([
    // validated, staff admin, trusted, two factors → what is asked
    [3, true, true, false, null],
    [1, false, true, false, null],
    [3, true, true, true, { required: [4], alternativeValidation: true }],
    [3, true, false, false, { required: [[1, 2]] }],
    [1, false, false, true, { required: [[1, 2], 4] }],
    [1, true, true, false, { required: [2] }],
    [2, true, false, true, { required: [1, 4] }],
    [0, true, true, false, { required: [1, 2] }],
    [0, false, true, false, { required: [1], visible: [1, 2] }],
    [2, false, true, true, { required: [1, 4], visible: [1, 4] }],
  ])('mask %i, admin %s, trusted %s, two factors %s', (validated, staffAdmin, trusted, twoFactor, asked) =>
    expect(pendingValidation({ validated, staffAdmin, trusted, twoFactor })).toEqual(asked),
  );

  it('shows enough of a target to recognise it', () => {
    expect(maskPhone('600112233')).toBe('600***233');
    expect(maskEmail('juan.perez@flota.test')).toBe('juan***@flota.test');
    expect(maskEmail('ab@flota.test')).toBe('ab***@flota.test');
    expect([maskPhone(null), maskEmail('')]).toEqual(['', '']);
  });

  it('counts whole seconds and never below zero', () => {
    // Months count from 0, so 4 is May and the texts below lie one minute before and after this
    // noon.
    const now = new Date(2026, 4, 1, 12, 0, 0).getTime();
    expect(secondsLeft(new Date(now + 60_400), now)).toBe(60);
    expect(secondsLeft('2026-05-01 11:59:00', now)).toBe(0);
    expect(secondsLeft('2026-05-01 12:01:00', now)).toBe(60);
    expect(secondsLeft('nonsense', now)).toBe(0);
  });
});
