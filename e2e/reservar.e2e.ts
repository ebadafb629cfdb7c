/*
 * Books, changes and abandons trips in a real browser, largely by keyboard, while the backend is
 * slow, refuses, loses answers or has its rows changed by others. The path through a booking is
 * the same throughout: nextSlideToRecorrido leads to the route, nextSlideToConfirmar to date and
 * references, and saveRowButton stores it. Tests that book compare the tables with what was typed,
 * and find new rows by what was known before they began. Prepared answers and delays act on later
 * requests, so their place among the steps matters.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { Keyboard } from './keyboard';

test.use({ isFarAway: true });

interface Row {
  idreg: number;
  [column: string]: unknown;
}

/**
 * Ionic keeps covered pages in the DOM with the class ion-page-hidden, so the filter and last()
 * pick the booking in front. A locator is looked up again at every use, so the same helper also
 * finds the booking of the way back once that has opened.
 */
const booking = (page: Page) => page.locator('app-reservar:not(.ion-page-hidden)').last();
const button = (page: Page, id: string) => booking(page).locator(`#${id}`);

/**
 * One day is 86,400,000 ms. getMonth counts from 0, hence the 1, and nothing is padded: the fifth
 * of March gives 5 and 3, typed as 5/3. The year is not handed on, so the last day of the year
 * gives 1/1.
 */
const tomorrow = () => {
  const date = new Date(Date.now() + 86_400_000);
  return { day: date.getDate(), month: date.getMonth() + 1 };
};
/**
 * Sorted by idreg so that trips booked during a test come after the earlier ones: with 10 known
 * rows, index 10 is the first new one. This holds as long as new rows get higher numbers.
 */
const bookings = async (backend: Backend) =>
  (await backend.rows<Row>('servicios')).sort((a, b) => a.idreg - b.idreg);

/** A booking of client 4, whose company wants two references, up to the last key. */
async function fillBooking(page: Page): Promise<Keyboard> {
  // Counts apart from any Keyboard of the caller, who has to add both counts for the whole way.
  const keyboard = new Keyboard(page);
  const places = booking(page).locator('place-list button');
  await keyboard.at(button(page, 'nextSlideToRecorrido'), 'ArrowUp');
  // The ArrowUp before it leaves the button for the fields of the slide, and the letter leads to
  // the checkbox whose label begins with it. The space below ticks it.
  await page.keyboard.press('s');
  await keyboard.at(booking(page).locator('ion-checkbox', { hasText: 'Silla infantil' }), ' ', 'Enter');
  await keyboard.find(button(page, 'recogida'), 'farmacia', places);
  await keyboard.find(button(page, 'destino'), 'aeropuerto g', places);
  await keyboard.at(button(page, 'nextSlideToConfirmar'), 'Enter');
  const { day, month } = tomorrow();
  await keyboard.at(booking(page).locator('#fechaRecogida button').first(), String(day)[0]);
  // The first digit has already gone to the date field, so the rest follows. On the 15th that is 1
  // and then 5/3 1830; on the 5th slice(1) is empty and /3 1830 is typed.
  await page.keyboard.type(`${String(day).slice(1)}/${month} 1830`);
  await page.keyboard.press('Enter');
  // Makes up for the keys sent past the counter. For 15/3 1830, nine characters long, eight were
  // typed directly after the first digit, and the Enter makes nine.
  keyboard.count += `${day}/${month} 1830`.length;
  const references = booking(page).locator('.reference input');
  await keyboard.at(references.first(), '412', 'Enter');
  await keyboard.at(references.last(), '7', 'Enter');
  // Callers rely on this: one of them presses Enter straight away, without naming the button.
  await expect(button(page, 'saveRowButton')).toBeFocused();
  return keyboard;
}

