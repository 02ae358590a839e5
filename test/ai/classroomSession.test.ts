// The classroom's side of a question, before a host that only takes notes: what a real one makes hard to bring about.

import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { AiSession } from "../../src/renderer/src/classroom/ai/session.ts";
import type { BoardDocument } from "../../src/renderer/src/document/document.ts";
import { en } from "../../src/renderer/strings/en.ts";
import type { AiAskRequest, AiReply } from "../../src/shared/ai.ts";
import type { BoardApi } from "../../src/shared/channels.ts";
import { type Hands, useHands } from "../support/hands.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

declare const stage: {
  ai: AiSession;
  doc: BoardDocument;
  calls: { name: string; args: unknown[] }[];
  /** What the host answers, by channel. */
  answers: Partial<Record<keyof BoardApi, () => unknown>>;
  reply(reply: AiReply): void;
  undoSteps: number;
  /** Answers what the host was asked and still thinks about. */
  settle: Partial<Record<keyof BoardApi, (answer: unknown) => void>>;
};

let source: SourcePage;
let page: Page;
let hands: Hands;

beforeAll(async () => {
  // Only there browsers tell how large a touch is.
  source = await openSourcePage({ hasTouch: true, userAgent: "Windows NT 10.0" });
  page = source.page;
  hands = await useHands(page);
});
afterAll(() => source.close());

beforeEach(async () => {
  await page.reload();
  await page.evaluate(async () => {
    await load("/src/ui/theme.css");
    const language = await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    await language.setLanguage("en");
    const { createDocument } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { createAi } = await load<typeof import("../../src/renderer/src/classroom/ai/session.ts")>(
      "/src/classroom/ai/session.ts",
    );
    const answers = {
      aiCatalog: () => ({ selected: "mine", custom: [{ id: "mine", name: "Mine", url: "http://a.test" }] }),
      aiShown: () => true,
      aiOpen: () => true,
      aiCapture: () => "picture",
      aiAsk: () => true,
      aiReplyCurrent: () => true,
    };
    Object.assign(window, { stage: { calls: [], answers, doc: createDocument(), undoSteps: 0 } });
    const api = new Proxy({} as BoardApi, {
      get: (_api, name: keyof BoardApi) =>
        name === "onAiReply"
          ? (reply: typeof stage.reply) => Object.assign(stage, { reply })
          : async (...args: unknown[]) => {
              if (name !== "aiCatalog" && name !== "aiShown") stage.calls.push({ name, args });
              return stage.answers[name]?.();
            },
    });
    Object.assign(window, { api });
    stage.ai = createAi(api, {
      doc: stage.doc,
      history: { remember: () => void stage.undoSteps++ },
      board: document.body,
      boardColor: () => "#ffffff",
      paint() {},
      selectText() {},
      selectImages() {},
    });
  });
});

const overlay = () => page.locator("#ai-snip");
const button = (name: string) => page.getByRole("button", { name, exact: true });

/** Waits until the host has been asked just this, and gives the arguments. */
async function heard(...names: string[]): Promise<unknown[][]> {
  await expect.poll(() => page.evaluate(() => stage.calls.map(({ name }) => name))).toEqual(names);
  return page.evaluate(() => stage.calls.splice(0).map(({ args }) => args));
}

async function startSnip(): Promise<void> {
  await page.evaluate(() => stage.ai.toolbar());
  await overlay().waitFor();
  await heard("aiHide");
}

test("each choice sends its prompt and its wishes for the box", async () => {
  const suffix = `\n${en["ai_answer.web_board_prompt_suffix"]}`;
  const cases: [string[], string, boolean, boolean][] = [
    [["Solve"], en["ai_answer.solve_prompt"] + suffix, false, false],
    [
      ["Translate", "Russian"],
      en["ai_answer.translate_prompt_to"].replaceAll("{0}", "Russian") + suffix,
      false,
      false,
    ],
    [["Translate", "In image"], en["ai_answer.translate_prompt"] + suffix, false, false],
    [["Image"], en["ai_answer.web_search_prompt"], true, true],
    [["Ask"], en["ai_answer.web_explain_prompt"], true, false],
  ];
  for (const [presses, prompt, pasteImages, imagesOnly] of cases) {
    await startSnip();
    await hands.mouse([10, 10], [30, 30]);
    await hands.mouse([420, 330], [400, 300]);
    for (const name of presses) await button(name).click();
    const [capture, ask] = await heard("aiCapture", "aiAsk");
    expect(capture).toEqual([{ x: 400, y: 300, w: 20, h: 30 }]);
    expect(ask![0] as AiAskRequest).toMatchObject({
      prompt,
      pasteImages,
      imagesOnly,
      copy: { title: "AI Assistant-Mine" },
    });
  }
});

