/*
 * Checks how Presence handles a page that is shown, entered, covered and closed. Trip logs its
 * enter and leave hooks in the shared heard array, and Desk holds a Trip in its template and keeps
 * the answer that it emits. The last test renders this pair and drives it by DOM events; the
 * others call methods on a Trip that stands alone.
 */
import { Component, ViewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideCore, settle } from '@core/testing/core-testing';
import { AbstractComponent } from './abstract-component';
import { ActiveComponentsService } from './active-components.service';

const heard: string[] = [];

@Component({ selector: 'app-trip', template: '' })
class Trip extends AbstractComponent {
  override get menuId() {
    return 'trip';
  }
  override ionViewWillEnter() {
    super.ionViewWillEnter();
    heard.push('entered');
  }
  override ionViewWillLeave() {
    super.ionViewWillLeave();
    heard.push('left');
  }
}

@Component({
  selector: 'app-desk',
  host: { class: 'ion-page ion-page-invisible' },
  imports: [Trip],
  template: `<app-trip callCenter (panelClosed)="answer = $event" />`,
})
class Desk extends AbstractComponent {
  @ViewChild(Trip) trip!: Trip;
  answer?: unknown;
}

describe('the presence of a page', () => {
  beforeEach(() => {
    heard.length = 0;
    TestBed.configureTestingModule({ providers: [provideCore()] });
  });

  const overlay = {} as HTMLIonModalElement;
  it.each([
    ['by its route', {}, ['page', 'back', true, 'trip']],
    ['over another page', { modal: overlay }, ['overlay', 'close', true, undefined]],
    ['in a panel', { callCenter: true }, ['embedded', 'none', true, 'trip']],
    ['as a part of another screen', { embeded: true }, ['embedded', 'none', false, undefined]],
  ])('%s', (_, given, expected) => {
    const page = TestBed.createComponent(Trip).componentInstance;
    // The getters read the page each time they are asked, so what is assigned after construction
    // still counts. With modal set, shown is 'overlay', exit is 'close' and menuId is dropped.
    const { presence } = Object.assign(page, given);
    expect([presence.shown, presence.exit, presence.hasHeader, presence.menuId]).toEqual(expected);
  });

  it('under another page waits with its leave, and takes nobody else away', async () => {
    const page = TestBed.createComponent(Trip).componentInstance;
    const leave = vi.spyOn(page, 'leaveRoute').mockResolvedValue(true);
    page.ionViewWillEnter();
    page.ionViewDidLeave();
    await page.close('gone');
    // While the page is covered, close only stores the answer; leaving now would take the covering
    // page away instead.
    expect(leave).not.toHaveBeenCalled();
    page.ionViewWillEnter();
    page.ionViewDidEnter();
    // Nothing has to be awaited here: close sets the answer and calls leaveRoute before its first
    // wait.
    expect([leave.mock.calls.length, page.presence.answer]).toEqual([1, 'gone']);
  });

  it('goes once, whoever asks for it again while it slides away', async () => {
    const page = TestBed.createComponent(Trip).componentInstance;
    const leave = vi.spyOn(page, 'leaveRoute').mockResolvedValue(true);
    page.ionViewWillEnter();
    await page.close('over');
    // The first leave resolved to true, so hasLeft is set and this call changes nothing; 'over'
    // isn't replaced by undefined.
    await page.close();
    expect([leave.mock.calls.length, page.presence.answer]).toEqual([1, 'over']);
  });

  it('inside another screen goes with that screen, and answers it', async () => {
    const active = TestBed.inject(ActiveComponentsService);
    const fixture = TestBed.createComponent(Desk);
    fixture.detectChanges();
    await settle();
    const { componentInstance: desk, nativeElement } = fixture;
    const tell = (name: string) => nativeElement.dispatchEvent(new CustomEvent(name));
    // By now followScreen has found Desk as the surrounding .ion-page, but its ion-page-invisible
    // class holds the entering back until ionViewDidEnter.
    expect(heard).toEqual([]);

    desk.ionViewWillEnter();
    tell('ionViewDidEnter');
    expect([heard, desk.trip.isInFront, active.activeRoutedComponent]).toEqual([['entered'], true, desk]);
    // With no elementRef, this front neither is the Trip nor contains it, so the embedded page
    // loses its place together with Desk.
    active.activeRoutedComponent = {};
    expect(desk.trip.isInFront).toBe(false);
    tell('ionViewWillLeave');
    expect(heard).toEqual(['entered', 'left']);

    expect(desk.trip.presence.exit).toBe('back');
    await desk.trip.close('done');
    expect(desk.answer).toBe('done');
  });
});
