/*
 * Checks that Enter in a PIN field submits on the form's current value, with a `validate` that
 * never settles so that the first submission stays under way.
 */
import { TestBed } from '@angular/core/testing';
import { provideCore, settle } from '@core/testing/core-testing';
import { AuthService } from '../auth.service';
import { VALIDATION_GOOGLE_AUTH } from '../user-validation';
import { ValidationComponent } from './validation.component';

it('takes Enter right after the last digit, before its button has been drawn as enabled, and once', async () => {
  // While this promise is pending `isSaving` stays true, so `confirm` turns the second Enter away.
  const validate = vi.fn(() => new Promise<never>(() => undefined));
  TestBed.configureTestingModule({
    providers: [provideCore(), { provide: AuthService, useValue: { validate } }],
  });
  const fixture = TestBed.createComponent(ValidationComponent);
  fixture.componentRef.setInput('initialize', { required: [VALIDATION_GOOGLE_AUTH] });
  fixture.detectChanges();
  await settle();
  const form = (fixture.nativeElement as HTMLElement).querySelector('form')!;
  const field = form.querySelector('input')!;
  const enter = () => field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));

  enter();
  expect(validate).not.toHaveBeenCalled();
  // Nothing asks for change detection between this and the next Enter, so only the model knows
  // that the PIN is complete.
  fixture.componentInstance.frm.controls.googleAuthPin.setValue('123 456');
  enter();
  enter();
  expect(validate).toHaveBeenCalledOnce();
});
