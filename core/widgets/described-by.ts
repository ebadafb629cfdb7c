interface KitField extends HTMLElement {
  getInputElement?(): Promise<HTMLElement>;
}

const FIELDS = 'ion-input, ion-textarea, ion-checkbox, ion-toggle, button, input';

/** The element that takes the focus in the field before a message; other messages may stand between. */
async function fieldBefore(message: Element): Promise<HTMLElement | undefined> {
  for (let before = message.previousElementSibling; before; before = before.previousElementSibling) {
    const field = (before.matches(FIELDS) ? before : before.querySelector(FIELDS)) as KitField | null;
    if (field) return field.getInputElement?.() ?? field;
  }
  return undefined;
}

/** Lets a screen reader read a message along with the field that it is about, for as long as it shows. */
export async function describeFieldBefore(message: HTMLElement, isShown: () => boolean): Promise<void> {
  const field = await fieldBefore(message);
  if (!field) return;
  const ids = new Set(field.getAttribute('aria-describedby')?.split(' '));
  if (isShown()) ids.add(message.id);
  else ids.delete(message.id);
  if (ids.size) field.setAttribute('aria-describedby', [...ids].join(' '));
  else field.removeAttribute('aria-describedby');
}
