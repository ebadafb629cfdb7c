/*
 * Covers what passes between fleets: the chart of a shared trip, commissions and their invoices,
 * referral codes and agreements, and the fleet that a request is made for. The tests look up
 * fitting records in the backend's rows instead of fixing their ids, then sign in as the office or
 * the staff concerned. Where two fleets take part, a second console stays open to see what the
 * first one causes. Requests recorded by the backend show what was asked for when the page alone
 * can't tell.
 */
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import { officeOf } from './people';
import type { Row } from './trips';

/** What fleets hand to each other, and what they owe each other for it. */

/** A ride that went through the hands of all three fleets. */
async function throughAll(backend: Backend) {
  const links = await backend.rows<Row & { idPrestacion: number; nivel: number }>('colaboraciones');
  const rides = await backend.rows<Row & { importe: number }>('prestaciones');
  // A link at level 2 proves that the ride was handed on a second time. If no ride qualifies this
  // is undefined, and the next line throws.
  const second = links.find(
    ({ idPrestacion, nivel }) =>
      nivel === 2 && rides.some((one) => one.idreg === idPrestacion && one['estado'] === 8),
  )!;
  // Stays in stored order, so the test can take the first element as the first handover and the
  // second as the next.
  const chain = links.filter(({ idPrestacion }) => idPrestacion === second.idPrestacion);
  const ride = rides.find(({ idreg }) => idreg === second.idPrestacion)!;
  return { chain, ride, idServicio: Number(ride['idServicio']) };
}

test('a fleet reads the way of a trip through three hands, whatever they are called', async ({
  page,
  backend,
}) => {
  const { chain } = await throughAll(backend);
  // Holds quotes, a tag, backticks and asterisks, which a chart language or HTML could take for
  // syntax.
  const name = 'Luna "Nord" <b> `24h` *Sur*';
  await backend.putRows('flotas', { idreg: chain[0]['idFlotaReceptora'], nombre: name });
  // The last fleet in the chain looks at the trip, while the odd name belongs to the one before
  // it.
  await signIn(page, await officeOf(backend, Number(chain[1]['idFlotaReceptora'])));
  await goTo(page, `/colaboracion/${chain[1].idreg}`);
  const chart = page.locator('app-colaboracion-detail #graph');
  await expect(chart).toHaveClass(/drawn/);
  // The chart may break a long name over several lines, so both texts are compared without white
  // space.
  const bare = (text: string) => text.replace(/\s/g, '');
  await expect.poll(async () => bare(await chart.innerText())).toContain(bare(name));
  await expect(chart.locator('.node')).toHaveCount(5);
  // A `b` element here would mean that the name was read as markup instead of being shown as
  // typed.
  await expect(chart.locator('.node b')).toHaveCount(0);
  // It turns with the window.
  const isUpright = async () => {
    const box = await chart.locator('svg').boundingBox();
    return box && box.height > box.width;
  };
  expect(await isUpright()).toBe(false);
  await page.setViewportSize({ width: 700, height: 1000 });
  await expect.poll(isUpright).toBe(true);
});

