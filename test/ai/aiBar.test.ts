// The bar under the chat page, before a host that only takes notes.

import { expect, onTestFinished, test } from "vitest";
import type { AiReadResult, AiSendWarning } from "../../src/shared/ai.ts";
import { openSourcePage } from "../support/page.ts";
import { barCopy } from "./aiProgram.ts";

declare const host: {
  /** Whether the window is in view. */
  shown?: boolean;
  /** How often the bar has asked that. */
  looks: number;
  /** Somebody asks a question, or opens the window. */
  ask(): void;
  warn(warning: AiSendWarning): void;
  answer(result: AiReadResult): void;
};

test("a question that wasn't sent is told after a reply was copied, and until that can have been read", async () => {
  const source = await openSourcePage();
  onTestFinished(source.close);
  const { page } = source;
  await page.evaluate(async (copy) => {
    Object.assign(window, { host: { looks: 0 } });
    Object.assign(window, {
      api: {
        onAiBarCopy(apply: (texts: typeof copy) => void) {
          Object.assign(host, { ask: () => apply(copy) });
          setTimeout(host.ask);
        },
        onAiSendWarning: (warn: typeof host.warn) => Object.assign(host, { warn }),
        async aiShown() {
          host.looks += 1;
          return host.shown;
        },
        aiReadReply: () => new Promise((answer) => Object.assign(host, { answer })),
      },
    });
    await load("/src/aiBar/index.ts");
  }, barCopy);
  const hint = page.locator("#hint");
  await expect.poll(() => hint.innerText()).toBe("hint");
  await page.locator("#paste").click();
  await page.evaluate(() => {
    host.warn("send-not-ready");
    host.answer({ code: "done" });
  });
  await expect.poll(() => hint.innerText()).toBe("sendNotReady");
  await page.locator("#paste").click();
  await page.evaluate(() => host.answer({ code: "done" }));
  await expect.poll(() => hint.innerText()).toBe("done");

  await page.evaluate(() => {
    host.warn("send-not-ready");
    host.ask();
  });
  expect(await hint.innerText()).toBe("sendNotReady");
  // Only the latest is looked after, once a second.
  const looks = await page.evaluate(async () => {
    for (let count = 0; count < 9; count++) host.warn("send-not-ready");
    host.looks = 0;
    await new Promise((resolve) => setTimeout(resolve, 2500));
    return host.looks;
  });
  expect(looks).toBeLessThan(4);
  await page.evaluate(() => {
    host.ask();
    Object.assign(host, { shown: true });
  });
  await expect.poll(() => hint.innerText()).toBe("hint");
});
