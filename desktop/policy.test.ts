/*
 * Checks the content policy as text, and how single addresses are sorted into the client's own and
 * those that may open as web pages. The two answers are independent: an address may be both,
 * either or neither.
 */
import assert from 'node:assert/strict';
import { describe, it } from 'node:test';
import { contentPolicy, isOwnAddress, isWebAddress, ORIGIN } from './policy';

describe('Policy', () => {
  it('allows the client, web hosts on standard ports, and connections to any port', () => {
    assert.equal(
      contentPolicy(false, ['https://api.test/pro/api', undefined]),
      `default-src ${ORIGIN} 'unsafe-inline' http://* 'unsafe-eval' https://* 'unsafe-eval' ` +
        `ws://*:* 'unsafe-eval' wss://*:* 'unsafe-eval' data:; ` +
        `connect-src ${ORIGIN} http://*:* https://*:* ws://*:* wss://*:* data:`,
    );
  });

  it('adds the tools while developing, and configured hosts with a port of their own', () => {
    // Both addresses share one origin, which must appear once, directly before `connect-src`.
    const policy = contentPolicy(true, ['http://localhost:4300/api', 'http://localhost:4300/maps.js']);
    assert.match(policy, /devtools:\/\/\* .* data: http:\/\/localhost:4300; connect-src/);
  });

  // Own means an equal origin, so another port or scheme is foreign. A blob takes the origin
  // inside it, but its scheme is not a web one.
  for (const [address, own, web] of [
    [`${ORIGIN}/flotas`, true, true],
    [`blob:${ORIGIN}/1-2`, true, false],
    [`${ORIGIN}.evil.test/`, false, true],
    [`${ORIGIN}:444/`, false, true],
    [`https://user@console.quendra.invalid@evil.test/`, false, true],
    ['http://console.quendra.invalid/', false, true],
    ['file:///etc/passwd', false, false],
    ['javascript:alert(1)', false, false],
    ['', false, false],
  ] as const) {
    it(`tells whose ${address || 'an empty address'} is`, () => {
      assert.deepEqual([isOwnAddress(address), isWebAddress(address)], [own, web]);
    });
  }
});
