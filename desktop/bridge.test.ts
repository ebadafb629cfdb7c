/*
 * The two halves of the bridge are run against each other without a window. A call on the page's
 * plug-in object becomes a JSON message, the host runs the method on a `Clock`, and the answer
 * comes back as JSON to settle the page's promise. Events go from the clock to the page's
 * callbacks in the same way. `joined` builds a fresh pair for a case and records what the page
 * sent.
 */
import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { describe, it } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import { plainText } from './bridge/orvalen-desktop-shell';
import { createPageBridge, type FromPage } from './bridge/page-bridge';
import { PluginHost } from './bridge/plugin-host';

/**
 * `inherited` and the emitter's methods sit above `Clock.prototype`, so the host lists just `add`
 * and `fail`. Being an `EventEmitter` is what gives the plug-in its listener operations.
 */
class Parent extends EventEmitter {
  inherited() {}
}
class Clock extends Parent {
  add(a: number, b: number) {
    return Promise.resolve(a + b);
  }
  fail() {
    throw new Error('stopped');
  }
}

/** Page and main process joined by JSON text, as in the window. */
function joined() {
  const clock = new Clock();
  const host = new PluginHost({ Clock: clock });
  const sent: FromPage[] = [];
  // This callback names `connection` before it is declared, which works because creating the page
  // bridge sends nothing; the first message follows a call or a listener.
  const page = createPageBridge(host['map'], (message) => {
    sent.push(message);
    connection.receive(JSON.stringify(message));
  });
  const connection = host.connect((message) => page.receive(JSON.parse(JSON.stringify(message))));
  type Operations = Record<string, (...args: unknown[]) => unknown>;
  return { clock, sent, connection, plugin: page.platform.plugins['Clock'] as Operations };
}

describe('The bridge', () => {
  it('carries arguments, answers and failures of own methods, and offers no inherited one', async () => {
    const { plugin, connection, clock } = joined();
    assert.equal(await plugin['add'](2, 3), 5);
    await assert.rejects(plugin['fail']() as Promise<void>, /stopped/);
    assert.equal(plugin['inherited'], undefined);
    assert.equal(plugin['emit'], undefined);
    // Also not by a message of its own making.
    let called = false;
    // The replacement is an own property of the instance, but the host took its method names from
    // the class prototype at construction, so the call is still refused.
    clock.inherited = () => (called = true);
    connection.receive('{"call":1,"plugin":"Clock","method":"inherited","args":[]}');
    // `__proto__` is no own key of the plug-in map, so this message is dropped without an answer.
    connection.receive('{"call":1,"plugin":"__proto__","method":"toString","args":[]}');
    // Answers are made in promises; one turn of the event loop lets them finish before `called` is
    // read.
    await turn();
    assert.equal(called, false);
  });

  it('loses no message over a malformed or an endless one', async () => {
    const { plugin, connection } = joined();
    const sum = plugin['add'](2, 3);
    // All but the last are dropped as no message. The last one runs `add` without arguments, and
    // its answer bears the number 3, for which no call is waiting yet.
    for (const text of [
      '',
      '{',
      'null',
      '7',
      '[]',
      '{"call":2}',
      '{"call":3,"plugin":"Clock","method":"add","args":7}',
    ]) {
      connection.receive(text);
    }
    assert.deepEqual(await Promise.all([sum, plugin['add'](1, 1)]), [5, 2]);
    // The joined text has 20,000,000 characters, above the host's limit of 10,000,000, so an error
    // comes back in place of the value.
    await assert.rejects(plugin['add']('', 'x'.repeat(20_000_000)) as Promise<void>, /too long/);
  });

  it('starts and stops a relay once for all listeners of a type', () => {
    const { plugin, sent, clock } = joined();
    const heard: unknown[] = [];
    const first = plugin['addListener']('tick', (n: number) => heard.push(['first', n])) as string;
    const second = plugin['addListener']('tick', (n: number) => heard.push(['second', n]));
    assert.match(first, /^[0-9a-f]{10}$/);
    // Emitting, relaying and JSON all run synchronously, so `heard` is filled without waiting.
    clock.emit('tick', 1);
    plugin['removeListener'](first);
    clock.emit('tick', 2);
    plugin['removeListener'](second);
    clock.emit('tick', 3);
    assert.deepEqual(heard, [
      ['first', 1],
      ['second', 1],
      ['second', 2],
    ]);
    // The id went with its first removal, and an unknown id throws before anything is sent.
    assert.throws(() => plugin['removeListener'](first), /^Error: Invalid id$/);
    plugin['removeAllListeners']('never');
    assert.deepEqual(sent, [
      { start: 'tick', plugin: 'Clock' },
      { stop: 'tick', plugin: 'Clock' },
      { stop: 'never', plugin: 'Clock' },
    ]);
    assert.equal(clock.listenerCount('tick'), 0);
  });

  it('ends the relays of a page that is gone', () => {
    const { plugin, connection, clock } = joined();
    plugin['addListener']('tick', () => {});
    connection.end();
    assert.equal(clock.listenerCount('tick'), 0);
  });

  it('turns the text of a toast into the text of a notice', () => {
    // Tags go before entities are decoded; the other way round, the "<" from `&lt;3` could be
    // taken for the start of a tag.
    assert.equal(plainText('<b>Ana &amp; Pol</b><br />&lt;3 ¿Aceptar?'), 'Ana & Pol\n<3 ¿Aceptar?');
  });
});