test('commissions are added up for whoever owes them, searched and exported', async ({ page, backend }) => {
  await signIn(page, 'flota');
  await goTo(page, '/comisiones');
  const list = page.locator('app-comisiones-list');
  await page.setViewportSize({ width: 1600, height: 900 });
  await page.getByText('Últimos 30 días').click();
  await expect(list.locator('.list-row').first()).toBeVisible();
  await expect(list.locator('results-line')).toContainText('30 días');
  // Reads a Spanish amount: "1.234,50 €" loses its dot, gets a point for the comma and becomes
  // 1234.5. One dot is replaced, which covers amounts below a million. Text without an amount
  // throws.
  const total = (text: string) => Number(/([\d.,]+)\s*€/.exec(text)![1].replace('.', '').replace(',', '.'));
  const group = list.locator('.list-group').first();
  // The title and its rows may be drawn one after the other.
  await expect(async () => {
    const sum = total(await group.locator('.list-divider').innerText());
    const amounts = await group.locator('.list-row .row-amount').allInnerTexts();
    // Rows without a euro sign are left out, as `total` would throw on them.
    const each = amounts.filter((text) => text.includes('€')).map(total);
    // Decimals such as 0.1 don't add up exactly in binary, so a difference of less than half a
    // cent is accepted.
    expect(sum).toBeCloseTo(
      each.reduce((all, one) => all + one, 0),
      2,
    );
  }).toPass();

  await page.getByText('Exportar a Excel').click();
  const dialog = page.locator('app-comisiones-search');
  // An export without any condition isn't offered; the button wakes up once one is chosen.
  await expect(dialog.locator('#searchButton')).toHaveAttribute('aria-disabled', 'true');
  await dialog.getByText('Pendiente de facturar').click();
  // Listens before the click and is awaited after it. Started later, it could miss a download that
  // begins at once.
  const download = page.waitForEvent('download');
  await dialog.locator('#searchButton').click();
  expect((await download).suggestedFilename()).toMatch(/^comisiones-.*\.xlsx$/);
  const [request] = await backend.requests('comisiones.exportarExcel');
  // Commissions still to be billed are those without an invoice line, which is how the choice in
  // the dialog has to reach the backend.
  expect(request.body).toEqual({ AND: [['idDetalleFactura', 'is', null]] });
  expect(request.query).toEqual({ idFlota: '' });
});

test('an invoice leads to the commissions that it bills', async ({ page, backend }) => {
  const lines = await backend.rows<Row>('detallesFactura');
  const billed = (await backend.rows<Row>('comisiones')).filter((one) => one['idDetalleFactura']);
  // A commission knows its invoice just by way of the line that bills it, so the line is looked up
  // first.
  const invoiceOf = (one: Row) => lines.find(({ idreg }) => idreg === one['idDetalleFactura'])!['idFactura'];
  const idFactura = Number(invoiceOf(billed[0]));
  // One invoice can bill several commissions, and the list has to show exactly that many rows.
  const own = billed.filter((one) => invoiceOf(one) === idFactura);
  await signIn(page);
  await page.setViewportSize({ width: 1600, height: 900 });
  await goTo(page, `/comisiones?idFactura=${idFactura}`);
  await expect(page.locator('app-comisiones-list .list-row')).toHaveCount(own.length);
  await expect(page.locator('side-menu').getByText('Exportar a Excel')).toHaveCount(0);
});

test('a code is shared with a second fleet, and its picture is always its own', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/referidos');
  const list = page.locator('app-referidos-list');
  await list.locator('.list-row', { hasText: 'PALAMOS' }).click();
  const record = page.locator('app-referido-detail');
  const exclusive = record.getByRole('switch', { name: 'Código exclusivo' });
  await expect(exclusive).toBeChecked();
  await record.locator('link-list .add').click();
  await page.locator('app-flotas-list .list-row', { hasText: 'Palafrugell' }).click();
  // A second fleet ends the exclusivity by itself; nobody touches the switch.
  await expect(exclusive).not.toBeChecked();
  await record.locator('#saveRowButton').click();
  await expect(list.locator('.list-row', { hasText: 'PALAMOS' })).toContainText('Palafrugell');

  const codes = await backend.rows<Row>('referidos');
  const [slow, quick] = codes.map(({ codigoReferido }) => String(codigoReferido));
  // Holds back the first picture alone. It then arrives after the second page is open and could
  // replace the picture shown there.
  await backend.answer({ method: 'GET', path: '/api/qrReferido', delay: 1500, times: 1 });
  await goTo(page, `/referido-qr?codigoReferido=${slow}`);
  await goTo(page, `/referido-qr?codigoReferido=${quick}`);
  // The first code's page may still be in the document, hidden, with a picture of its own.
  const picture = page.locator('app-referido-qr:not(.ion-page-hidden) img');
  await expect(picture).toHaveAttribute('alt', quick);
  const shown = await picture.getAttribute('src');
  // Longer than the delay of 1500, so the late answer has come by the time the source is compared.
  await page.waitForTimeout(1800);
  expect(await picture.getAttribute('src')).toBe(shown);
});

