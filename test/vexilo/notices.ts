import type { Page } from "playwright-core";
import { expect } from "vitest";

/** Waits until this is the only notice, and closes it. */
export async function dismiss(page: Page, text: string): Promise<void> {
  await expect.poll(() => page.locator(".dlg-message .message").allInnerTexts()).toEqual([text]);
  await page.click(".dlg-message .primary");
}