test('a taxi to the airport and back is booked from the keyboard alone', async ({ page, backend }) => {
  // Taken before anything is booked, as the place from which the new rows are cut out at the end.
  const known = (await bookings(backend)).length;
  await signIn(page);
  await page.locator('#reservar').focus();
  const keyboard = new Keyboard(page);
  await keyboard.at(page.locator('#reservar'), 'Enter');
  const clients = page.locator('app-clientes-selector');
  await keyboard.find(clients.locator('input'), 'oscar gomez', clients.locator('.list-row'));
  const { count } = await fillBooking(page);
  await keyboard.at(button(page, 'saveRowButton'), 'Enter');
  // Adds the keys up to the choice of the client and the final Enter to those that fillBooking
  // counted, so an extra step anywhere on the way can break the limit.
  expect(keyboard.count + count).toBeLessThan(60);

  // The way back has another flight, which can be typed while its route is still being looked for.
  await page.route('**/maps/directions*', async (route) => {
    // Holds the route back for 1.5 seconds, long enough for the flight to be typed meanwhile. The
    // handler has to stand before the way back is accepted, as that is what sets off the search.
    await new Promise((resolve) => setTimeout(resolve, 1500));
    // fallback hands the request to handlers registered earlier, where continue would send it
    // straight to the network and past them.
    await route.fallback();
  });
  // Nobody answers before the question stands.
  await expect(page.locator('#AlertButtonNo')).toBeFocused();
  await page.locator('#AlertButtonYes').press('Enter');
  await page.keyboard.type('VY1234');
  await page.keyboard.press('Enter');
  await new Keyboard(page).at(button(page, 'nextSlideToConfirmar'), 'Enter');
  await expect(booking(page).locator('#fechaRecogida button').first()).toBeFocused();
  await page.keyboard.type(`${tomorrow().day}/${tomorrow().month} 2100`);
  await page.keyboard.press('Enter');
  await button(page, 'saveRowButton').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);

  // The outward trip was saved first and has the lower idreg, so it comes first in the slice.
  const [there, back] = (await bookings(backend)).slice(known);
  expect([there['trazabilidad'], back['trazabilidad']]).toEqual(['412#7', '412#7']);
  // The way back points to the outward trip and has its two addresses swapped. The references are
  // taken over too, although nobody typed them a second time.
  expect([back['idServicioAnterior'], back['recogidaIdUbicacion'], back['destinoIdUbicacion']]).toEqual([
    there.idreg,
    there['destinoIdUbicacion'],
    there['recogidaIdUbicacion'],
  ]);
});

test('whoever types ahead of a slow server books what was meant, and hears afterwards what is missing', async ({
  page,
  backend,
}) => {
  const known = (await bookings(backend)).length;
  await signIn(page);
  // Opens the booking at full speed and slows the API down only once the first button has focus.
  // Otherwise the keys would go out before the page could take them, which is not what this test
  // is about.
  const slowly = async () => {
    await goTo(page, '/reservar/new/4?tipo=1');
    await expect(button(page, 'nextSlideToRecorrido')).toBeFocused();
    await page.route('**/api/**', async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      await route.fallback();
    });
  };
  // Sends the keys without waiting for the page in between. Enter and the arrows are pressed as
  // keys and anything else is typed as text, so the single space that ticks a checkbox goes the
  // second way.
  const type = async (...keys: string[]) => {
    for (const key of keys) {
      if (/^(Enter|Arrow\w+)$/.test(key)) await page.keyboard.press(key);
      else await page.keyboard.type(key);
    }
  };
  const { day, month } = tomorrow();
  // The keys from the end of the route to the save: on to the last slide, the date, both
  // references, and a last Enter that confirms. The first booking cuts that one off, because a
  // note is still to be written before it saves.
  const rest = ['Enter', `${day}/${month} 1830`, 'Enter', '412', 'Enter', '7', 'Enter', 'Enter'];
  // Takes the first suggestion for a text: ArrowDown goes into the list and Enter picks, even if
  // the list has not arrived when the keys are pressed.
  const first = (text: string) => [text, 'ArrowDown', 'Enter'];
  await slowly();
  await type(
    'ArrowUp',
    's',
    ' ',
    'Enter',
    ...first('farmacia'),
    ...first('aeropuerto g'),
    ...rest.slice(0, -1),
  );
  // What the driver is to know is written while the addresses are still being checked.
  await booking(page).locator('.told-end .place button').first().click();
  await booking(page).locator('.told-end textarea').first().fill('Timbre roto');
  await button(page, 'saveRowButton').click();
  await page.locator('#AlertButtonNo').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);
  const booked = (await bookings(backend))[known];
  // The last five characters of the stored pickup are the time, so 1830 as typed must come back as
  // 18:30.
  expect([booked['trazabilidad'], String(booked['recogida']).slice(-5)]).toEqual(['412#7', '18:30']);
  // Guards against both searches ending in one address when their answers come in after the
  // typing.
  expect(booked['recogidaIdUbicacion']).not.toBe(booked['destinoIdUbicacion']);
  expect(booked['recogidaObservaciones']).toBe('Timbre roto');

  // Nothing is found by the second address: it is asked for once more, and all the rest stands.
  await page.unrouteAll();
  // The earlier delay had to be removed first: fallback would lead each request through both
  // handlers, and it would wait two seconds instead of one.
  await slowly();
  await type('Enter', ...first('farmacia'), ...first('xyzxyz'), ...rest);
  await page.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await expect(button(page, 'destino')).toBeFocused();
  // Only the destination is typed again. The two Enters then lead through to the save, since date
  // and references have been kept.
  await type(...first('aeropuerto g'), 'Enter', 'Enter');
  await page.locator('#AlertButtonNo').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);
  const mended = (await bookings(backend))[known + 1];
  // The date and time were typed before the alert, yet the pickup must equal that of the first
  // booking, which was given the same ones.
  expect([mended['trazabilidad'], mended['recogida']]).toEqual(['412#7', booked['recogida']]);
});

