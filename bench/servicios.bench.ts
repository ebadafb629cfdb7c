/*
 * Fills one TripsCache with 5,000 trips turned into rows, then measures merging 300 changed ones
 * into it, one at a time, beside structured clones of the same 300. The cache is loaded once,
 * outside the measured work, so a repeated run merges changes that it already holds.
 */
import { TripsCache } from '../app/servicios/list/cache';
import { parseServicioDetailToPrestacionesList } from '../app/servicios/list/rows';
import { drivenBy, NOW, sampleTrip, sampleUser } from '../app/servicios/testing';
import { measure } from './measure';

const TRIPS = 5000;
/** As many as the channel may bring in a second of a busy night. */
const CHANGES = 300;

const reader = { ...sampleUser('operador'), reduceEstadoConfirmado: (estado: number) => estado };
const trip = (idreg: number, estado: number) => sampleTrip({ idreg, estado }, { idreg, ...drivenBy() });
const trips = Array.from({ length: TRIPS }, (_, index) => trip(index + 1, 1));
/**
 * Places 0 to 299 give idreg 1, 17, 33 and so on to 4,785, all within the loaded list.
 */
const changed = Array.from({ length: CHANGES }, (_, index) => trip(1 + index * 16, 2));

const cache = new TripsCache(() => NOW);
await cache.load(async () => trips.flatMap((one) => parseServicioDetailToPrestacionesList(one, reader, NOW)));

measure({
  name: `${CHANGES} changed trips, one by one, into a list of 5,000`,
  yardstick: 'copies of them',
  atMost: 8,
  work: () => {
    for (const one of changed)
      cache.merge(parseServicioDetailToPrestacionesList(one, reader, NOW), { isWhole: true });
    return cache.rows;
  },
  compare: () => changed.map((one) => structuredClone(one)),
});
