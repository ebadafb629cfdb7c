/*
 * Puts two panels into one test screen and checks that pages open, close, ask and answer inside
 * the panel they were begun in, while the router's address and the neighbour stay as they were.
 * Both panels start on the same route, and only the first is given inputs. Helpers find a panel's
 * page instances through its DOM, and a shared log records when pages enter and leave. Much of the
 * work is started without awaiting it and then given time with settle, so that several flows can
 * be under way at once.
 */
import { Component, inject, Injectable, Input, NgZone } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EventManager } from '@angular/platform-browser';
import { provideRouter, Router } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { AbstractComponent } from '@core/base/abstract-component';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { openPage } from '@core/base/open-page';
import { PanelEvents, panelOf } from '@core/base/panel-window';
import { type OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { AlertController } from '@ionic/angular';
import { UnsavedChangesGuard } from '../unsaved-changes.guard';
import { PagePanel } from './page-panel.component';

/** Knows of no panels. */
@Injectable({ providedIn: 'root' })
class WindowService extends AbstractBaseClass {
  letter?: string;
}

/**
 * Enter and leave calls from the pages of both panels, in call order, such as '-list' and '+7'. It
 * outlives a test, so beforeEach empties it.
 */
const heard: string[] = [];

@Component({ selector: 'app-thing', template: `<button (click)="opens()">+</button>` })
class Thing extends AbstractComponent {
  @Input() idFlota?: number;
  typed = false;
  opens: () => unknown = () => undefined;
  /**
   * Read once at creation, so it stays the id of the route that made the page: '7' for thing/7,
   * and 'list' for things, which has no id.
   */
  readonly id = String(this.route.snapshot.params['id'] ?? 'list');
  hasUnsavedChanges() {
    return this.typed;
  }
  override ngOnInit() {
    super.ngOnInit();
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
  }
  override ionViewWillEnter() {
    super.ionViewWillEnter();
    heard.push(`+${this.id}`);
  }
  override ionViewWillLeave() {
    heard.push(`-${this.id}`);
  }
}

@Component({
  selector: 'app-desk',
  host: { class: 'ion-page' },
  imports: [PagePanel],
  template: `<app-panel route="things" [inputs]="{ idFlota }" /><app-panel route="things" />`,
})
class Desk extends AbstractComponent {
  idFlota = 1;
  readonly windowService = inject(WindowService);
}

describe('a panel', () => {
  let desk: ReturnType<typeof TestBed.createComponent<Desk>>;
  // Pages of one panel in DOM order. The service knows the pages of both panels, so an instance is
  // matched by its own element.
  const pages = (panel: number) =>
    [...(desk.nativeElement as HTMLElement).children[panel].querySelectorAll('app-thing')].map((element) =>
      TestBed.inject(ActiveComponentsService)
        .filter<Thing>('app-thing')
        .find((page) => page.elementRef.nativeElement === element)!,
    );
  // Looked up anew at each call, because after a navigation or a close another page may be the
  // last one.
  const front = (panel = 0) => pages(panel).at(-1)!;

  beforeEach(async () => {
    heard.length = 0;
    TestBed.configureTestingModule({
      providers: [
        provideCore(),
        { provide: EventManager, useClass: PanelEvents },
        provideRouter([
          { path: 'things', component: Thing },
          { path: 'thing/:id', component: Thing },
        ]),
      ],
    });
    desk = TestBed.createComponent(Desk);
    desk.autoDetectChanges();
    // No Ionic outlet shows the screen here, so its enter hook has to be called by hand.
    desk.componentInstance.ionViewWillEnter();
    await settle();
    await settle();
  });
  afterEach(() => desk.destroy());

  it('opens what its pages open, and leaves the window and the other panels alone', async () => {
    const { url } = TestBed.inject(Router);
    expect([pages(0).length, pages(1).length, front().idFlota, front(1).idFlota]).toEqual([
      1,
      1,
      1,
      undefined,
    ]);
    heard.length = 0;
    void front().navigate(['/thing', 7]);
    // The same target again while the first navigation is under way: one page and one '+7' are
    // expected.
    void front().navigate(['/thing', 7]);
    await settle();
    await settle();
    expect([pages(0).map(({ id }) => id), pages(1).length, heard]).toEqual([
      ['list', '7'],
      1,
      ['-list', '+7'],
    ]);
    expect([front().isInFront, pages(0)[0].isInFront, front(1).isInFront]).toEqual([true, false, true]);
    expect(TestBed.inject(Router).url).toBe(url);
    await front().close();
    await settle();
    // The first two entries, '-list' and '+7', were checked above; closing adds '-7' and then
    // '+list'.
    expect([pages(0).length, heard.slice(2)]).toEqual([1, ['-7', '+list']]);
  });

  it('opens nothing any more once its screen has gone', async () => {
    const opening = front().navigate(['/thing', 7]);
    desk.destroy();
    await expect(opening).resolves.not.toThrow();
    expect(TestBed.inject(ActiveComponentsService).filter('app-thing')).toEqual([]);
  });

  it('hands each page what was left for it, also while others open beside it', async () => {
    const { windowService } = desk.componentInstance;
    const open = (panel: number, letter: string) =>
      front(panel).openWith(windowService, { letter }, () => front(panel).navigate(['/thing', 7]));
    const taken = (panel: number) => front(panel).takeFrom(windowService, 'letter');
    void open(0, 'a');
    void open(1, 'b');
    await settle();
    await settle();
    // Taken in the opposite order to the opening, so arrival order cannot explain a match. Taking
    // uses the letter up, hence undefined the second time.
    expect([taken(1), taken(0), taken(0), windowService.letter]).toEqual(['b', 'a', undefined, undefined]);
    // It shows already: no page comes that would take it.
    await open(0, 'c');
    expect(taken(0)).toBeUndefined();
  });

  it('answers whoever opened the page, and asks before something typed is lost', async () => {
    vi.spyOn(TestBed.inject(AuthService), 'isAuthenticated', 'get').mockReturnValue(true);
    const answer = openPage(front(), 'thing/7');
    await settle();
    front().typed = true;
    // Not awaited, because closing goes on only once the alert has been answered below.
    void front().close('done');
    await settle();
    const alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
    await alerts.open[0].press('AlertButtonNo');
    await settle();
    expect(front().id).toBe('7');
    void front().close('done');
    await settle();
    await alerts.open[0].press('AlertButtonYes');
    expect([await answer, front().id]).toEqual(['done', 'list']);
  });

  it('knows what was begun in it, also through services and long afterwards', async () => {
    const { windowService } = desk.componentInstance;
    const alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
    // Goes on after the click handler has returned, and through a root service that belongs to
    // neither panel, so nothing in these calls names the panel.
    const asks = async () => {
      await settle();
      void windowService.showAlert({ header: 'ask' });
      await windowService.navigate(['/thing', 3]);
    };
    for (const panel of [0, 1]) {
      front(panel).opens = asks;
      front(panel).elementRef.nativeElement.querySelector('button')!.click();
    }
    await settle();
    await settle();
    // Neither panel waits for the answer that is asked for in the other one.
    expect([front(0).id, front(1).id, alerts.open.length]).toEqual(['3', '3', 2]);
  });

  it('draws no more often for what is done in it', async () => {
    const zone = TestBed.inject(NgZone);
    const drawn = async (work: () => unknown) => {
      let times = 0;
      const counting = zone.onMicrotaskEmpty.subscribe(() => times++);
      zone.run(work);
      await settle();
      counting.unsubscribe();
      return times;
    };
    // Twenty microtask turns: a drawing after each would count about 20, well over the limit of 5.
    const work = async () => {
      for (let step = 0; step < 20; step++) await Promise.resolve();
    };
    const panel = panelOf(front().injector)!;
    expect(await drawn(() => panel.run(work))).toBeLessThan(5);
  });
});