test('whoever types past the points of an airport is asked for them at the end, and then for the flight', async ({
  page,
  backend,
}) => {
  const known = (await bookings(backend)).length;
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  await expect(button(page, 'nextSlideToRecorrido')).toBeFocused();
  const { day, month } = tomorrow();
  // The delay means two things: for press it is how long the key is held down, for type the pause
  // between characters. Both give the page a little time, at about the speed of a quick typist.
  const type = async (...texts: string[]) => {
    for (const text of texts) {
      if (/^(Enter|ArrowDown)$/.test(text)) await page.keyboard.press(text, { delay: 60 });
      else await page.keyboard.type(text, { delay: 60 });
    }
  };
  // No point of the airport is chosen here. The Enter after the second address moves on
  // regardless, and the keys of the next line already belong to date and references.
  await type('Enter', 'aeropuerto g', 'ArrowDown', 'Enter', 'farmacia', 'ArrowDown', 'Enter', 'Enter');
  await type(`${day}/${month} 1830`, 'Enter', '412', 'Enter', '7', 'Enter', 'Enter');
  await expect(booking(page).locator('place-list button').first()).toBeFocused();
  // The first Enter takes the focused point of the airport, and the flight is typed after it. The
  // Enters that follow confirm without date or references being typed again.
  await type('Enter', 'VY1234', 'Enter', 'Enter', 'Enter');
  await page.locator('#AlertButtonNo').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);
  const booked = (await bookings(backend))[known];
  expect([booked['recogidaTrackingNum'], booked['trazabilidad']]).toEqual(['VY1234', '412#7']);
  expect(String(booked['recogida'])).toMatch(/ 18:30$/);
});

test('an address that is typed one Enter too early is one', async ({ page }) => {
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  await expect(button(page, 'nextSlideToRecorrido')).toBeFocused();
  // On this slide letters lead to checkboxes and digits set the number of vehicles. The text holds
  // both, so it would show here if any of it were taken for a shortcut instead of for the address.
  const needs = booking(page).locator('.checkbox-checked');
  // A number taken before typing, whereas needs is looked up again at the end; comparing the two
  // shows whether a box was ticked or cleared.
  const needed = await needs.count();
  await page.keyboard.type('carrer major 12');
  await expect(booking(page).locator('app-search-address input')).toHaveValue('carrer major 12');
  await expect(booking(page).locator('.counter output')).toHaveText('1');
  await expect(needs).toHaveCount(needed);
});

