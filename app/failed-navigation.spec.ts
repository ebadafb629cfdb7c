/*
 * Checks what the user is told when a navigation fails, depending on the error's words and on the
 * build the server has. Each case fakes the server's index page and puts a script for the running
 * build into the document.
 */
import { TestBed } from '@angular/core/testing';
import { type OverlayStage, provideCore } from '@core/testing/core-testing';
import { AlertController } from '@ionic/angular';
import { FailedNavigation } from './failed-navigation';

const index = (main: string) => async () => new Response(`<body><script src="${main}"></script></body>`);

// The last case has another build too, but its message speaks of no import, so the server's build
// plays no part.
it.each<[string, typeof fetch, string, string]>([
  ['the same build', index('main-a.js'), 'importing', 'api.noAnswer'],
  ['another build', index('main-b.js'), 'importing', 'version-control.askReload'],
  ['nothing', () => Promise.reject(new Error()), 'importing', 'api.noAnswer'],
  ['another build', index('main-b.js'), 'reading', 'common.unexpectedError'],
])('with %s on the server', async (_, answer, verb, said) => {
  TestBed.configureTestingModule({ providers: [provideCore()] });
  vi.stubGlobal('fetch', answer);
  // A script of type text/plain is neither fetched nor run, yet its src is found like that of the
  // real main script.
  const running = Object.assign(document.createElement('script'), { type: 'text/plain' });
  running.setAttribute('src', 'main-a.js');
  document.head.append(running);
  // Not awaited: the question about a new version stays open until someone answers it.
  void TestBed.inject(FailedNavigation).tell(new TypeError(`error ${verb} a module`));
  const alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
  await vi.waitFor(() => expect(alerts.open.map(({ options }) => options.message)).toEqual([said]));
  running.remove();
  vi.unstubAllGlobals();
});