test("a second tap on Translate closes its languages, under the box and above it", async () => {
  await startSnip();
  for (const y of [100, 690]) {
    await hands.mouse([600, y], [620, y + 20]);
    await button("Translate").dblclick();
    expect([await button("Korean").isVisible(), await overlay().isVisible()]).toEqual([false, true]);
  }
});

test("a snip that comes to nothing gives the AI window back, unless something else takes its place", async () => {
  const ways = [
    () => page.keyboard.press("Escape"),
    () => page.evaluate(() => stage.ai.toolbar()),
    () => page.evaluate(() => stage.ai.shortcut()),
    () => page.mouse.click(100, 100, { button: "right" }),
    () => hands.touch([[100, 100]]),
    () => hands.pen([100, 100], [103, 140]),
  ];
  for (const way of ways) {
    await startSnip();
    await way();
    await heard("aiOpen");
    expect(await overlay().isVisible()).toBe(false);
  }

  await page.evaluate(() => Object.assign(stage.answers, { aiCapture: () => null }));
  await startSnip();
  await hands.mouse([100, 100], [120, 120]);
  await button("Text").click();
  await page.getByText(en["message.screen_capture_failed"]).waitFor();
  await button("OK").click();
  await heard("aiCapture", "aiOpen", "aiSuspend", "aiResume");

  await startSnip();
  await page.evaluate(() => stage.ai.openModels());
  await button("Close").click();
  await heard("aiSuspend", "aiResume");
  expect(await overlay().isVisible()).toBe(false);

  // The window that the dialog gives back must not come up over the snip.
  await page.evaluate(() => {
    stage.answers.aiShown = () => stage.calls.some(({ name }) => name === "aiResume");
    stage.ai.openModels();
    stage.ai.toolbar();
  });
  await heard("aiSuspend", "aiResume", "aiHide");
});

test("the button answers at once while a question is on its way, and once however often it is pressed", async () => {
  await page.evaluate(() => {
    const waiting = (name: "aiCapture" | "aiAsk") => {
      stage.answers[name] = () => new Promise((resolve) => Object.assign(stage.settle, { [name]: resolve }));
    };
    stage.settle = {};
    stage.answers.aiShown = () => false;
    waiting("aiCapture");
    waiting("aiAsk");
  });
  const settle = (name: "aiCapture" | "aiAsk", value: unknown) =>
    page.evaluate(([key, answer]) => stage.settle[key]?.(answer), [name, value] as const);
  async function askAbout(x: number): Promise<void> {
    await hands.mouse([x, 100], [x + 50, 150]);
    await button("Solve").click();
    expect(await heard("aiCapture")).toMatchObject([[{ x }]]);
  }
  const notice = page.getByText(en["message.ai_answer_webview_fail"]);

  await startSnip();
  await askAbout(100);
  // Nobody sees yet that the button was pressed.
  await page.evaluate(() => {
    stage.ai.toolbar();
    setTimeout(() => stage.ai.toolbar());
  });
  await page.evaluate(() => new Promise((later) => setTimeout(later, 50)));
  expect(await overlay().isVisible()).toBe(false);
  await settle("aiCapture", "one");
  await overlay().waitFor();
  expect((await heard("aiAsk", "aiHide"))[0]).toMatchObject([{ pngBase64: "one" }]);

  // What becomes of the first question neither covers the second one's box nor gets into its picture.
  await settle("aiAsk", false);
  await notice.waitFor({ state: "attached" });
  expect(await notice.isVisible()).toBe(false);
  await askAbout(200);
  expect(await notice.isVisible()).toBe(false);
  await settle("aiCapture", "two");
  await notice.waitFor();
  expect((await heard("aiAsk"))[0]).toMatchObject([{ pngBase64: "two" }]);
});

test("one contact of a writing board draws and chooses while other hands are ignored", async () => {
  const feed = (...contacts: Parameters<AiSession["feedHid"]>[]) =>
    page.evaluate((list) => {
      for (const contact of list) stage.ai.feedHid(...contact);
    }, contacts);
  await startSnip();
  // The box of a board that is pulled out is given up.
  await feed([5, 50, 50, true], [5, 90, 90, true]);
  await page.evaluate(() => stage.ai.dropHid(5));
  await feed([1, 100, 100, true], [257, 600, 600, true], [1, 200, 150, true], [257, 600, 600, false]);
  await hands.mouse([500, 500], [520, 520]);
  // A hand that rests on the board for longer than the pen draws leaves the box alone.
  await feed([3, 700, 600, true], [1, 300, 200, false], [3, 701, 600, true], [3, 701, 600, false]);
  const { x, y } = (await button("Solve").boundingBox())!;
  await feed([2, x + 9, y + 9, true], [2, 900, 600, true], [2, 900, 600, false]);
  expect((await heard("aiCapture", "aiAsk"))[0]).toEqual([{ x: 100, y: 100, w: 200, h: 100 }]);
});

