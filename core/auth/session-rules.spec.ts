/*
 * Runs the rules of the session as plain functions, mostly over tables of input and expected
 * answer. No server or Angular is needed, as everything arrives as an argument. `applyRedirect` is
 * the exception in style: it changes the configuration it is given, so its tests check the object
 * as well as the returned value.
 */
import { applyRedirect, isApiAddress, isApiCall, isDeveloperAddress, judge } from './session-rules';

const BASE = 'https://api.quendra.test/pro/api';

describe('isApiAddress', () => {
  it.each([
    [`${BASE}/users`, true],
    [`${BASE}?blobs=`, true],
    [BASE, true],
    [`${BASE}-copy/users`, false],
    ['https://api.quendra.test.evil.test/pro/api', false],
    ['https://maps.quendra.test/maps/api/js', false],
    ['assets/i18n/es.json', false],
  ])('%s → %s', (url, expected) => expect(isApiAddress(url, BASE)).toBe(expected));

  it('knows a call by its whole name, whatever the base looks like', () => {
    expect(
      isApiCall('http://localhost:4300/refreshToken?x=1', 'http://localhost:4300/', 'refreshToken'),
    ).toBe(true);
    expect(isApiCall(`${BASE}/my/refreshToken`, BASE, 'refreshToken')).toBe(false);
    expect(isApiAddress('https://a/x', '')).toBe(false);
  });
});

describe('judge', () => {
  // `http_code` is looked at first: 490 means `refresh` under 401 but `failed` under 500. Under
  // 401, a code without a case of its own, such as 491, gives `refused`.
  it.each([
    [{ http_code: 401, api_code: 490 }, 'refresh'],
    [{ http_code: 401, api_code: 498 }, 'leave'],
    [{ http_code: 401, api_code: 401 }, 'leave'],
    [{ http_code: 401, api_code: 489 }, 'leave'],
    [{ http_code: 401, api_code: 491 }, 'refused'],
    [{ http_code: 403 }, 'leave'],
    [{ http_code: 500, api_code: 490 }, 'failed'],
    [{}, 'failed'],
    [null, 'failed'],
  ])('%j → %s', (body, verdict) => expect(judge(body)).toBe(verdict));
});

describe('applyRedirect', () => {
  // A function, so that each test gets a fresh object to change.
  const config = () => ({ env: 'pro', api: BASE, ws: { url: 'https://api.quendra.test', path: '/ws' } });
  const away = {
    env: 'dev',
    api: 'https://dev.test/api',
    websockUrl: 'https://dev.test',
    websockPath: '/dev',
  };

  it('moves the whole configuration', () => {
    const running = config();
    expect(applyRedirect(away, running)).toBe(true);
    expect(running).toEqual({ env: 'dev', api: away.api, ws: { url: 'https://dev.test', path: '/dev' } });
    // `env` is already `dev` now, so the same order counts as no move.
    expect(applyRedirect(away, running)).toBe(false);
  });

  it('takes the voice server without moving', () => {
    const running = { ...config(), voiceIp: {} };
    // The voice server is taken before the environments are compared; an equal `env` then ends the
    // call with false.
    expect(applyRedirect({ env: 'pro', voiceIpServer: 'sip.test' }, running)).toBe(false);
    expect(running).toEqual({ ...config(), voiceIp: { server: 'sip.test' } });
  });

  it.each([[undefined], ['/api'], ['http://dev.test/api'], ['javascript:alert(1)']])(
    'stays where it is when sent to %s',
    (api) => {
      // `env` differs here, so the address alone decides. A refused one leaves the web socket
      // settings untouched as well.
      const running = config();
      expect(applyRedirect({ ...away, api }, running)).toBe(false);
      expect(running).toEqual(config());
    },
  );
});

describe('isDeveloperAddress', () => {
  it.each([
    ['dev@quendra.test', 'dev@quendra.test', true],
    ['xdev@quendra.test', 'dev@quendra.test', false],
    ['ana@quendra.test', 'quendra.test', true],
    ['ana@quendra.test', '@quendra.test', true],
    ['ana@notquendra.test', 'quendra.test', false],
    ['ana@quendra.test', '', false],
    ['ana@quendra.test', undefined, false],
    [undefined, 'quendra.test', false],
  ])('%s under %j → %s', (email, mark, expected) => expect(isDeveloperAddress(email, mark)).toBe(expected));
});