test('a pickup that nobody finds is asked for again, and Enter leads onto what is found', async ({
  page,
}) => {
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  const keyboard = new Keyboard(page);
  await keyboard.at(button(page, 'nextSlideToRecorrido'), 'Enter');
  // ArrowDown and Enter ask for a suggestion that does not exist. The page has to say so and put
  // the focus back on the pickup.
  await keyboard.at(button(page, 'recogida'), 'xyzxyz', 'ArrowDown', 'Enter');
  await page.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  // The second Enter comes before anybody has seen the list.
  await keyboard.at(button(page, 'recogida'), 'farmacia xyz');
  await expect(booking(page).locator('app-search-address')).toContainText('Nada coincide con la búsqueda');
  // fill replaces the whole text, so the search is now for farmacia alone.
  await page.locator('app-search-address input').fill('farmacia');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  // Whoever types on takes none of them.
  await keyboard.at(booking(page).locator('place-list button').first(), ' c');
  const search = booking(page).locator('app-search-address input');
  await keyboard.at(search, 'a');
  // The space and the c were typed on the first suggestion, not in the field. They must reach the
  // search all the same: farmacia becomes farmacia c, and with the next key farmacia ca.
  await expect(search).toHaveValue('farmacia ca');
  await keyboard.at(search, 'ArrowDown', 'Enter');
  await expect(button(page, 'destino')).toBeFocused();
});

test('what was agreed for a booking stands when something else is changed, however quick the server is', async ({
  page,
  backend,
}) => {
  // Client 4 is needed because its bookings have reference fields, and one of those is what the
  // loop changes.
  const trip = (await bookings(backend)).find(
    (one) => one['tipo'] === 1 && one['estado'] === 1 && one['idCliente'] === 4 && one['destinoIdUbicacion'],
  )!;
  // Read anew at each call, since the comparison after a save needs the row as it is then stored.
  const vehicle = async () =>
    (await backend.rows<Row>('prestaciones')).find(({ idServicio }) => idServicio === trip.idreg)!;
  const { idreg: idPrestacion } = await vehicle();
  const [quote] = await backend.rows<Row>('presupuestos');
  // The line of the quote gets a fixed number so that the third price below can point to it. It is
  // stored before the loop, and so before a vehicle refers to it.
  const line = { idreg: 9100, idPresupuesto: quote.idreg, idPrestacion, cantidad: 1 };
  await backend.putRows('presupuestos', { idreg: quote.idreg, estado: 2 });
  await backend.putRows('detallesPresupuesto', { ...line, importeUnitario: 12.62, total: 12.62 });
  await signIn(page);
  // Three ways of agreeing a price, each saved with three delays, make nine rounds on the same
  // trip.
  for (const price of [
    { tipoImporte: 3, importe: 99 },
    { tipoImporte: 2, importe: 20 },
    { tipoImporte: 4, importe: 12.62, idDetallePresupuesto: line.idreg },
  ]) {
    // Written straight to the table before the booking opens, so that the page finds the price as
    // already agreed.
    await backend.putRows('prestaciones', { idreg: idPrestacion, ...price });
    for (const delay of [0, 50, 500]) {
      // Lets the answer to the date check come at once, after 50 ms or after half a second, so
      // that it meets the page at different points on the way to the save. It must leave the
      // agreed price alone each time.
      await backend.answer({ method: 'POST', path: 'servicios.validateFecha', delay, times: 1 });
      await goTo(page, `/reservar/${trip.idreg}`);
      await button(page, 'nextSlideToRecorrido').click();
      await button(page, 'nextSlideToConfirmar').click();
      // Price and delay are part of the text, as in Centro 99 50, so every round really changes
      // something and has something to save.
      await booking(page).locator('.reference input').first().fill(`Centro ${price.importe} ${delay}`);
      if (price.importe === 99) await expect(booking(page).locator('.rate input')).toHaveValue(/^99/);
      await button(page, 'saveRowButton').click();
      await expect(page.locator('app-reservar')).toHaveCount(0);
      // Compares just the columns named in price. In the third round that includes the link to the
      // line of the quote.
      expect(await vehicle()).toMatchObject(price);
    }
  }
});

