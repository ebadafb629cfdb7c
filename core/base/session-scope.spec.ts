/*
 * Tests that the end of a session closes open overlays, silences pending answers and keeps late
 * windows from appearing, while the next session works as usual. makeOverlay builds a bare element
 * that logs its calls and turns its dismissal event into a promise. The order of calls matters:
 * what begins before end, or while the ended session unwinds, belongs to that session, and what
 * begins after begin belongs to the next.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideCore, settle, type OverlayStage } from '@core/testing/core-testing';
import { AlertController, ToastController } from '@ionic/angular';
import { AbstractComponent } from './abstract-component';
import { SessionScope } from './session-scope';

/** An overlay as the kit makes it: in the document from the start, shown when presented. */
function makeOverlay(kind = 'alert') {
  const shown: string[] = [];
  const overlay = Object.assign(document.createElement(`ion-${kind}`), {
    present: async () => void shown.push('shown'),
    // push returns the new length, which is at least 1, so this resolves to true.
    dismiss: async () => !!shown.push('dismissed'),
  });
  document.body.append(overlay);
  // The listener is attached at once, before any test can call end, which dispatches the event
  // synchronously.
  const answer = new Promise<string>((resolve) => {
    // This has to match the name that SessionScope derives from the tag: ion-action-sheet gives
    // ionActionSheetDidDismiss.
    const event = `ion${kind === 'alert' ? 'Alert' : 'ActionSheet'}DidDismiss`;
    overlay.addEventListener(event, (closed) =>
      resolve((closed as CustomEvent<{ role: string }>).detail.role),
    );
  });
  return { overlay, shown, answer };
}

@Component({ selector: 'app-screen', template: '' })
class Screen extends AbstractComponent {}

describe('SessionScope', () => {
  let scope: SessionScope;
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    scope = TestBed.inject(SessionScope);
  });

  it('closes what is open, and answers whoever waits for it', async () => {
    const [alert, sheet] = [makeOverlay(), makeOverlay('action-sheet')];
    scope.end();
    expect(await Promise.all([alert.answer, sheet.answer])).toEqual(['session-ended', 'session-ended']);
    await settle();
    expect(document.querySelectorAll('ion-alert, ion-action-sheet')).toHaveLength(0);
  });

  it('lets nobody hear what the device answers after the session', async () => {
    const heard: string[] = [];
    const late = scope.hear(settle().then(() => 'late'));
    void late.then((position) => heard.push(position));
    scope.end();
    await settle();
    await settle();
    // The unwinding must be over by now; during it, watch would count this request to the ended
    // session and the await would never finish.
    heard.push(await scope.hear(Promise.resolve('next')));
    expect(heard).toEqual(['next']);
  });

  it('never shows what was asked for in an ended session, nor what its code still says while it unwinds', async () => {
    const late = makeOverlay();
    // open calls its create function synchronously, so the real resolver has taken this one's
    // place before end runs.
    let arrive = () => {};
    const opening = scope.open(
      () => new Promise<HTMLElement>((resolve) => (arrive = () => resolve(late.overlay))),
    );
    scope.end();
    const complaint = makeOverlay();
    // end has already searched the document, so this overlay is caught by open instead: watch
    // answers with the previous number while the session unwinds.
    const complaining = scope.open(() => settle().then(() => complaint.overlay));
    await settle();
    await (await complaining).present();
    arrive();
    await ((await opening) as typeof late.overlay).present();
    expect([await late.answer, await complaint.answer]).toEqual(['session-ended', 'session-ended']);
    // The element's own dismiss still runs and logs 'dismissed', so the lists aren't empty; only
    // 'shown' must be missing.
    expect([late.shown, complaint.shown].flat()).not.toContain('shown');

    // Nor what follows from that answer, which came late.
    const question = makeOverlay();
    // Closing the late overlay restarted the unwinding timer, so a question asked at this moment
    // still belongs to the ended session.
    const asking = scope.open(async () => question.overlay);
    void asking.then(({ present }) => present());
    expect(await question.answer).toBe('session-ended');
    expect(question.shown).not.toContain('shown');

    // begin clears that timer, so the next overlay is measured against the current number and
    // stays open.
    scope.begin();
    const next = makeOverlay();
    await (await scope.open(async () => next.overlay)).present();
    expect(next.shown).toEqual(['shown']);
  });

  it('lets no screen of an ended session speak to the next one, however late it does', async () => {
    const make = () => TestBed.createComponent(Screen).componentInstance;
    const login = make();
    scope.begin();
    const former = make();
    scope.end();
    await settle();
    scope.begin();
    await settle();
    const present = make();

    // The login screen was made before any begin and belongs to no session; former was made in the
    // one that ended, present in the one that still runs.
    expect([login, former, present].map((screen) => screen.isSessionOver())).toEqual([false, true, false]);
    expect(await former.showAlert({ header: 'late', YesNo: true })).toBe(false);
    void present.showAlert({ header: 'now' });
    await settle();
    const alerts = TestBed.inject(AlertController) as unknown as OverlayStage;
    expect(alerts.shown.map(({ options }) => options.header)).toEqual(['now']);

    const late = makeOverlay('toast');
    Object.assign(TestBed.inject(ToastController), { create: async () => late.overlay });
    await (await former.toastCtrl.create({})).present();
    expect(late.shown).not.toContain('shown');
  });
});