test("every finger draws the box and chooses, and the hand beside a pen does neither", async () => {
  await page.evaluate(() => load("/src/ui/press.ts"));
  const devices = await page.context().newCDPSession(page);
  const touch = (
    type: "Start" | "Move" | "End",
    ...down: [id: number, x: number, y: number, size: number][]
  ) =>
    devices.send("Input.dispatchTouchEvent", {
      type: `touch${type}`,
      touchPoints: down.map(([id, x, y, size]) => ({ id, x, y, radiusX: size / 2, radiusY: size / 2 })),
    });
  const middle = async (name: string) => {
    const { x, y, width, height } = (await button(name).boundingBox())!;
    return [Math.round(x + width / 2), Math.round(y + height / 2)] as const;
  };

  await startSnip();
  await touch("Start", [1, 100, 100, 60]);
  await touch("Move", [1, 140, 130, 60]);
  await touch("End");
  const first = await middle("Solve");
  // A hand slides into its place and begins another box, before the pen taps on the menu of the first one.
  await touch("Start", [1, 280, 320, 60]);
  await touch("Move", [1, 300, 330, 60]);
  await touch("Start", [1, 300, 330, 60], [2, ...first, 4]);
  await touch("End", [1, 300, 330, 60]);
  await touch("End");
  expect((await heard("aiCapture", "aiAsk"))[0]).toEqual([{ x: 100, y: 100, w: 40, h: 30 }]);

  await startSnip();
  await touch("Start", [1, 380, 330, 60]);
  await touch("Move", [1, 400, 340, 60]);
  await touch("Start", [1, 400, 340, 60], [2, 300, 200, 4]);
  await touch("Move", [1, 401, 340, 60], [2, 400, 260, 4]);
  await touch("End", [1, 401, 340, 60]);
  await touch("End");
  const [solve, cancel] = [await middle("Solve"), await middle("Cancel")];
  await touch("Start", [1, ...cancel, 60]);
  await touch("Start", [1, ...cancel, 60], [2, ...solve, 4]);
  await touch("End", [2, ...solve, 4]);
  await touch("End");
  expect((await heard("aiCapture", "aiAsk"))[0]).toEqual([{ x: 300, y: 200, w: 100, h: 60 }]);
});

test("a reply changes nothing once it is stale or the page is another", async () => {
  const outcomes = [];
  for (const meanwhile of ["stale", "page turned", "nothing"]) {
    await page.evaluate((event) => {
      stage.answers.aiReplyCurrent = () => {
        const { doc } = stage;
        if (event === "page turned") doc.pageIndex = doc.pages.push(structuredClone(doc.pages[0]!)) - 1;
        return event !== "stale";
      };
      stage.reply({
        id: 1,
        text: { markdown: "**42**" },
        images: [{ data: "data:,AAAA", addresses: [] }],
        includeImages: true,
      });
    }, meanwhile);
    outcomes.push((await heard("aiReplyCurrent", "aiReplyPlaced"))[1]![1]);
  }
  expect(outcomes).toEqual([false, false, true].map((text) => ({ text, images: 0 })));
  expect(
    await page.evaluate(() => [stage.undoSteps, stage.doc.pages.map(({ texts }) => texts)]),
  ).toMatchObject([1, [[], [{ text: "42", color: "#212121", centerX: 640, centerY: 360 }]]]);
});

test("a photo and a few sentences about it all lie on the board", async () => {
  await page.evaluate(() => {
    const photo = Object.assign(document.createElement("canvas"), { width: 600, height: 400 });
    stage.reply({
      id: 1,
      text: { markdown: "Leaves make sugar from light. ".repeat(20) },
      images: [{ data: photo.toDataURL("image/jpeg"), addresses: [] }],
      includeImages: true,
    });
  });
  expect((await heard("aiReplyCurrent", "aiReplyPlaced"))[1]).toEqual([1, { text: true, images: 1 }]);
  const { images, texts } = await page.evaluate(() => stage.doc.pages[0]!);
  const [photo, words] = [images[0]!, texts[0]!];
  expect(words.centerY - words.height / 2).toBeGreaterThan(photo.centerY + photo.height / 2);
  expect(words.centerY + words.height / 2).toBeLessThan(720);
});