test('a booking that is left orders no taxi, and one that loses a vehicle elsewhere says so', async ({
  page,
  backend,
}) => {
  const known = (await bookings(backend)).length;
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  // Fills in everything but does not save, so going back meets a complete booking.
  await fillBooking(page);
  await page.goBack();
  const question = page.locator('ion-alert');
  await expect(question).toContainText('¿Está seguro que quiere cancelar la reserva?');
  await page.locator('#AlertButtonYes').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);
  expect(await bookings(backend)).toHaveLength(known);

  const trip = (await bookings(backend)).find((one) => one['tipo'] === 1 && one['estado'] === 1)!;
  // A second vehicle that the page knows as stored. With the one added by hand below it makes
  // three, and that last one exists only on the page.
  const second = {
    idreg: 9000,
    idServicio: trip.idreg,
    numVehiculo: 2,
    tipoPasajero: 1,
    tipoImporte: 1,
    estado: 1,
  };
  await backend.putRows('prestaciones', second);
  await goTo(page, `/reservar/${trip.idreg}`);
  await button(page, 'addPrestacion').click();
  await expect(booking(page).locator('.counter output')).toHaveText('3');
  // The vehicle is taken off before the trip itself is touched, so a page that reads again on
  // hearing of the trip finds it gone.
  await backend.putRows('prestaciones', { idreg: second.idreg, idServicio: null });
  await backend.putRows('servicios', { idreg: trip.idreg, idModifier: 2 });
  await question.getByRole('button', { name: 'Aceptar' }).click();
  await expect(question).toContainText('se ha quitado de la reserva: Vehículo 2');
  // Three less the vehicle that was taken away: the one added by hand is unsaved and must not go
  // with it.
  await expect(booking(page).locator('.counter output')).toHaveText('2');
});

test('a taxi that is added after a quote was asked for belongs to it', async ({ page, backend }) => {
  // A set of numbers instead of a count, because the vehicles are later picked out by the trip
  // they belong to.
  const known = new Set((await bookings(backend)).map(({ idreg }) => idreg));
  await signIn(page);
  await goTo(page, '/reservar/new/2?tipo=1');
  const keyboard = new Keyboard(page);
  const places = booking(page).locator('place-list button');
  await keyboard.at(button(page, 'nextSlideToRecorrido'), 'Enter');
  await keyboard.find(button(page, 'recogida'), 'farmacia', places);
  await keyboard.find(button(page, 'destino'), 'aeropuerto g', places);
  await keyboard.at(button(page, 'nextSlideToConfirmar'), 'Enter');
  await expect(booking(page).locator('#fechaRecogida button').first()).toBeFocused();
  await page.keyboard.type(`${tomorrow().day}/${tomorrow().month} 1830`);
  await page.keyboard.press('Enter');
  // The quote is asked for while there is one vehicle. The way then leads back over both slides to
  // the first, where the 2 adds another.
  await button(page, 'IMPORTE_PRESUPUESTO_1').press('Space');
  await button(page, 'previousSlideButton').press('Enter');
  await button(page, 'previousSlide').press('Enter');
  await keyboard.at(button(page, 'nextSlideToRecorrido'), 'ArrowUp');
  await page.keyboard.press('2');
  await button(page, 'nextSlideToRecorrido').press('Enter');
  await keyboard.at(button(page, 'nextSlideToConfirmar'), 'Enter');
  await keyboard.at(button(page, 'saveRowButton'), 'Enter');
  await page.locator('#AlertButtonNo').click();
  const vehicles = (await backend.rows<Row>('prestaciones')).filter(
    ({ idServicio }) => !known.has(Number(idServicio)),
  );
  // Both vehicles have to carry the same kind of price, the one that was there when the quote was
  // asked for and the one added afterwards.
  expect(vehicles.map(({ tipoImporte }) => tipoImporte)).toEqual([4, 4]);
});

