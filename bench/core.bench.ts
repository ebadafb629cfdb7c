/*
 * Measures four pieces of the core without a browser, each beside a simpler yardstick: merging
 * rows by key, taking live changes into a RowStore, reading order texts and evaluating an
 * expression. Both sides of a pair get like input, built from the same row maker.
 */
import { ApiEntity } from '../core/entity/api-entity';
import { RowStore } from '../core/entity/row-store';
import { deepAssign } from '../core/util/deep-merge-engine';
import { evalExpr } from '../core/util/expression';
import { measure } from './measure';

const ROWS = 5000;

/**
 * Two versions of a row differ in nombre and updated alone. Row 8 gets idFlota 1 and saldo 12.
 */
const row = (idreg: number, version: string) => ({
  idreg,
  nombre: `Nombre ${idreg} ${version}`,
  apellidos: `Apellidos ${idreg}`,
  telefono: `600${idreg}`,
  email: `${idreg}@quendra.test`,
  idFlota: idreg % 7,
  activo: 1,
  saldo: idreg * 1.5,
  created: '2024-01-01 00:00:00',
  updated: version,
  deleted: null,
});
type Row = ReturnType<typeof row>;
const rows = (version: string) => Array.from({ length: ROWS }, (_, i) => row(i, version));

/**
 * Writes into the loaded rows themselves, so a second pass over the same array would find them
 * fresh already. Here both sides hold keys 0 to 4999, so nothing is pushed.
 */
function mergeByMap(loaded: Row[], fresh: Row[]): Row[] {
  const known = new Map(loaded.map((row) => [row.idreg, row]));
  for (const row of fresh) {
    const old = known.get(row.idreg);
    if (old) Object.assign(old, row);
    else loaded.push({ ...row });
  }
  return loaded;
}

measure({
  name: 'Fresh rows merged into 5,000 loaded ones by key',
  yardstick: 'a bare Map pass',
  atMost: 5,
  prepare: () => ({ loaded: rows('old'), fresh: rows('new') }),
  work: ({ loaded, fresh }) => deepAssign(loaded, fresh),
  compare: ({ loaded, fresh }) => mergeByMap(loaded, fresh),
});

const FRAMES = 60;
/**
 * 60 frames of 17 make 1,020 rows with keys 0, 5, 10 up to 5095. The first 1,000 replace loaded
 * rows and the last 20, from key 5000 on, are new.
 */
const frames = Array.from({ length: FRAMES }, (_, frame) =>
  Array.from({ length: 17 }, (_, i) => row((frame * 17 + i) * 5, 'live')),
);

measure({
  name: 'A second of 1,000 row changes, frame by frame, in the key store of 5,000 rows',
  yardstick: 'a bare Map',
  atMost: 10,
  prepare: () => {
    const store = new RowStore<Row>(({ idreg }) => idreg);
    store.take(rows('old'));
    return { store, map: new Map(rows('old').map((one) => [one.idreg, one])) };
  },
  work: ({ store }) => {
    for (const changed of frames) store.take(changed);
    // Keys 1 and 2 aren't multiples of five, so the frames leave them alone and both are still
    // there to remove.
    store.remove([1, 2]);
  },
  compare: ({ map }) => {
    for (const changed of frames) for (const one of changed) map.set(one.idreg, one);
    for (const idreg of [1, 2]) map.delete(idreg);
  },
});

const order = (table: string) => `-favorito,${table}?.nombre,servicio(-recogida),empresa?.flota.nombre`;
const known = Array.from({ length: 1000 }, () => order('user'));
/**
 * Runs on across preparations, so that user0, user1 and so on don't come back and an unknown text
 * is really new.
 */
let asked = 0;

measure({
  name: '1,000 order texts read again',
  yardstick: 'as many read for the first time',
  atMost: 0.2,
  prepare: () => ({ known, unknown: known.map(() => order(`user${asked++}`)) }),
  work: ({ known }) => known.map((text) => ApiEntity.parseAndStringifyOrderByFields('conductores', text)),
  compare: ({ unknown }) =>
    unknown.map((text) => ApiEntity.parseAndStringifyOrderByFields('conductores', text)),
});

const hosts = rows('new');
const args = { limite: 1000 };
/**
 * Row 556 has idFlota 3 and saldo 834, which makes 1009.14 and gives 'alto'; row 3 stays below the
 * limit and gives !activo, false.
 */
const text = "idFlota === 3 && saldo * 1.21 > limite ? 'alto' : !activo";

measure({
  name: 'An expression evaluated for 5,000 rows',
  yardstick: 'the same in TypeScript',
  atMost: 30,
  work: () => hosts.map((host) => evalExpr(text, { host, args })),
  compare: () =>
    hosts.map(({ idFlota, saldo, activo }) =>
      idFlota === 3 && saldo * 1.21 > args.limite ? 'alto' : !activo,
    ),
});
