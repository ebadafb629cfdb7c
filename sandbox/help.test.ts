/*
 * Checks that each help topic named in the app's screens, or put together at run time and listed
 * in BUILT, has a text of its own.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { helpOn } from './data/help.ts';

/** Topics that a screen puts together: of its open tab or step, or of whoever asks for a choice. */
const BUILT = [
  ...['map', 'list'].map((tab) => `situacion-flota-${tab}`),
  ...['vehiculo', 'recorrido', 'confirmacion'].map((step) => `reservar-${step}`),
  ...['select-cliente-servicio', 'select-cliente-pasajeros', 'clientes-selector'],
  ...['clientes', 'abonados', 'proveedores', 'mis-datos-facturacion', 'ficha-cliente', 'call-center'],
];

test('every topic that a screen has help on has its text', () => {
  const app = join(import.meta.dirname, '../app');
  const screens = readdirSync(app, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.(html|ts)$/.test(name),
  );
  const files = screens.map((name) => readFileSync(join(app, name), 'utf8'));
  const topics = new Set(
    files.flatMap((text) => [...text.matchAll(/\shelp="([^"]+)"/g)].map(([, topic]) => topic)),
  );
  // Guards against a pattern or folder that no longer matches: an empty set would otherwise pass.
  assert.ok(topics.size > 30);
  // An unknown topic is recognised by getting the same answer as 'other'.
  const missing = [...topics, ...BUILT].filter((topic) => helpOn(topic, 1) === helpOn('other', 1));
  assert.deepEqual(missing, []);
});
