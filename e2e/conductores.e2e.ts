import { expect, goTo, signIn, test } from './harness';

interface Driver {
  idreg: number;
  alias: string;
  esConductor: number;
  fueraServicio: number;
  disponible: number;
}

test("a driver's state changes in the list while somebody types in its search", async ({ page, backend }) => {
  const [driver] = (await backend.rows<Driver>('proveedores')).filter(
    (one) => one.esConductor && !one.fueraServicio && one.disponible === 1,
  );
  await signIn(page, 'super');
  await goTo(page, '/conductores');
  const row = page.locator(`#conductor_${driver.idreg}`);
  await page.locator('app-conductores-list ion-searchbar input').pressSequentially(driver.alias);
  await expect(row.getByRole('img', { name: /disponible/ })).toBeVisible();
  const estado = { fueraServicio: false, fueraTurno: false, disponible: 3 };
  await backend.emit('trackingNotified', [{ idProveedor: driver.idreg, estado }]);
  await expect(row.getByRole('img', { name: /ocupado/ })).toBeVisible();
  await expect(page.locator('app-conductores-list ion-searchbar input')).toHaveValue(driver.alias);
});
