/*
 * Checks how a select list is worked by keyboard and mouse, with a hand-built alert in place of
 * the kit's and with fake timers. Each test starts with a directive that has already been clicked
 * and is looking for its list; the test then puts the list in the document, before or after
 * pressing keys. Results are read from the option marked as checked and from the clicks on the
 * confirming button.
 */
import { IonSelectDirective, SelectKeyboardOptions } from './ion-select.directive';

const options: SelectKeyboardOptions = { behavior: 'auto', autoSelect: true, pattern: '[a-zA-Z0-9-_ ]' };
const towns = ['Badalona', 'Ávila', 'Barcelona', 'Bilbao', 'Cádiz'];

/** The kit's list, as far as the keyboard looks at it. */
function openList(checked?: string) {
  // Confirming goes by position: the directive clicks the second button of the group, here
  // "Aceptar".
  document.body.innerHTML = `
    <ion-alert><div class="alert-wrapper" tabindex="0">
      <div class="alert-radio-group">
        ${towns.map((town) => `<button class="alert-radio" aria-checked="${town === checked}">${town}</button>`).join('')}
      </div>
      <div class="alert-button-group"><button>Cancelar</button><button>Aceptar</button></div>
    </div></ion-alert>`;
  // Without `presented` the directive would take the list as still on its way and store the keys.
  Object.assign(document.querySelector('ion-alert')!, { presented: true });
  const buttons = [...document.querySelectorAll<HTMLButtonElement>('.alert-radio')];
  for (const button of buttons) {
    button.scrollIntoView = () => undefined;
    // The kit marks what was clicked at its next frame.
    button.onclick = () =>
      setTimeout(() =>
        buttons.forEach((other) => other.setAttribute('aria-checked', String(other === button))),
      );
  }
  // Counts the confirmations; `accept` reaches this button by a click.
  const accepted = vi.fn();
  document.querySelector<HTMLButtonElement>('.alert-button-group :last-child')!.onclick = accepted;
  return { accepted, group: document.querySelector<HTMLElement>('.alert-radio-group')! };
}
const chosen = () => document.querySelector('[aria-checked=true]')?.textContent;
/**
 * Keys start at the focused element and bubble, as the directive listens on the document.
 */
const press = (key: string) =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  );

describe('the keyboard in a select list', () => {
  let keyboard: IonSelectDirective;
  beforeEach(() => {
    vi.useFakeTimers();
    // A list left by the test before would be found at once, and no key could come early.
    document.body.innerHTML = '';
    keyboard = new IonSelectDirective();
    keyboard.onClick();
  });
  afterEach(() => {
    // Takes the listeners off the document; otherwise the next test's keys would reach two
    // directives.
    keyboard.ngOnDestroy();
    vi.useRealTimers();
  });

  it.each([
    ['Barcelona', 'b', 'Bilbao'],
    ['Bilbao', 'b', 'Badalona'],
    [undefined, 'b', 'Badalona'],
    ['Cádiz', 'av', 'Ávila'],
    ['Cádiz', 'x', undefined],
  ])('with %s checked "%s" finds %s', (checked, typed, found) => {
    // The matches for "b" are Badalona, Barcelona and Bilbao: after Barcelona comes Bilbao, and
    // after Bilbao the search starts again at the top.
    const { group } = openList(checked);
    const opening = group.querySelector('[aria-checked=true]');
    expect(keyboard.searchElement(group, typed, opening, options).element?.textContent).toBe(found);
  });

  it('moves by one, to the ends, and not beyond', () => {
    openList('Bilbao');
    // The first look for the list comes after 75 ms.
    vi.advanceTimersByTime(100);
    expect(document.activeElement?.textContent).toBe('Bilbao');
    const after = (...keys: string[]) => {
      keys.forEach(press);
      vi.advanceTimersByTime(10);
      return chosen();
    };
    // The second arrow comes before the mark has moved, so it must count from the option clicked
    // last: Bilbao, Barcelona, Ávila.
    expect(after('ArrowUp', 'ArrowUp')).toBe('Ávila');
    expect(after('End', 'ArrowDown')).toBe('Cádiz');
    expect(after('Home', 'ArrowUp')).toBe('Badalona');
  });

  it.each([
    ['ca', 'Cádiz'],
    ['End', 'Cádiz'],
    ['ArrowUp', 'Barcelona'],
  ])('keeps "%s" and Enter, pressed while the list still opens', (keys, found) => {
    // Names of keys have more than two letters and are pressed whole; "ca" is typed as "c" and
    // "a".
    for (const key of keys.length > 2 ? [keys] : keys) press(key);
    press('Enter');
    // Several looks find nothing in this time, and the keys must outlast them.
    vi.advanceTimersByTime(400);
    const { accepted } = openList('Bilbao');
    vi.advanceTimersByTime(100);
    expect([chosen(), accepted.mock.calls.length]).toEqual([found, 1]);
  });

  it('takes a pressed option at once, and one that the keyboard walks over not yet', () => {
    const { accepted, group } = openList('Bilbao');
    const option = group.querySelectorAll('button')[1];
    // A click made by code has a `detail` of 0, like the directive's own; the event below has 1,
    // like a press by hand.
    option.click();
    expect(accepted).not.toHaveBeenCalled();
    option.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
    expect(accepted).toHaveBeenCalledOnce();
  });

  it('confirms at once what the key before has chosen', () => {
    const { accepted } = openList();
    press('Enter');
    expect(accepted).not.toHaveBeenCalled();
    press('End');
    press('Enter');
    expect(accepted).toHaveBeenCalledOnce();
  });

  it('leaves the keys alone once the list has closed', () => {
    const { accepted } = openList('Bilbao');
    vi.advanceTimersByTime(100);
    // The markup stays in place, so only the directive's having stopped listening keeps Enter from
    // confirming.
    document.dispatchEvent(new CustomEvent('ionAlertDidDismiss'));
    press('Enter');
    expect(accepted).not.toHaveBeenCalled();
  });
});
