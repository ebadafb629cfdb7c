/*
 * Serves a configuration file that breaks off halfway and expects one readable alert, with the
 * parser's reason, in place of the login.
 */
import { expect, test } from './harness';

test('a broken configuration says so in one sentence', async ({ page }) => {
  await page.route('**/assets/environment.json', (route) => route.fulfill({ body: '{ "app": ' }));
  await page.goto('/');
  await expect(page.getByRole('alert')).toHaveText(
    'El archivo de configuración environment.json no se puede leer: Unexpected end of JSON input',
  );
  await expect(page.locator('app-login')).toHaveCount(0);
});
