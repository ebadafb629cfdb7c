/*
 * Opens pages by route, over the current one and in place, and checks what the returned promise
 * settles with. Routes are real and partly lazy, while the modal controller is a stub that keeps
 * the options it was given and hands the test a way to dismiss. Each test begins at /start, with a
 * separately made StartPage as the host that asks.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActivatedRoute, provideRouter, Router, RouterOutlet } from '@angular/router';
import { provideCore, settle } from '@core/testing/core-testing';
import { ModalController, NavController } from '@ionic/angular';
import { AbstractComponent } from './abstract-component';
import { openPage } from './open-page';

@Component({ template: '' })
class StartPage extends AbstractComponent {}

/**
 * Filled by the constructor of ZonaPage and not emptied between tests. The modal stub keeps the
 * class without making a page, so the first entry is the page that the router makes in the last
 * test.
 */
const opened: AbstractComponent[] = [];

@Component({ selector: 'app-zona', template: '' })
class ZonaPage extends AbstractComponent {
  constructor() {
    super();
    opened.push(this);
  }
}

@Component({ imports: [RouterOutlet], template: '<router-outlet />' })
class Shell {}

interface Shown {
  component: unknown;
  componentProps?: object;
  injector: { get(token: typeof ActivatedRoute): ActivatedRoute };
}

describe('openPage', () => {
  let shown: Shown | undefined;
  let dismiss: (answer?: { data?: unknown; role?: string }) => void;
  let router: Router;
  let start: { injector: StartPage['injector'] };
  const modals = {
    create: async (options: Shown) => {
      shown = options;
      // Each create replaces `dismiss`, so it always settles the newest modal. Without an argument
      // the answer is an empty object, which carries no data.
      const dismissed = new Promise<object>((resolve) => (dismiss = (answer = {}) => resolve(answer)));
      return { present: async () => undefined, onDidDismiss: () => dismissed, dismiss: () => dismiss() };
    },
  };

  beforeEach(async () => {
    shown = undefined;
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        provideRouter([
          { path: 'start', component: StartPage },
          { path: 'other', component: StartPage },
          {
            path: 'flota/:idFlota',
            loadChildren: () =>
              Promise.resolve([
                { path: 'zona/:id', data: { title: 'z' }, loadComponent: () => Promise.resolve(ZonaPage) },
              ]),
          },
        ]),
        { provide: ModalController, useValue: modals },
        {
          provide: NavController,
          // Going back is played by a navigation to /start, which takes the page opened in place
          // off the outlet.
          useFactory: () => ({ pop: () => TestBed.inject(Router).navigateByUrl('/start') }),
        },
      ],
    });
    router = TestBed.inject(Router);
    // The router needs a living outlet to put its pages in; without the shell no page would be
    // made in place.
    TestBed.createComponent(Shell).autoDetectChanges();
    await router.navigateByUrl('/start');
    start = TestBed.createComponent(StartPage).componentInstance;
  });

  it('shows the page of a lazy route in a modal, with that route for its own, and hears its answer', async () => {
    const opened = openPage(start, ['flota', 7, 'zona/5?tipo=1'], {
      present: 'modal',
      inputs: { canCreate: false },
      queryParams: { pick: true },
    });
    await settle();
    expect([shown!.component, shown!.componentProps]).toEqual([ZonaPage, { canCreate: false }]);
    const route = shown!.injector.get(ActivatedRoute);
    expect(route instanceof ActivatedRoute).toBe(true);
    // The array is joined to 'flota/7/zona/5?tipo=1' first, so 7 and 5 come back as text, and so
    // does tipo. `pick` is merged in from the options without passing through an address and stays
    // a boolean.
    expect(route.snapshot).toMatchObject({
      params: { idFlota: '7', id: '5' },
      queryParams: { tipo: '1', pick: true },
      data: { title: 'z' },
    });
    expect([route.snapshot.root === route.snapshot, route.snapshot.firstChild]).toEqual([true, null]);
    dismiss({ data: { idreg: 5 } });
    expect(await opened).toEqual({ idreg: 5 });
  });

  // The second way does not call dismiss from the test: the modal has to be closed by the
  // navigation, or the promise would stay pending.
  it.each([
    ['backdrop or Escape', async () => dismiss({ role: 'backdrop' })],
    ['a change of page', () => router.navigateByUrl('/other')],
  ])('answers nothing when the modal closes by %s', async (_way, leave) => {
    const opened = openPage(start, 'flota/7/zona/5', { present: 'modal' });
    await settle();
    await leave();
    expect(await opened).toBeUndefined();
  });

  it('says which route has no page', async () => {
    await expect(openPage(start, 'flota/7', { present: 'modal' })).rejects.toThrow("'flota/7'");
  });

  it('hears the answer of a page opened in place once that page has gone', async () => {
    const answers: unknown[] = [];
    // Not awaited, since it settles only when the page closes; awaiting it here would block the
    // test before it reaches close.
    void openPage(start, 'flota/7/zona/5').then((answer) => answers.push(answer));
    await settle();
    expect([router.url, answers]).toEqual(['/flota/7/zona/5', []]);
    await opened[0].close('done');
    await settle();
    expect(answers).toEqual(['done']);
  });
});
