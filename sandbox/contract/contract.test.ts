/*
 * Tests the contract notation and the check built on it with a made-up contract of roads and
 * stops. The cases send a method, path, query and body through `check.fault`, which answers with
 * nothing for a request that fits and with a text naming the misfit otherwise. The last test shows
 * that a malformed line fails earlier, when `contract` reads it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { contract, ContractCheck } from './contract.ts';

/**
 * Answers for `columns`: `road` gets name, length and worn, and `-worn` in the RECORD then takes
 * the last away.
 */
const columnsOf = (singular: string) => (singular === 'road' ? ['name', 'length', 'worn'] : []);
const check = new ContractCheck(
  [
    contract(`
    RECORD  road { columns, -worn, [lanes] }
    LIST    stops/stop?rel&orderBy&idFleet
    # Two forms of one call.
    PUT     stop?id { idreg, name }
    PUT     stop?id&[quiet] { idreg, places { idreg, [text, * ] }, [area { town }] }
    POST    stops.{open,close} { when }
  `),
  ],
  columnsOf,
);

test('a request is held against the nearest form of its call, and told what is wrong with it', () => {
  const list = { rel: '', orderBy: 'name', idFleet: '' };
  // A case without `fault` must pass. `{ idreg: 'new', more: 1 }` gets through by the star, while
  // `{ text: '' }` fails for want of `idreg`; `lanes` may come or not.
  const cases: [method: string, path: string, query: object, body: unknown, fault?: RegExp][] = [
    ['GET', 'stops', { ...list, limit: '100', offset: '0' }, null],
    ['POST', 'search(OR)/stops', list, ['name', '=', 'a']],
    ['POST', 'search/stop', { id: '7', rel: '', idFleet: '' }, ['name', '=', 'a']],
    ['GET', 'stops', { ...list, sorted: '1' }, null, /doesn't know the parameter 'sorted'/],
    ['GET', 'stops', { rel: '', orderBy: '' }, null, /misses the parameter 'idFleet'/],
    ['GET', 'stops', list, { idreg: 1 }, /has no body/],
    ['DELETE', 'stops', {}, null, /DELETE stops is no call/],
    ['PUT', 'stop', { id: '7' }, { idreg: 7, name: 'a' }],
    ['PUT', 'stop', { id: '7', quiet: '1' }, { idreg: 7, places: [{ idreg: 'new', more: 1 }] }],
    ['PUT', 'stop', { id: '7' }, { idreg: 7, places: [{ idreg: 1 }, { text: '' }] }, /misses 'places.idreg'/],
    ['PUT', 'stop', { id: '7' }, { idreg: 7, places: [], area: { town: 1, zip: 2 } }, /know 'area.zip'/],
    ['PUT', 'road', { id: '7' }, { idreg: 7, name: 'C-31', length: 9, lanes: 2 }],
    ['POST', 'road', {}, { name: 'C-31' }, /misses 'length'/],
    ['POST', 'road', {}, { name: 'C-31', length: 9, worn: 1 }, /know 'worn'/],
    ['POST', 'stops.close', {}, { when: null }],
    ['POST', 'stops.close', {}, {}, /misses 'when'/],
  ];
  for (const [method, path, query, body, fault] of cases) {
    // `'nothing'` matches none of the patterns, so an expected fault that doesn't come fails the
    // test.
    const told = check.fault(method, path, query as Record<string, string>, body);
    if (fault) assert.match(told ?? 'nothing', fault);
    else assert.equal(told, undefined);
  }
});

test('a line that can not be read names itself', () => {
  assert.throws(() => contract('PUT stop { a, ] }'), /\] is out of place in:/);
});
