/*
 * Runs one table of controls through every state of a test page, by keyboard and by mouse. Each
 * entry says how to enter a value and what must come of it; `expectAgreement` then compares the
 * form's model and the accessibility tree with the entry. The keyboard run sets the focus once and
 * moves on by Tab, so the table's order has to be that of the page. Separate tests cover locked
 * controls, unreadable input, a lost window focus and the place where a choice opens.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from './harness';

/**
 * One contract for every control: what one enters is what the form stores, what the field shows and what a screen
 * reader says, whatever stood there before, by whichever hand, on a calm page and on a busy one.
 */
interface Control {
  label: string;
  /**
   * The exact value in the model, not the text shown: 7,5 % is stored as 0.075 and a date as
   * `2026-04-20`.
   */
  stored: unknown;
  /** As a screen reader has it. */
  spoken: string;
  /**
   * Starts with the focus on the control and must leave it there, because the caller's Tab goes on
   * to the next one.
   */
  keys: (page: Page, control: Locator) => Promise<void>;
  /**
   * Runs after the caller's click on the control. Where it's missing, `keys` follows that click
   * instead.
   */
  mouse?: (page: Page, control: Locator) => Promise<void>;
}

const type = (text: string) => (page: Page) => page.keyboard.type(text);
/**
 * One press for each argument, in turn. A spread text such as `...'1102'` becomes four presses.
 */
const press =
  (...keys: string[]) =>
  async ({ keyboard }: Page) => {
    for (const key of keys) await keyboard.press(key);
  };
const repeat = async (times: number, button: Locator) => {
  for (let time = 0; time < times; time++) await button.click();
};
const accept = (page: Page) => page.locator('#AppDatetimeAceptarButton').click();

/** In the order of the page. */
const controls: Record<string, Control> = {
  texto: { label: 'Texto', stored: 'Eva Puig', spoken: 'Eva Puig', keys: type('Eva Puig') },
  notas: { label: 'Notas', stored: 'Con silla', spoken: 'Con silla', keys: type('Con silla') },
  numero: { label: 'Número', stored: 4711, spoken: '4.711', keys: type('4711') },
  porcentaje: { label: 'Porcentaje', stored: 0.075, spoken: '7,5 %', keys: type('7.5') },
  importe: { label: 'Importe', stored: 1234.5, spoken: '1.234,50 €', keys: type('1.234,50') },
  idioma: {
    label: 'Idioma',
    stored: 3,
    spoken: '"Idioma, English"',
    keys: press('Enter', 'End', 'Enter'),
    mouse: (page) => page.getByRole('radio', { name: 'English' }).click(),
  },
  horario: {
    label: 'Horario',
    stored: 0,
    spoken: 'radio "Franja horaria" [checked]',
    keys: async ({ keyboard }, control) => {
      const isOther = await control.getByRole('radio', { name: 'Todo el día' }).isChecked();
      await keyboard.press(isOther ? 'ArrowLeft' : 'Space');
    },
    mouse: (_page, control) => control.getByText('Franja horaria').click(),
  },
  fecha: {
    label: 'Fecha',
    stored: '2026-04-20',
    spoken: '"Fecha 20 de abril de 2026"',
    keys: press('Enter', ...'200426', 'Enter'),
    // The typed date opens February 2026, and two months on is April, where the 20th is picked.
    // The buttons must therefore start from what was typed.
    mouse: async (page) => {
      await page.locator('.typed-date').fill('1/2/26');
      await repeat(2, page.getByRole('button', { name: 'Siguiente' }));
      await page
        .getByRole('dialog')
        .getByRole('button', { name: /20 de abril/ })
        .click();
      await accept(page);
    },
  },
  hora: {
    label: 'Hora',
    stored: '11:02',
    spoken: '"Hora 11:02"',
    keys: press('Enter', ...'1102', 'Enter'),
    // From 10:00, one click on the hour and two on the minutes give 11:02.
    mouse: async (page) => {
      await page.locator('.typed-time').fill('10:00');
      await page.locator('#upTimeHourButton').click();
      await repeat(2, page.locator('#upTimeMinuteButton'));
      await accept(page);
    },
  },
  // The clocks of that night show 3:05 in place of 2:05.
  salida: {
    label: 'Salida',
    stored: '2026-03-29 03:05',
    spoken: '"Salida domingo, 29/03/2026 03:05"',
    keys: press('Enter', ...'290326', 'Tab', ...'205', 'Enter'),
    // One hour on from 1:35 is 3:35, as that night has no 2:35. Six clicks down then take off 30
    // minutes, five a click, which gives 3:05. In `hora` a click is one minute.
    mouse: async (page) => {
      await page.locator('.typed-date').fill('29.3.26');
      await page.locator('.typed-time').fill('1:35');
      await page.locator('#upTimeHourButton').click();
      await repeat(6, page.locator('#downTimeMinuteButton'));
      await accept(page);
    },
  },
};