test('an agreement is made with the other fleet’s code, which hears of it and can only read it', async ({
  page,
  backend,
  browser,
}) => {
  const codes = await backend.rows<Row>('referidos');
  // Tests know how a code begins but not the rest, so the full one is taken from the table.
  const code = (start: string) =>
    String(codes.find((one) => String(one['codigoReferido']).startsWith(start))!['codigoReferido']);
  const other = await otherConsole(browser);
  // The receiving fleet has to be signed in before the agreement is made, or its console wouldn't
  // be there to get the notice.
  await signIn(other, await officeOf(backend, 2));
  await signIn(page, await officeOf(backend, 3));
  await goTo(page, '/derivados');
  await page.locator('#createNewRowButton').click();
  const record = page.locator('app-derivado-detail');
  const search = async (text: string) => {
    await record.locator('#selectFlotaReceptora').click();
    await page.locator('ion-alert input').fill(text);
    await page.locator('ion-alert').getByRole('button', { name: 'Buscar' }).click();
  };
  // The fleet's own code is tried first: it can't make an agreement with itself.
  await search(code('FELIU'));
  await expect(page.locator('ion-alert')).toContainText('si mismo');
  await page.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await search(code('PALAFRUGELL'));
  await expect(record).toContainText('Taxis Sant Feliu → Taxis Palafrugell');
  await record.locator('#saveRowButton').click();
  await expect(page.locator('app-derivados-list .list-row', { hasText: 'Palafrugell' })).toHaveCount(2);

  const told = other.locator('ion-toast', { hasText: 'Nueva derivación definida por Taxis Sant Feliu' });
  await expect(told).toBeVisible();
  // The notice leads to the agreement, where the missing save button shows that the receiving
  // fleet can't change it.
  await told.getByRole('button').click();
  const read = other.locator('app-derivado-detail');
  await expect(read).toContainText('Taxis Sant Feliu → Taxis Palafrugell');
  await expect(read.locator('#saveRowButton')).toHaveCount(0);

  // It ends while the other one has gone elsewhere: the old notice says so.
  await goTo(other, '/home');
  // Taken as the last row because the agreement made above is the newest.
  const made = (await backend.rows<Row>('derivados')).at(-1)!;
  await goTo(page, `/derivado/${made.idreg}`);
  await record.last().locator('#deleteRowButton').click();
  await page.locator('#AlertButtonYes').click();
  const ended = other.locator('ion-toast', { hasText: 'Derivación eliminada por Taxis Sant Feliu' });
  // The record behind the notice is gone by now, so its button has to end in an explanation and
  // not in an empty page.
  await ended.getByRole('button').click();
  await expect(other.locator('ion-alert')).toContainText('Esta derivación ha sido eliminada');
});

test("what opens from a fleet's list is of that fleet", async ({ page, browser, backend }) => {
  const office = await otherConsole(browser);
  await signIn(page);
  await signIn(office, await officeOf(backend, 2));
  const companies = await backend.rows<Row>('empresas');
  const drivers = await backend.rows<Row>('proveedores');
  // The staff's desk goes through two fleets and the office's through its own, so a fleet left
  // over from the round before would show. `as const` keeps each pair typed as a page and a
  // number.
  for (const [desk, fleet] of [
    [page, 1],
    [page, 2],
    [office, 2],
  ] as const) {
    await desk.setViewportSize({ width: 1600, height: 900 });
    // Forgets earlier requests, opens something and waits until exactly one matching request has
    // been made, for this fleet. A second request fails it too, even for the right fleet.
    const asked = async (name: RegExp, open: () => Promise<void>) => {
      await backend.forgetRequests();
      await open();
      const fleets = async () =>
        (await backend.requests()).filter(({ path }) => name.test(path)).map(({ query }) => query['idFlota']);
      await expect.poll(fleets, String(name)).toEqual([String(fleet)]);
    };
    const own = companies.filter(({ idFlota }) => idFlota === fleet).map(({ idreg }) => idreg);
    // Drivers carry no fleet here; it follows from the company they belong to. One with a vehicle
    // is needed because its field is clicked below.
    const driver = drivers.find(
      (one) =>
        one['esConductor'] && one['idVehiculo'] && !one['deleted'] && own.includes(Number(one['idEmpresa'])),
    )!;

    await goTo(desk, `/conductores?idFlota=${fleet}`);
    const list = desk.locator('app-conductores-list');
    await list.locator('ion-searchbar input').fill(String(driver['alias']));
    await list
      .locator('.list-row', { hasText: String(driver['alias']) })
      .first()
      .click();
    const vehicle = desk.locator('app-conductor-detail [formcontrolname=idVehiculo] input');
    await asked(/vehiculos$/, () => vehicle.click());
    // Closes the picker, which would otherwise lie over the next page.
    await desk.keyboard.press('Escape');

    await goTo(desk, `/comisiones?idFlota=${fleet}`);
    await asked(/comisiones.exportarExcel$/, async () => {
      await desk.getByText('Exportar a Excel').click();
      await desk.locator('app-comisiones-search').getByText('Pendiente de facturar').click();
      await desk.locator('app-comisiones-search #searchButton').click();
    });

    await goTo(desk, `/facturas-cobro?idFlota=${fleet}`);
    await asked(/modelo347$/, async () => {
      await desk.getByText('Listado modelo 347', { exact: true }).click();
      await desk.getByRole('button', { name: 'Imprimir' }).click();
    });
  }
});

