import type { Page } from '@playwright/test';
import { goTo } from '../e2e/harness';
import type { Row } from '../sandbox/engine/entity';
import type { Sandbox } from '../sandbox/sandbox';

/** Opens the list of accounts with all of them loaded, for which a person would scroll through many pages. */
export async function openAllAccounts(page: Page, { store }: Sandbox): Promise<Row[]> {
  const table = store.table('users');
  const accounts = table.all().filter(({ deleted }) => !deleted);
  const count = accounts.length;
  table.declaration.page = count;
  await page.route('**/api/users?*', (route) =>
    route.continue({
      url: route
        .request()
        .url()
        .replace(/limit=\d+/, `limit=${count}`),
    }),
  );
  await goTo(page, '/usuarios');
  await page.locator('results-line', { hasText: String(count) }).waitFor({ timeout: 120_000 });
  return accounts;
}
