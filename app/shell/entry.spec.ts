/*
 * Checks that entries of the main menu, hubs and home screens point at a route the app declares,
 * and that isOffered weighs permission and condition together. The route search walks the nested
 * routes itself: leadsTo uses up a route's own pieces of the address and hasPage looks for the
 * rest among its children.
 */
import type { Route, Routes } from '@angular/router';
import type { UserService } from '@core/auth/user.service';
import { appRoutes } from '../app.routes';
import { tileLines } from '../home/home.tiles';
import { administracionGroups, configuracionGroups, gestionGroups } from '../hubs/hub-groups';
import { perfilGroups } from '../hubs/perfil-groups';
import { type Entry, isOffered } from './entry.model';
import { mainMenuEntries } from './main-menu.entries';

/**
 * A stub with just the fields a case needs, passed off as the whole service.
 */
const userOf = (user: object) => user as UserService;

describe('every entry leads to a page', () => {
  const leadsTo = ({ path = '', children, redirectTo }: Route, segments: readonly string[]): boolean => {
    const pieces = path.split('/').filter(Boolean);
    // A piece such as ':id' fits whatever stands in its place; a fixed piece must be the same
    // text. An empty path has no pieces, so its children get the whole address.
    const fits = pieces.every((piece, at) => piece.startsWith(':') || piece === segments[at]);
    const rest = segments.slice(pieces.length);
    // A redirect counts as no page.
    return fits && redirectTo === undefined && (!rest.length || hasPage(children ?? [], rest));
  };
  const hasPage = (routes: Routes, segments: readonly string[]) =>
    routes.some((route) => leadsTo(route, segments));

  const hubs = [administracionGroups, configuracionGroups, gestionGroups, perfilGroups].flat();
  const homes = ['isFlota', 'isCallCenter', 'isCliente'].flatMap((role) =>
    tileLines(userOf({ [role]: true })),
  );
  it.each<[string, readonly Entry[]]>([
    ['the main menu', mainMenuEntries],
    ['the hubs', hubs.flatMap(({ entries }) => entries)],
    ['the home screens', homes.flat()],
  ])('of %s', (_, entries) => {
    const lost = entries.filter(({ route }) => !hasPage(appRoutes, route.split('/').filter(Boolean)));
    // Both go into one comparison, so that a failure prints the lost entries and a list of five or
    // fewer can't pass unnoticed.
    expect([entries.length > 5, lost]).toEqual([true, []]);
  });
});

describe('isOffered', () => {
  const user = userOf({ isCliente: true, hasPermission: (name: string) => name === 'held' });
  const entry = (more: Partial<Entry>): Entry => ({
    id: 'x',
    label: 'x',
    icon: 'x',
    route: '/home',
    ...more,
  });
  it.each<[string, Partial<Entry>, boolean]>([
    ['without conditions', {}, true],
    ['with a permission held', { permission: 'held' }, true],
    ['with a permission lacking', { permission: 'lacking' }, false],
    ['with a condition that holds', { permission: 'held', when: (one) => one.isCliente }, true],
    ['with a condition that fails', { when: (one) => !one.isCliente }, false],
  ])('%s', (_, more, expected) => expect(isOffered(entry(more), user)).toBe(expected));
});
