import type { Routes } from '@angular/router';
import type { UserService } from '@core/auth/user.service';
import { type Entry, hasPage, isOffered } from './entry.model';

const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'home' },
  { path: 'home', children: [] },
  { path: 'reservar/:id', children: [] },
  { path: 'situacion-flota', children: [{ path: 'map', children: [] }] },
  { path: 'old', redirectTo: 'home' },
];

describe('hasPage', () => {
  it.each([
    ['/home', true],
    ['/reservar/new', true],
    ['/reservar', false],
    ['/situacion-flota/map', true],
    ['/situacion-flota/list', false],
    ['/homes', false],
    ['/old', false],
    ['/', false],
  ])('%s: %s', (address, expected) => expect(hasPage(routes, address)).toBe(expected));
});

describe('isOffered', () => {
  const user = {
    isCliente: true,
    hasPermission: (name: string) => name === 'held',
  } as unknown as UserService;
  const entry = (more: Partial<Entry>): Entry => ({
    id: 'x',
    label: 'x',
    icon: 'x',
    route: '/home',
    ...more,
  });
  it.each<[string, Partial<Entry>, boolean]>([
    ['without conditions', {}, true],
    ['without a page', { route: '/servicios' }, false],
    ['with a permission held', { permission: 'held' }, true],
    ['with a permission lacking', { permission: 'lacking' }, false],
    ['with a condition that holds', { permission: 'held', when: (one) => one.isCliente }, true],
    ['with a condition that fails', { when: (one) => !one.isCliente }, false],
  ])('%s', (_, more, expected) => expect(isOffered(entry(more), routes, user)).toBe(expected));
});
