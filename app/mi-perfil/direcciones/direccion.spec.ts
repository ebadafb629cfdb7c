/*
 * Runs `nameAfter` over one table of cases, each with the saved address before, the place picked
 * on the map and the name expected.
 */
import type { Direccion } from '@app/mapas/direccion.model';
import { type MiDireccion, nameAfter } from './direccion.model';

/**
 * `typed` is the name on the picked address itself. Left out, it equals the place's own, which
 * `nameAfter` takes to mean that nothing was typed on the map.
 */
const place = (idUbicacion: number, descripcion: string, typed = descripcion): Direccion => ({
  idUbicacion,
  descripcion: typed,
  ubicacion: { descripcion },
});
const home = place(1, 'Carrer Vell, 2');

it.each<[string, Partial<MiDireccion>, Direccion, string]>([
  ['a name of its own', { ...home, descripcion: 'Casa' }, place(2, 'Carrer Nou, 7'), 'Casa'],
  ['one typed before there was a place', { descripcion: 'Casa' }, place(2, 'Carrer Nou, 7'), 'Casa'],
  ["the former place's", home, place(2, 'Carrer Nou, 7'), 'Carrer Nou, 7'],
  [
    'one typed on the map',
    { ...home, descripcion: 'Casa' },
    place(2, 'Carrer Nou, 7', 'Despacho'),
    'Despacho',
  ],
  ['none on the map', { ...home, descripcion: 'Casa' }, place(2, ''), 'Casa'],
])('of a saved address whose place changes, with %s', (_, before, picked, name) =>
  expect(nameAfter(picked, before)).toBe(name),
);