test('whoever types on while a client is looked for and the booking opens loses no key', async ({ page }) => {
  await signIn(page);
  // The delay starts after signing in, so it holds up the search for the client and the opening of
  // the booking.
  await page.route('**/api/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 700));
    await route.fallback();
  });
  await page.locator('#reservar').focus();
  await page.keyboard.press('Enter');
  await page.keyboard.type('oscar gomez');
  // Pressed without a wait: Enter takes the client, ArrowUp and s lead to the child seat, Space
  // ticks it and Enter goes on to the route. The page has to keep these keys in order until it can
  // use them.
  for (const key of ['Enter', 'ArrowUp', 's', 'Space', 'Enter']) await page.keyboard.press(key);
  await page.keyboard.type('farmacia');
  await expect(booking(page).locator('app-search-address input')).toHaveValue('farmacia');
  const child = booking(page).locator('ion-checkbox', { hasText: 'Silla infantil' });
  await expect(child).toHaveClass(/checkbox-checked/);
});

test('what goes wrong at the moment of confirming leaves one trip, or none and everything typed', async ({
  page,
  backend,
}) => {
  const known = (await bookings(backend)).length;
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  await fillBooking(page);
  const confirm = button(page, 'saveRowButton');
  const told = page.locator('ion-alert').getByRole('button', { name: 'Aceptar' });

  // The count of 99 is high enough that attempts repeated by the page fail as well. No trip may be
  // stored, and the reference has to stay in its field.
  await backend.answer({ method: 'POST', path: 'servicio', drop: true, times: 99 });
  await page.keyboard.press('Enter');
  await told.click();
  expect(await bookings(backend)).toHaveLength(known);
  await expect(booking(page).locator('.reference input').first()).toHaveValue('412');
  // Needed before the next answer is prepared, as the 99 drops are not used up and would still
  // meet the request.
  await backend.forgetAnswers();

  // Here the trip is stored although its answer never arrives. The page must end with exactly one
  // more row, so a repeated request may not book a second one.
  await backend.answer({ method: 'POST', path: 'servicio', lose: true });
  await confirm.click();
  await page.locator('#AlertButtonNo').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);
  expect(await bookings(backend)).toHaveLength(known + 1);
});

test('a taxi that is given to a booking while somebody moves it comes where and when it was told to', async ({
  page,
  backend,
}) => {
  const alert = page.locator('ion-alert');
  const agree = () => alert.getByRole('button', { name: 'Aceptar' }).click();
  const day = booking(page).locator('#fechaRecogida');
  await signIn(page);
  const isOpen = (one: Row) => one['tipo'] === 1 && one['estado'] === 1 && one['destinoIdUbicacion'];
  // The page hears of the change to the first trip while it is open, and of the change to the
  // second only when it saves.
  const [told, unheard] = (await bookings(backend)).filter(isOpen);
  // Changes a note that may still be changed and a time that soon may not, and leaves both
  // unsaved. The test can then show that the refusal of one does not cost the other.
  const move = async ({ idreg }: Row) => {
    await goTo(page, `/reservar/${idreg}`);
    await button(page, 'nextSlideToRecorrido').click();
    await button(page, 'nextSlideToConfirmar').click();
    await booking(page).locator('.told-end [aria-expanded]').last().click();
    await booking(page).locator('.told-end textarea').last().fill('Torre B');
    await day.locator('button').first().focus();
    await page.keyboard.type(`${tomorrow().day}/${tomorrow().month} 1835`);
    await page.keyboard.press('Enter');
    await expect(day).toContainText('18:35');
  };
  const giveTaxi = ({ idreg }: Row) => backend.putRows('servicios', { idreg, estado: 3 });
  // The pickup comes from the row read before the move, so the old time must still be stored,
  // together with the new note.
  const isAsTold = async ({ idreg, recogida }: Row) => {
    await expect(booking(page)).toHaveCount(0);
    const saved = (await bookings(backend)).find((one) => one.idreg === idreg);
    expect(saved).toMatchObject({ recogida, destinoObservaciones: 'Torre B' });
  };

  await move(told);
  await giveTaxi(told);
  await expect(alert).toContainText('ha sido modificado por otro usuario');
  await agree();
  await expect(alert).toContainText('Ya no se puede cambiar la recogida');
  await agree();
  // The page has put the old time back by itself, so the save that follows sends a booking that is
  // accepted.
  await expect(day).not.toContainText('18:35');
  await button(page, 'saveRowButton').click();
  await isAsTold(told);

  await move(unheard);
  // With the channel off, the page does not learn of the taxi while it is open. The first save is
  // what brings the refusal, and a second one is needed to store the note.
  await backend.channel(false);
  await giveTaxi(unheard);
  await button(page, 'saveRowButton').click();
  await expect(alert).toContainText('Ya no se puede cambiar la recogida');
  await agree();
  await expect(day).not.toContainText('18:35');
  await button(page, 'saveRowButton').click();
  await isAsTold(unheard);
});

