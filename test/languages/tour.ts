// Walks through the views of a page. Presses happen inside the page, since there are thousands of them.

import type { Page } from "playwright-core";
import type { LanguageCode } from "../../src/shared/languages.ts";
import { measure } from "./measure.ts";
import { wrongWords } from "./wording.ts";

type Key = Pick<KeyboardEventInit, "key" | "code" | "altKey" | "ctrlKey" | "shiftKey">;

/** The selector of something to press as soon as it shows, a key, or anything else. */
export type Step = string | Key | ((page: Page) => Promise<unknown>);

/** How to get there, what is looked at, and how to leave. */
export type View = [open: Step[], root: string, close?: Step[]];

export const escapeKey = { key: "Escape", code: "Escape" };

/** In the page. */
async function shown(selector: string): Promise<HTMLElement> {
  const end = performance.now() + 30_000;
  while (performance.now() < end) {
    const found = [...document.querySelectorAll<HTMLElement>(selector)].find((one) => one.checkVisibility());
    if (found) return found;
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  throw new Error(`${selector} does not show`);
}

export async function take(page: Page, steps: Step[]): Promise<void> {
  for (const step of steps) {
    if (typeof step === "function") await step(page);
    else if (typeof step === "string") {
      await page.evaluate(`(${shown})(${JSON.stringify(step)}).then((found) => found.click())`);
    } else {
      await page.evaluate(
        (key) => document.body.dispatchEvent(new KeyboardEvent("keydown", { ...key, bubbles: true })),
        step,
      );
    }
  }
}

/** Everything in the views that a speaker of the language would stumble over. */
export async function faultsIn(
  page: Page,
  language: LanguageCode,
  views: Record<string, View>,
): Promise<string[]> {
  const faults: string[] = [];
  for (const [name, [open, root, close = []]] of Object.entries(views)) {
    await take(page, open);
    const { texts, misfits } = await page.evaluate<Awaited<ReturnType<typeof measure>>>(
      `(${shown})(${JSON.stringify(root)}).then(${measure})`,
    );
    const found = [...misfits, ...texts.flatMap((text) => wrongWords(text, language))];
    if (texts.length === 0) found.push("has no text");
    faults.push(...found.map((fault) => `${name}: ${fault}`));
    await take(page, close);
  }
  return faults;
}
