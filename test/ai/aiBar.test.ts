// The bar under the chat page, before a host that only takes notes.

import { expect, onTestFinished, test } from "vitest";
import type { AiReadResult, AiSendWarning } from "../../src/shared/ai.ts";
import { openSourcePage } from "../support/page.ts";
import { barCopy } from "./aiProgram.ts";

declare const host: {
  warn(warning: AiSendWarning): void;
  answer(result: AiReadResult): void;
};

test("a question that wasn't sent while a reply was copied is told after that, and once", async () => {
  const source = await openSourcePage();
  onTestFinished(source.close);
  const { page } = source;
  await page.evaluate(async (copy) => {
    Object.assign(window, { host: {} });
    Object.assign(window, {
      api: {
        onAiBarCopy: (apply: (texts: typeof copy) => void) => setTimeout(apply, 0, copy),
        onAiSendWarning: (warn: typeof host.warn) => Object.assign(host, { warn }),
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
});