const column = (page: Page, state: string) =>
  page.locator('.states > div').filter({ has: page.getByRole('heading', { name: state }) });
/**
 * A control is found by its place: `numero` is the third key, so `nth(2)`. An entry out of order
 * would send those behind it to the wrong row.
 */
const controlOf = (page: Page, state: string, name: string) =>
  column(page, state).locator('control-row').nth(Object.keys(controls).indexOf(name));

async function stored(page: Page): Promise<Record<string, unknown>> {
  // The element may show more text before the model, so parsing starts at the last object whose
  // first key is `texto-empty`. Nothing but that object may follow.
  const text = await page.locator('.model').innerText();
  return JSON.parse(text.slice(text.lastIndexOf('{\n  "texto-empty"')));
}

async function expectAgreement(page: Page, state: string): Promise<void> {
  const expected = Object.entries(controls).map(([name, control]) => [`${name}-${state}`, control.stored]);
  // Polled, as the model may lag behind the last key. `toMatchObject` looks at this state's keys
  // and ignores the other columns.
  await expect.poll(() => stored(page)).toMatchObject(Object.fromEntries(expected));
  for (const [name, { label, spoken }] of Object.entries(controls)) {
    // The snapshot spans several lines, and amounts may hold no-break spaces. Both become plain
    // spaces here, so `1.234,50 €` can be compared as written.
    const heard = (await controlOf(page, state, name).ariaSnapshot()).replace(/\s+/g, ' ');
    expect(heard, name).toContain(label);
    expect(heard, name).toContain(spoken);
  }
}

/** Ever again the page answers nothing for longer than a quick hand needs for the next key. */
async function keepBusy(page: Page): Promise<void> {
  await page.evaluate(() => {
    // The loop holds the page's only script thread for 250 of every 300 milliseconds. Keys pressed
    // meanwhile queue up and must still reach the right control in order.
    setInterval(() => {
      for (const end = performance.now() + 250; performance.now() < end;);
    }, 300);
  });
}

test.beforeEach(async ({ page }) => {
  await page.goto('/test-form');
  await page.getByText('Every control in every state').click();
  await expect(page.getByRole('heading', { name: 'refused' })).toBeVisible();
});

for (const isBusy of [false, true]) {
  const where = isBusy ? 'busy' : 'calm';
  const states = isBusy ? ['filled'] : ['empty', 'filled', 'required', 'long', 'refused'];

  test(`on a ${where} page the keyboard enters what is meant`, async ({ page }) => {
    if (isBusy) await keepBusy(page);
    for (const state of states) {
      await controlOf(page, state, 'texto').locator('input').focus();
      for (const [name, { keys }] of Object.entries(controls)) {
        await keys(page, controlOf(page, state, name));
        // The list must have closed first, or the Tab below would go to it and not to the next
        // control.
        if (name === 'idioma') await expect(page.locator('ion-alert')).toHaveCount(0);
        await page.keyboard.press('Tab');
      }
      await expectAgreement(page, state);
    }
  });

  test(`on a ${where} page the mouse enters what is meant`, async ({ page }) => {
    if (isBusy) await keepBusy(page);
    for (const state of states) {
      for (const [name, { keys, mouse }] of Object.entries(controls)) {
        const control = controlOf(page, state, name);
        // The radio group gets no click beforehand, since clicking its first input would already
        // choose an option.
        if (name !== 'horario')
          await control.locator('input, textarea, ion-select, .datetime-button').first().click();
        await (mouse ?? keys)(page, control);
      }
      await expectAgreement(page, state);
    }
  });
}

