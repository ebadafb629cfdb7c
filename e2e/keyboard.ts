import type { Locator, Page } from '@playwright/test';
import { expect } from './harness';

/** Types for an operator: each key when the question that it answers has the focus, and counted. */
export class Keyboard {
  count = 0;
  constructor(private readonly page: Page) {}

  async at(question: Locator, ...keys: string[]): Promise<void> {
    await expect(question).toBeFocused();
    for (const key of keys) {
      const strokes = key.length > 1 && !/^[A-Z]/.test(key) ? [...key] : [key];
      for (const stroke of strokes) await this.page.keyboard.press(stroke === ' ' ? 'Space' : stroke);
      this.count += strokes.length;
    }
  }
  /** Types a text and takes the first of what it finds. */
  async find(question: Locator, text: string, list: Locator): Promise<void> {
    await this.at(question, text);
    await expect(list.first()).toBeVisible();
    await this.page.keyboard.press('ArrowDown');
    await this.at(list.first(), 'Enter');
    this.count++;
  }
}
