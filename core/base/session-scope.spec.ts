import { TestBed } from '@angular/core/testing';
import { settle } from '@core/testing/core-testing';
import { SessionScope } from './session-scope';

/** An overlay as the kit makes it: in the document from the start, shown when presented. */
function makeOverlay(kind = 'alert') {
  const shown: string[] = [];
  const overlay = Object.assign(document.createElement(`ion-${kind}`), {
    present: async () => void shown.push('shown'),
    dismiss: async () => !!shown.push('dismissed'),
  });
  document.body.append(overlay);
  const answer = new Promise<string>((resolve) => {
    const event = `ion${kind === 'alert' ? 'Alert' : 'ActionSheet'}DidDismiss`;
    overlay.addEventListener(event, (closed) =>
      resolve((closed as CustomEvent<{ role: string }>).detail.role),
    );
  });
  return { overlay, shown, answer };
}

describe('SessionScope', () => {
  let scope: SessionScope;
  beforeEach(() => (scope = TestBed.inject(SessionScope)));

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
    heard.push(await scope.hear(Promise.resolve('next')));
    expect(heard).toEqual(['next']);
  });

  it('never shows what was asked for in an ended session, nor what its code still says while it unwinds', async () => {
    const late = makeOverlay();
    let arrive = () => {};
    const opening = scope.open(
      () => new Promise<HTMLElement>((resolve) => (arrive = () => resolve(late.overlay))),
    );
    scope.end();
    const complaint = makeOverlay();
    const complaining = scope.open(() => settle().then(() => complaint.overlay));
    await settle();
    await (await complaining).present();
    arrive();
    await ((await opening) as typeof late.overlay).present();
    expect([await late.answer, await complaint.answer]).toEqual(['session-ended', 'session-ended']);
    expect([late.shown, complaint.shown].flat()).not.toContain('shown');

    const next = makeOverlay();
    await (await scope.open(async () => next.overlay)).present();
    expect(next.shown).toEqual(['shown']);
  });
});