test('a way back that a colleague has booked meanwhile is booked no second time unasked', async ({
  page,
  backend,
}) => {
  await signIn(page);
  const all = await bookings(backend);
  const isOneWay = (one: Row) => one['tipo'] === 1 && one['estado'] === 1 && one['destinoIdUbicacion'];
  const there = all.find(
    (one) => isOneWay(one) && !one['idServicioSiguiente'] && !one['idServicioAnterior'],
  )!;
  // Any other open trip can serve as the colleague's way back. Comparing by identity works because
  // both come from the same array.
  const theirs = all.find((one) => isOneWay(one) && one !== there)!;
  await goTo(page, `/reservar/${there.idreg}?programarVuelta=true`);
  await button(page, 'nextSlideToRecorrido').click();
  await button(page, 'nextSlideToConfirmar').click();
  await expect(button(page, 'saveRowButton')).toBeEnabled();
  // Linked only after the page has read the trip and offers to save, so the link has to be noticed
  // at the moment of saving.
  await backend.putRows('servicios', { idreg: there.idreg, idServicioSiguiente: theirs.idreg });
  await button(page, 'saveRowButton').click();
  await expect(page.locator('ion-alert')).toContainText(`servicio nº ${theirs.idreg}`);
  await page.locator('#AlertButtonNo').click();
  await expect(button(page, 'saveRowButton')).toBeEnabled();
  // After No nothing is added: the count is still that from before the booking opened.
  expect(await bookings(backend)).toHaveLength(all.length);
});

test('whoever plans a way back hears at once that no taxi picks up there', async ({ page, backend }) => {
  const message = 'La flota no recoge en esta población.';
  // The part of the refusal without its text. It holds for one check, so a corrected pickup could
  // be accepted afterwards.
  const refused = { method: 'POST', path: 'servicios.validateDireccion', status: 400, times: 1 };
  await signIn(page);
  // A destination is enough for the choice, because the way back picks up there.
  const { idreg } = (await bookings(backend)).find((one) => one['tipo'] === 1 && one['destinoIdUbicacion'])!;
  // Has to be in place before the page opens, as opening the way back is what sets off the check
  // of the address.
  await backend.answer({ ...refused, body: { http_code: 400, api_code: 474, message } });
  await goTo(page, `/reservar/${idreg}?programarVuelta=true`);
  await expect(page.locator('ion-alert')).toContainText(message);
  await page.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await expect(button(page, 'recogida')).toBeFocused();
});

