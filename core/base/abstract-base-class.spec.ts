/*
 * Exercises the alerts, toasts, action sheets and error messages of the base class against staged
 * overlay controllers. A test usually starts an overlay without awaiting its answer, fetches the
 * newest one from the stage, presses or dismisses it, and then awaits the answer. Awaiting the
 * answer first would hang, since it settles only when the overlay closes.
 */
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { environment } from '@core/config/build';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { ActionSheetController, AlertController, ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, of, throwError } from 'rxjs';
import { NoAnswerError } from '../api/api-error';
import { AbstractBaseClass, type AlertOptions } from './abstract-base-class';

/**
 * The base is abstract, so a bare subclass stands in; creating it through the injector gives the
 * base constructor the context that its `inject(Injector)` needs.
 */
@Injectable({ providedIn: 'root' })
class Screen extends AbstractBaseClass {}

describe('AbstractBaseClass', () => {
  let screen: Screen;
  const stage = (controller: unknown) => TestBed.inject<OverlayStage>(controller as never);
  // Overlays are created after asynchronous steps, so pending work has to settle before the last
  // one shown is read.
  const newest = async (controller: unknown = AlertController) => {
    await settle();
    return stage(controller).shown.at(-1)!;
  };

  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    screen = TestBed.inject(Screen);
    const translate = TestBed.inject(TranslateService);
    // Keys missing here come back unchanged, which is why texts such as "first" and "offline" can
    // be expected literally.
    translate.setTranslation('es', {
      greet: '<b>Hola</b>, {{name}}',
      buttons: { yes: 'Si', no: 'No', accept: 'Aceptar', cancel: 'Cancelar' },
      common: { error: 'Error', unexpectedError: 'Ha ocurrido un error inesperado' },
      api: { noAnswer: 'El servidor no responde' },
    });
    translate.use('es');
  });
  // The flag lives in a shared object, so a value left at true would change the error texts of
  // later tests.
  afterEach(() => (environment.production = false));

  // In the last row the alert's own buttons overrule `YesNo`: it is no longer a question, so even
  // the button reading "No" answers true.
  it.each<[string, AlertOptions, string, boolean]>([
    ['a notice', {}, 'AlertButtonAceptar', true],
    ['yes', { YesNo: true }, 'AlertButtonYes', true],
    ['no', { YesNo: true }, 'AlertButtonNo', false],
    ['yes by its own id', { YesNo: true, YesButtonId: 'go' }, 'go', true],
    ['buttons of its own', { YesNo: true, buttons: [{ text: 'buttons.no' }] }, 'No', true],
  ])('answers %s', async (_name, options, button, expected) => {
    const answer = screen.showAlert({ header: 'x', ...options });
    await (await newest()).press(button);
    expect(await answer).toBe(expected);
  });

  it('takes a question closed without a button for a no, and an alert that cannot be shown for one', async () => {
    const answer = screen.showAlert({ YesNo: true });
    // Only the role of the Yes button counts as a yes; "backdrop" is another one.
    await (await newest()).dismiss(undefined, 'backdrop');
    expect(await answer).toBe(false);
    const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    // From here on showing an alert fails; `showAlert` logs that and answers false instead of
    // rejecting.
    stage(AlertController).failure = new Error('no screen');
    expect(await screen.showAlert({})).toBe(false);
    expect(log).toHaveBeenCalled();
  });

  it('shows one alert at a time, and the same notice once', async () => {
    const question = screen.showAlert({ message: 'first', YesNo: true });
    // Both notices wait behind the question, and the second, being equal to the first, adds
    // nothing: two alerts are shown in the end, not three.
    void screen.showAlert({ message: 'offline' });
    void screen.showAlert({ message: 'offline' });
    await settle();
    const alerts = stage(AlertController);
    expect(alerts.open.map(({ options }) => options.message)).toEqual(['first']);
    await alerts.shown[0].press('AlertButtonYes');
    expect(await question).toBe(true);
    await settle();
    expect(alerts.shown.map(({ options }) => options.message)).toEqual(['first', 'offline']);
  });

  it('shows at once what a button of the open alert asks, which may be waiting for it', async () => {
    const inner = () => screen.showAlert({ message: 'sure?', YesNo: true });
    const outer = screen.showAlert({ message: 'pin', buttons: [{ text: 'ok', handler: inner }] });
    // Not awaited yet, because the handler behind this button waits for the inner question. Were
    // that question queued behind the outer alert, each would wait for the other.
    const pressed = (await newest()).press('ok');
    const question = await newest();
    expect(question.options.message).toBe('sure?');
    await question.press('AlertButtonYes');
    await pressed;
    expect(await outer).toBe(true);
  });

  // The first case escapes an interpolated value while the translation keeps its bold tag; the
  // second keeps line breaks and entities of the message itself but escapes its script tag.
  it.each([
    ['greet', { name: '<img src=x onerror=alert(1)>' }, '<b>Hola</b>, &lt;img src=x onerror=alert(1)&gt;'],
    [
      'Linea 1<br />Linea&nbsp;2 <script>x</script>',
      undefined,
      'Linea 1<br />Linea&nbsp;2 &lt;script&gt;x&lt;/script&gt;',
    ],
  ])('draws %s without markup from outside', async (message, interpolateMessage, expected) => {
    void screen.showAlert({ message, interpolateMessage });
    void screen.showToast({ message, interpolateMessage });
    expect((await newest()).options.message).toBe(expected);
    expect((await newest(ToastController)).options).toMatchObject({
      message: expected,
      duration: 2000,
      position: 'top',
      buttons: [{ icon: 'notifications', side: 'start' }],
    });
  });

  describe('showActionSheet', () => {
    // The trailing 2 is what each handler receives as its argument.
    const choose = async (button: string, handler: (...args: never[]) => unknown, options = {}) => {
      const answer = screen.showActionSheet([{ text: 'go', handler }], options, 2);
      // The answer can fail while the press is still awaited; this keeps it from being reported as
      // unhandled, and the returned promise still rejects for the caller.
      answer.catch(() => undefined);
      await (await newest(ActionSheetController)).press(button);
      return answer;
    };

    // With 2 as argument the handlers give 2 + 1 = 3, 2 + 2 = 4, and 2 as the first value of the
    // stream, whose 9 is ignored.
    it.each([
      ['a value', (n: number) => n + 1, 3],
      ['a promise', async (n: number) => n + 2, 4],
      ['the first value of a stream', (n: number) => of(n, 9), 2],
    ])('answers %s', async (_name, handler, expected) => {
      expect(await choose('go', handler)).toBe(expected);
    });

    it('fails with the failure of the handler, and with "cancel" unless that is handled', async () => {
      await expect(choose('go', () => throwError(() => 'late'))).rejects.toBe('late');
      await expect(
        choose('go', () => {
          // A handler that throws at once ends as a rejection too, because it is called inside an
          // async function.
          throw 'now';
        }),
      ).rejects.toBe('now');
      // The cancel button has no handler of its own, so the sheet closes without an answer and the
      // caller gets "cancel", or what `cancelHandler` returns.
      await expect(choose('Cancelar', () => 1)).rejects.toBe('cancel');
      expect(await choose('Cancelar', () => 1, { cancelHandler: () => 'kept' })).toBe('kept');
      void screen.showActionSheet([], { showCancelButton: false });
      expect((await newest(ActionSheetController)).options.buttons).toEqual([]);
    });
  });

  describe('alertError', () => {
    const refused = { api_code: 12, message: 'tabla x <i>rota</i>' };

    it('passes the failure on once it has been read', async () => {
      // The stream is deferred: the alert is queued only because `firstValueFrom` subscribes.
      const caller = firstValueFrom(screen.alertError({ error: refused }));
      let over = false;
      caller.catch(() => (over = true));
      const alert = await newest();
      expect(over).toBe(false);
      // The button of an error alert is a plain string without an id, so it is pressed by its
      // text.
      await alert.press('Aceptar');
      await expect(caller).rejects.toBe(refused);
    });

    // The same failure gives the server's words outside production and the general text in
    // production; a `NoAnswerError` keeps its own message in both.
    it.each([
      ['the server to developers', false, refused, 'tabla x <i>rota</i>'],
      ['no details to users', true, refused, 'Ha ocurrido un error inesperado'],
      ['missing answers to everybody', true, new NoAnswerError(), 'El servidor no responde'],
    ])('tells %s', async (_name, production, error, expected) => {
      environment.production = production;
      // With `emitError` false the stream doesn't fail, so subscribing without an error handler is
      // enough.
      screen.alertError({ error, emitError: false }).subscribe();
      expect((await newest()).options).toMatchObject({ header: 'Error', message: expected });
    });

    // Without an error both `synchronously` and `emitError` default to false, so the stream
    // doesn't wait for the alert that it still queues.
    it('ends at once with an empty value when there is no error', async () => {
      expect(await firstValueFrom(screen.alertError())).toBeUndefined();
    });
  });
});