test('a record that was opened by a link offers what its own fleet has, also after a move', async ({
  page,
  backend,
}) => {
  const companies = await backend.rows<Row>('empresas');
  const own = companies.filter(({ idFlota }) => idFlota === 2).map(({ idreg }) => idreg);
  // Belongs to another fleet than the driver, so that choosing it moves the driver from fleet 2 to
  // fleet 3.
  const employer = companies.find(({ idFlota, tipo }) => idFlota === 3 && tipo === 3)!;
  const driver = (await backend.rows<Row>('proveedores')).find(
    (one) => one['esConductor'] && !one['deleted'] && own.includes(Number(one['idEmpresa'])),
  )!;
  const price = (await backend.rows<Row>('preciosTarifa')).find(({ idFlota }) => idFlota === 2)!;
  await signIn(page);
  const picker = page.locator('ion-modal');
  // Checks that a field's picker names the fleet and has at least one row. It waits until the
  // picker is gone, so the next call can't read the old one.
  const offers = async (field: string, fleet: string) => {
    await page.locator(`[formcontrolname=${field}] input`).click();
    await expect(picker).toContainText(fleet);
    await expect(picker.locator('.list-row').first()).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(picker).toHaveCount(0);
  };
  // The address has the id of the record and no fleet, so the fleet has to come from the record
  // itself.
  await goTo(page, `/precio-tarifa/${price.idreg}`);
  await offers('idTarifa', 'Taxis Palafrugell');
  await goTo(page, `/conductor/${driver.idreg}`);
  await offers('idVehiculo', 'Taxis Palafrugell');
  const record = page.locator('app-conductor-detail');
  const english = record.locator('ion-checkbox', { hasText: 'Habla inglés' }).first();
  // What the box should say after the click: the opposite of what it says now. The seeded driver
  // may thus speak English or not.
  const speaks = !(await english.evaluate((box: HTMLInputElement) => box.checked));
  await english.click();
  await page.locator('[formcontrolname=idEmpresa] input').click();
  await picker.locator('ion-searchbar input').fill(String(employer['razonSocial']));
  await picker.locator('.list-row', { hasText: String(employer['razonSocial']) }).click();
  // Nothing is saved yet: the vehicles have to follow the company chosen in the form.
  await offers('idVehiculo', 'Taxis Sant Feliu');
  // What that fleet asks of its drivers shows at once, and what was ticked before stays.
  await expect(record).toContainText('Primeros auxilios');
  await record.locator('#saveRowButton').click();
  await expect(record).toHaveCount(0);
  // Takes the last change sent, after the record has closed. If the box was empty before, `ingles`
  // has to be true here, although the move to another fleet came after the tick.
  const sent = (await backend.requests('proveedor')).filter(({ method }) => method === 'PUT').at(-1);
  expect(sent?.body).toMatchObject({ idEmpresa: employer.idreg, atributosConductor: { ingles: speaks } });
});