test('a copy keeps who travels, a refused day is said, and whoever edits hears of others', async ({
  page,
  backend,
}) => {
  const agree = () => page.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await signIn(page);
  const source = (await bookings(backend)).find(
    (one) => one['tipo'] === 1 && one['estado'] === 1 && one['destinoIdUbicacion'],
  )!;
  await goTo(page, `/reservar/${source.idreg}?duplicar=true`);
  await button(page, 'nextSlideToRecorrido').click();
  await button(page, 'nextSlideToConfirmar').click();
  // The copy does not take over the day, so it cannot be saved yet. The refused day below must
  // leave it that way.
  await expect(button(page, 'saveRowButton')).toBeDisabled();
  await backend.answer({
    method: 'POST',
    path: 'servicios.validateFecha',
    status: 400,
    body: { http_code: 400, api_code: 474, message: 'Ese día no hay taxis.' },
    times: 1,
  });
  const { day, month } = tomorrow();
  await booking(page).locator('#fechaRecogida button').first().focus();
  await page.keyboard.type(`${day}/${month} 1830`);
  await page.keyboard.press('Enter');
  await expect(page.locator('ion-alert')).toContainText('Ese día no hay taxis.');
  await agree();
  await expect(button(page, 'saveRowButton')).toBeDisabled();

  await button(page, 'dismissModalButton').click();
  await page.locator('#AlertButtonYes').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);

  // The way back is for a day that somebody says, although the present would do.
  await goTo(page, `/reservar/${source.idreg}?programarVuelta=true`);
  const keyboard = new Keyboard(page);
  await keyboard.at(button(page, 'nextSlideToRecorrido'), 'Enter');
  await keyboard.at(button(page, 'nextSlideToConfirmar'), 'Enter');
  await expect(button(page, 'saveRowButton')).toBeEnabled();
  await expect(booking(page).locator('#fechaRecogida button').first()).toBeFocused();
  await button(page, 'dismissModalButton').click();
  await page.locator('#AlertButtonYes').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);

  // What the trip costs today comes late, and is no change of the user's.
  await backend.answer({ method: 'POST', path: 'servicios.validateFecha', delay: 600, times: 1 });
  // Set up without await before the page opens, so the response cannot slip by; it is awaited once
  // the navigation is done.
  const price = page.waitForResponse(/validateFecha/);
  await goTo(page, `/reservar/${source.idreg}`);
  await price;
  await expect(button(page, 'nextSlideToRecorrido')).toBeFocused();
  await backend.putRows('servicios', { idreg: source.idreg, idModifier: 2 });
  await expect(page.locator('ion-alert')).toContainText('ha sido modificado');
  // Nothing was typed, so the booking closes by itself, even before the message about the change
  // is agreed to.
  await expect(page.locator('app-reservar')).toHaveCount(0);
  await agree();

  // With something typed it stays, with both sides' changes. Nobody's word is replaced unasked.
  await backend.putRows('servicios', { idreg: source.idreg, recogidaObservaciones: 'Timbre 1' });
  await goTo(page, `/reservar/${source.idreg}`);
  await button(page, 'addPrestacion').click();
  await button(page, 'nextSlideToRecorrido').click();
  await button(page, 'nextSlideToConfirmar').click();
  // all() does not wait for elements, so the slide must be open by now. The pickup's note comes
  // first and the destination's second.
  const [atPickup, atDestination] = await booking(page).locator('.told-end textarea').all();
  await atPickup.fill('Timbre 2');
  // The pickup note is changed on both sides, from Timbre 1 to 2 here and to 3 there, while the
  // destination note is changed only by the other user. The first must keep what was typed and the
  // second must take over Torre B.
  const theirs = { recogidaObservaciones: 'Timbre 3', destinoObservaciones: 'Torre B' };
  await backend.putRows('servicios', { idreg: source.idreg, idModifier: 2, ...theirs });
  await expect(page.locator('ion-alert')).toContainText('ha sido modificado');
  await agree();
  await expect(booking(page).locator('.counter output')).toHaveText('2');
  await expect(atPickup).toHaveValue('Timbre 2');
  await expect(atDestination).toHaveValue('Torre B');
  await button(page, 'saveRowButton').click();
  // The clash is put to the user when saving, with the other's text before the arrow and the own
  // one after it. Yes lets the own text replace it.
  await expect(page.locator('ion-alert')).toContainText('Observaciones: Timbre 3 → Timbre 2');
  await page.locator('#AlertButtonYes').click();
  await expect(page.locator('app-reservar')).toHaveCount(0);
  const saved = (await bookings(backend)).find(({ idreg }) => idreg === source.idreg);
  expect(saved).toMatchObject({ recogidaObservaciones: 'Timbre 2', destinoObservaciones: 'Torre B' });
});
