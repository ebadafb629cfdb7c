import type { Page } from '@playwright/test';
import { expect, test } from './harness';

/** What the form holds of a field, as the page prints it. */
const model = async (page: Page, field: string) => {
  const text = await page.locator('.model').innerText();
  const at = text.lastIndexOf(`"${field}": `);
  const value = text
    .slice(at)
    .split('\n')[0]
    .replace(/^"\w+": /, '')
    .replace(/,$/, '');
  return JSON.parse(value) as unknown;
};

test.beforeEach(async ({ page }) => {
  await page.goto('/test-form');
  await expect(page.getByLabel('Razon social')).toHaveValue(/Transports/);
});

test('text fields take every key at the caret', async ({ page }) => {
  const name = page.getByLabel('Razon social');
  await name.click();
  await page.keyboard.type('Taxi Vallès');
  await expect(name).toHaveValue('Taxi Vallès');
  await page.keyboard.press('Home');
  await page.keyboard.type('El ');
  await expect(name).toHaveValue('El Taxi Vallès');
  expect(await model(page, 'razonSocial')).toBe('El Taxi Vallès');
});

test('numbers', async ({ page }) => {
  const km = page.getByLabel('Distancia').first();
  await expect(km).toHaveValue('12.345,68 km');
  await km.click();
  await expect(km).toHaveValue('12345,68');
  await page.keyboard.type('12.5');
  await expect(km).toHaveValue('12,5');
  expect(await model(page, 'distancia')).toBe(12.5);
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.type('3');
  await expect(km).toHaveValue('12,35');
  await page.keyboard.type('.');
  await expect(km).toHaveValue('12,35');
  await page.keyboard.press('Tab');
  await expect(km).toHaveValue('12,35 km');
});