test('a locked control takes neither click nor key, and says what it holds', async ({ page }) => {
  const before = await stored(page);
  for (const name of Object.keys(controls)) {
    const control = controlOf(page, 'locked', name);
    // `force` skips the wait for a control that can be used, and the fixed point puts the click
    // inside the row.
    await control.click({ position: { x: 160, y: 12 }, force: true });
    await page.keyboard.type('9');
    await page.keyboard.press('Enter');
    await expect(control.locator('.control-lock')).toBeVisible();
  }
  await expect(page.locator('ion-alert, [role=dialog]')).toHaveCount(0);
  // The whole model is compared, so a change in a column beside the locked one would show as well.
  expect(await stored(page)).toEqual(before);
  const heard = await column(page, 'locked').ariaSnapshot();
  for (const text of ['Ana', '1.234,5', '21 %', '12,50 €', 'Idioma, Català', '14 de marzo de 2026', '09:05'])
    expect(heard).toContain(text);
});

test('what can’t be read stays, is said, and is stored nowhere', async ({ page }) => {
  const number = controlOf(page, 'filled', 'numero').locator('input');
  await number.fill('12 sillas');
  await page.keyboard.press('Tab');
  await expect(number).toHaveValue('12 sillas');
  await expect(number).toHaveAccessibleDescription(/No es un número/);
  // The text stays in the field for the person to mend, while the model holds null and not the 12
  // it begins with.
  expect(await stored(page)).toMatchObject({ 'numero-filled': null });
  await number.fill('12');
  await expect(number).toHaveAccessibleDescription('');

  await controlOf(page, 'filled', 'fecha').getByRole('button').click();
  const date = page.locator('.typed-date');
  // February has no 31st, so accepting must leave the picker open. The same field is then filled
  // again.
  await date.fill('31/2/2026');
  await accept(page);
  await expect(date).toHaveAccessibleDescription(/no existe/);
  await date.fill('28/2/2026');
  await accept(page);
  await expect.poll(() => stored(page)).toMatchObject({ 'fecha-filled': '2026-02-28', 'numero-filled': 12 });
});

test('an amount goes on where it was left for a look at another window', async ({ page }) => {
  const amount = controlOf(page, 'empty', 'importe').locator('input');
  await amount.focus();
  await page.keyboard.type('12');
  // The browser takes the focus from the window, not from the field.
  for (const type of ['blur', 'focusout']) await amount.dispatchEvent(type);
  await amount.dispatchEvent('focus');
  await page.keyboard.type(',5');
  // 12 and `,5` make 12.5 only if the caret and the bare text survived the events above. The
  // amount is formatted later, when Tab really leaves the field.
  await expect.poll(() => stored(page)).toMatchObject({ 'importe-empty': 12.5 });
  await page.keyboard.press('Tab');
  await expect(amount).toHaveValue(/^12,50\s€$/);
});

test('a choice opens at its field, and the page stays as it is', async ({ page }) => {
  const field = controlOf(page, 'filled', 'idioma').locator('ion-select');
  await field.scrollIntoViewIfNeeded();
  const asks = (await field.boundingBox())!;
  await field.click();
  const list = page.locator('ion-alert .alert-wrapper');
  const opened = (await list.boundingBox())!;
  // The list may open below or above, and the side it isn't on gives a negative number. For a
  // field at 100, 40 high, and a list at 142, 200 high, the gaps are 2 and -242; the larger one
  // counts.
  const gaps = [opened.y - asks.y - asks.height, asks.y - opened.y - opened.height];
  expect(Math.max(...gaps)).toBeLessThanOrEqual(5);
  await expect(list.getByRole('radio', { checked: true })).toBeFocused();
  // Escape closes the list without choosing, so the field keeps its language.
  await page.keyboard.press('Escape');
  await expect(list).toHaveCount(0);
  await expect(field).toContainText('Català');
});
