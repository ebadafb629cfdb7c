/*
 * Checks when selectOnEntry selects a field's whole text and when it leaves the caret alone, by
 * moving the focus between an input, an alert and nothing.
 */
import { selectOnEntry } from './text-field';

describe('a text field', () => {
  const field = document.createElement('input');
  const alert = document.createElement('ion-alert');
  const selected = () => field.value.slice(field.selectionStart!, field.selectionEnd!);
  const enter = () => {
    field.focus();
    selectOnEntry(field);
  };

  beforeEach(() => {
    document.body.append(field, alert);
    field.value = 'half a sen';
    enter();
    expect(selected()).toBe('half a sen');
    // The text has 10 characters, so the caret stands at its end with nothing selected, and each
    // test can tell whether a new selection was made.
    field.setSelectionRange(10, 10);
  });
  afterEach(() => {
    field.remove();
    alert.remove();
  });

  it('goes on with what stands in it after a look at another window', () => {
    // The browser takes the focus from the window, not from the field.
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
    // The field was still the active element during focusout, so it was noted as interrupted; this
    // call uses up the note and selects nothing.
    selectOnEntry(field);
    expect(selected()).toBe('');
  });

  it('goes on with it after a question that came up', () => {
    // Without a tabindex the element could not take the focus, and the field would not be left for
    // an overlay.
    alert.tabIndex = -1;
    alert.focus();
    enter();
    expect(selected()).toBe('');
  });

  it('is replaced as a whole by whoever enters it anew', () => {
    // No overlay receives the focus and the field is no longer active, so it counts as properly
    // left.
    field.blur();
    enter();
    expect(selected()).toBe('half a sen');
  });
});
