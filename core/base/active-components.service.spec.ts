/*
 * These tests pin down how the registry keeps, finds and drops live components, and how it follows
 * the page in front and the address. Each test gets a fresh service from the test bed, so the
 * stack starts empty. Plain object literals stand for screens, since the registry reads only a few
 * optional fields of them.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideCore } from '@core/testing/core-testing';
import { ActiveComponentsService } from './active-components.service';

describe('ActiveComponentsService', () => {
  let active: ActiveComponentsService;
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    active = TestBed.inject(ActiveComponentsService);
  });

  it('tells two record pages apart by exactly the key they show', () => {
    const trips = [12, 13].map((idreg) => ({ selector: 'app-servicio-detail', row: { idreg } }));
    for (const trip of trips) active.add(trip);
    expect(active.filter('app-servicio-detail')).toEqual(trips);
    expect(active.find('app-servicio-detail', 13)).toBe(trips[1]);
    // Keys are compared strictly: the text '12' doesn't match the number 12, though a row with 12
    // is registered.
    expect(active.find('app-servicio-detail', '12')).toBeUndefined();
    for (const trip of trips) active.remove(trip);
    expect(active.filter('app-servicio-detail')).toEqual([]);
    // Once its last component has gone, the selector itself must go too, not stay behind with an
    // empty list.
    expect(active.stack).toEqual({});
  });

  it('warns about what it does not know and changes nothing', () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    active.add({});
    active.remove({ selector: 'app-x' });
    // Without a selector, add logs one error; remove finds no list for 'app-x' and logs one
    // warning.
    expect([error.mock.calls.length, warn.mock.calls.length, active.stack]).toEqual([1, 1, {}]);
  });

  it('announces a page once for each time it comes to the front, and follows the address', async () => {
    const entered: unknown[] = [];
    active.componentNavigated.subscribe(({ selector }) => entered.push(selector));
    const page = { selector: 'app-home' };
    active.activeRoutedComponent = page;
    active.activeRoutedComponent = page;
    expect(entered).toEqual(['app-home']);
    const router = TestBed.inject(Router);
    await router.navigateByUrl('/?a=1');
    await router.navigateByUrl('/?a=2');
    expect([active.previousRouteUrl, active.currentRouteUrl]).toEqual(['/?a=1', '/?a=2']);
  });
});
