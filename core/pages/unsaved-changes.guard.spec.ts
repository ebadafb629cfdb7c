/*
 * Checks when the guard asks before something unsaved is lost, and that one "no" stops the way
 * out. The alerts are replaced, so the tests decide each answer.
 */
import { TestBed } from '@angular/core/testing';
import { AuthService } from '@core/auth/auth.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { type EditingPage, UnsavedChangesGuard } from './unsaved-changes.guard';

describe('UnsavedChangesGuard', () => {
  it('takes an answer for the pages it was asked about, and asks about the others after it', async () => {
    TestBed.configureTestingModule({ providers: [provideCore()] });
    // Without a signed-in user no page counts as unsaved, and nothing would be asked.
    vi.spyOn(TestBed.inject(AuthService), 'isAuthenticated', 'get').mockReturnValue(true);
    const guard = TestBed.inject(UnsavedChangesGuard);
    const answers: ((leaves: boolean) => void)[] = [];
    // Each question stays open until the test calls its entry in `answers`.
    vi.spyOn(guard, 'showAlert').mockImplementation(() => new Promise((answer) => answers.push(answer)));
    const page = (): EditingPage => ({ hasUnsavedChanges: () => true });
    const [one, other] = [page(), page()];
    for (const each of [one, other]) guard.watch(each);

    const closes = guard.canDeactivate(one);
    const go = vi.fn(async () => true);
    // `one` already has an open question, so this waits for that answer and then asks about
    // `other` alone.
    const leaves = guard.leave(go);
    await settle();
    expect(answers).toHaveLength(1);
    answers[0](true);
    expect(await closes).toBe(true);
    await settle();
    expect(answers).toHaveLength(2);
    answers[1](false);
    expect(await leaves).toBe(false);
    expect(go).not.toHaveBeenCalled();
  });

  it('asks about all that the other windows would lose, not only what the first one says', async () => {
    // A channel doesn't hear its own messages, so this second one can play the other windows.
    const channel = new BroadcastChannel('quendra.session');
    channel.onmessage = ({ data }: MessageEvent<{ asks?: string }>) => {
      // Two windows answer, both with 'typed': it is asked once.
      for (const losses of [['typed', 'call'], ['typed']])
        if (data.asks) channel.postMessage({ answers: data.asks, from: 'other', losses });
    };
    TestBed.configureTestingModule({ providers: [provideCore()] });
    const guard = TestBed.inject(UnsavedChangesGuard);
    const auth = TestBed.inject(AuthService);
    // Yes to 'typed', no to 'call', so both questions appear and `go` never runs.
    const ask = vi.spyOn(auth, 'showAlert').mockImplementation(async ({ header }) => header === 'typed');
    const go = vi.fn(async () => true);
    expect(await guard.leaveForGood(go)).toBe(false);
    channel.close();
    expect(ask.mock.calls.map(([{ header }]) => header)).toEqual(['typed', 'call']);
    expect(go).not.toHaveBeenCalled();
  });
});
