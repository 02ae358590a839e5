/*
 * Drives the text editor with real key presses and clicks in a page opened once for all tests,
 * while a new surface is shown before each of them. Small helpers reach into that page through the
 * board handle to start an edit, commit it, undo a step or read the texts back. Typing goes
 * through the page's keyboard to the focused field, so a test has to begin an edit before it
 * types. The last test instead compares screenshots, measured by a helper that finds the box
 * around light pixels.
 */
import type { CDPSession, JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { PageText } from "../../src/renderer/src/document/document.ts";
import { stopClock } from "../support/clock.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { type ShownSurface, showSurface } from "../support/surface.ts";

let source: SourcePage;
let page: Page;
let keys: CDPSession;
/**
 * Replaced before each test, and the helpers below read it when called, so they work only inside a
 * test.
 */
let board: JSHandle<ShownSurface>;

beforeAll(async () => {
  source = await openSourcePage({ width: 1000, height: 600 });
  page = source.page;
  // Playwright's keyboard has no call for composing text, so the input method test sends its
  // events over the DevTools protocol.
  keys = await page.context().newCDPSession(page);
});
afterAll(() => source.close());

beforeEach(async () => {
  board = await showSurface(page);
});

/**
 * Arguments to evaluate are copied into the page, so edits there leave this object alone and tests
 * can compare against it.
 */
const lesson: PageText = {
  id: "lesson",
  text: "old",
  centerX: 500,
  centerY: 200,
  width: 300,
  height: 60,
  angleDegrees: 0,
  zIndex: 1,
  aboveInk: false,
  fontFamily: "",
  fontSize: 28,
  fontBold: false,
  color: "#ffffff",
};

/** Puts texts on the page and starts editing the first. */
const edit = (...items: PageText[]) =>
  board.evaluate(({ doc, texts }, placed) => {
    // This writes straight into the document without a history step. The text handed to begin is
    // the same object that now stands in the page's list.
    doc.pages[0]!.texts = placed;
    texts.begin(placed[0]!);
  }, items);
const create = () => board.evaluate(({ texts }) => texts.begin(texts.create()!));
const commit = () => board.evaluate(({ texts }) => texts.commit());
/**
 * The result is a copy taken at the moment of the call, so a later undo does not change a list
 * that a test has kept.
 */
const onPage = () => board.evaluate(({ doc }) => doc.pages[0]!.texts);
/** Undoes one step and answers whether there was one. */
const undo = () => board.evaluate(({ doc, history }) => history.undo(doc));
const field = () => page.locator("#page-text-edit");

describe("text editor", () => {
  it("makes a new text one undo step, and an empty one none", async () => {
    await create();
    await commit();
    expect(await onPage()).toEqual([]);
    expect(await undo()).toBe(false);

    await create();
    await page.keyboard.type("Photosynthesis");
    await commit();
    expect(await onPage()).toMatchObject([{ text: "Photosynthesis", zIndex: 1, fontSize: 28 }]);
    expect(await undo()).toBe(true);
    expect(await onPage()).toEqual([]);
  });

  it("gives the store what is being typed, while the typing goes on", async () => {
    const forStore = () =>
      board.evaluate(({ texts }) => texts.withTyped().pages[0]!.texts.map(({ text }) => text));
    await edit(lesson);
    await page.keyboard.press("End");
    await page.keyboard.type(" oak");
    // The typed words show up in what withTyped returns, while the document itself still holds the
    // old text until the commit.
    expect([await forStore(), await onPage()]).toEqual([["old oak"], [lesson]]);
    await commit();

    await create();
    // A new text in which nothing has been typed is left out for the store.
    expect(await forStore()).toEqual(["old oak"]);
    await page.keyboard.type("Acorn");
    expect(await forStore()).toEqual(["old oak", "Acorn"]);
    await page.keyboard.type("s");
    await commit();
    expect(await forStore()).toEqual(["old oak", "Acorns"]);
  });

  it("keeps a new text out of the steps that others take while it is typed", async () => {
    await create();
    // Another step is recorded while the new text is open. Two undos then take back the text and
    // the stroke; had the remembered state included the unfinished text, it would still be on the
    // page after the second.
    await board.evaluate(({ doc, history }) => {
      history.remember(doc);
      doc.pages[0]!.strokes.push({ color: "#ffffff", size: 2, kind: "pen", pointer: "pen", points: [] });
    });
    await page.keyboard.type("Cells");
    await commit();
    await undo();
    await undo();
    expect(await onPage()).toEqual([]);
  });

  it.each([
    ["#1b3a2d", "#ffffff"],
    ["#faf9de", "#212121"],
  ])("writes on a board of %s in %s", async (boardColor, color) => {
    // The board's colour must be set before the text is created. The new text is already on the
    // page without a commit, so its colour can be read at once.
    await board.evaluate(({ settings }, next) => {
      settings.boardColor = next;
    }, boardColor);
    await create();
    expect(await onPage()).toMatchObject([{ color }]);
  });

  it("shows every line while it is typed, and keeps them all", async () => {
    await create();
    await page.keyboard.type("The green parts of a plant turn light, water and air into sugar. ".repeat(4));
    const { height, needed } = await field().evaluate((element) => ({
      height: element.clientHeight,
      needed: element.scrollHeight,
    }));
    expect(height).toBeGreaterThan(120);
    // Both heights are whole numbers, so one pixel is allowed for rounding; a larger gap would
    // mean that lines are cut off.
    expect(height).toBeGreaterThanOrEqual(needed - 1);
    await commit();
    const [text] = await onPage();
    expect(text!.height).toBeGreaterThan(120);
  });

  it("counts as a change only what changed the text", async () => {
    await edit(lesson);
    await commit();
    await undo();
    // Whatever stands on the page after a commit without typing and an undo is the baseline. After
    // "er" is typed and committed, a single undo must restore exactly this.
    const [narrowed] = await onPage();
    await edit(narrowed!);
    await page.keyboard.type("er");
    await commit();
    expect(await onPage()).toMatchObject([{ text: "older" }]);
    await undo();
    expect(await onPage()).toEqual([narrowed]);
  });

  it("gives up the edited text alone on Escape", async () => {
    await edit({ ...lesson, fontSize: 12 });
    await page.keyboard.type(" and new");
    // A second text arrives during the edit. Escape must put back the edited text alone, with its
    // font size of 12; restoring the whole page as it was at the start would lose the newcomer.
    await board.evaluate(({ doc }, arrived) => doc.pages[0]!.texts.push(arrived), {
      ...lesson,
      id: "arrived",
    });
    await page.keyboard.press("Escape");
    expect(await onPage()).toEqual([
      { ...lesson, fontSize: 12 },
      { ...lesson, id: "arrived" },
    ]);
    expect(await field().isVisible()).toBe(false);
  });

  it("brings back with Undo what Escape has taken, and records nothing where nothing was typed", async () => {
    for (const start of [create, () => edit(lesson)]) {
      await start();
      await page.keyboard.press("Escape");
      expect(await undo()).toBe(false);
      await start();
      await page.keyboard.type(" oak");
      await page.keyboard.press("Escape");
      const before = await onPage();
      await undo();
      // The first undo returns the typed text that Escape took, the second removes the typing too.
      // For a new text the list before was empty and " oak" trims to "oak"; for the lesson it held
      // one text, which gives "old oak".
      expect((await onPage()).map(({ text }) => text.trim())).toEqual([before.length ? "old oak" : "oak"]);
      await undo();
      expect(await onPage()).toEqual(before);
    }
  });

  it("raises a small font for good, and undo lowers it again", async () => {
    await edit({ ...lesson, fontSize: 12 });
    // Nothing is typed here, yet the commit raises the size from 12 to 28 and leaves a step that
    // undo can take back.
    await commit();
    expect(await onPage()).toMatchObject([{ fontSize: 28 }]);
    await undo();
    expect(await onPage()).toMatchObject([{ fontSize: 12 }]);
  });

  it("leaves Escape to an input method that composes, and takes its characters", async () => {
    await create();
    await keys.send("Input.imeSetComposition", { text: "xie", selectionStart: 3, selectionEnd: 3 });
    // The event is built by hand so that isComposing is set, which marks the key as belonging to
    // the input method. The inserted characters then replace the composed "xie", so none of it may
    // remain in the text.
    await field().evaluate((element) =>
      element.dispatchEvent(
        new KeyboardEvent("keydown", { key: "Escape", isComposing: true, bubbles: true }),
      ),
    );
    expect(await field().isVisible()).toBe(true);
    await keys.send("Input.insertText", { text: "写字" });
    await commit();
    expect(await onPage()).toMatchObject([{ text: "写字" }]);
  });

  it("leaves Escape to a prompt", async () => {
    await edit(lesson);
    await page.evaluate(() => {
      const backdrop = document.createElement("div");
      backdrop.id = "prompt-backdrop";
      backdrop.innerHTML = "<section aria-modal='true'>";
      document.body.append(backdrop);
    });
    await page.keyboard.press("Escape");
    expect(await field().isVisible()).toBe(true);
  });

  it("survives the double tap that opened it and ends with a later press elsewhere", async () => {
    await page.evaluate(() => {
      const panel = document.createElement("button");
      panel.textContent = "Panel";
      panel.style.cssText = "position: fixed; top: 490px; left: 90px";
      document.body.append(panel);
    });
    const clock = await stopClock(page);
    await edit(lesson);
    // At 350 ms on the stopped clock a press on the button must not end the edit, and the field
    // has to get the focus back. Another 100 ms later, at 450, the same press closes it.
    await clock.pass(350);
    await page.mouse.click(100, 500);
    await expect.poll(() => field().evaluate((element) => element === document.activeElement)).toBe(true);
    await clock.pass(100);
    await page.mouse.click(100, 500);
    expect(await field().isVisible()).toBe(false);
  });

  it("keeps what was typed before the selection's menu acts on it", async () => {
    await edit(lesson);
    await page.keyboard.type("er");
    // The clock runs normally here, so the test really waits the 450 ms after which a press
    // outside may end the edit. Both texts must then read "older": a copy made before the commit
    // would still say "old".
    await page.waitForTimeout(450);
    await page.getByRole("button", { name: "复制" }).click({ delay: 50 });
    expect(await onPage()).toMatchObject([{ text: "older" }, { text: "older" }]);
  });

  it.each([
    [0, 1],
    [90, 1],
    [30, 1.5],
  ])(
    "lies on the text that it edits, turned by %i degrees and magnified by %d",
    async (angleDegrees, scale) => {
      // The zoom is set before the edit begins, so the drawn text and the field are measured under
      // the same magnification.
      await page.evaluate(async (magnified) => {
        const zoom =
          await load<typeof import("../../src/renderer/src/document/zoom.ts")>("/src/document/zoom.ts");
        zoom.setBoardZoom({ scale: magnified, ox: 0, oy: 0, rx: 200, ry: 50, rw: 600, rh: 400 });
      }, scale);
      const turned = { ...lesson, angleDegrees, width: 260, text: "Mitochondria make energy for cells" };
      await edit({ ...turned, height: 80 });
      await field().evaluate((element) => element.blur());
      await commit();
      // The text is read back after the commit, as its box may have been fitted to the wrapped
      // lines. The first measurement is taken with the editor closed, the second with the field
      // open over the same text.
      const [text] = await onPage();
      const drawn = await inkOf();
      await board.evaluate(({ texts }, item) => texts.begin(item), text!);
      // A light caret would count as ink and could widen the measured box.
      await field().evaluate((element) => {
        element.style.caretColor = "transparent";
      });
      const typed = await inkOf();
      for (const side of ["left", "top", "right", "bottom"] as const) {
        expect(Math.abs(typed[side] - drawn[side])).toBeLessThanOrEqual(1);
      }
    },
  );
});

/** The box around everything light on the page, without the marks of the selection. */
async function inkOf() {
  // Playwright applies this style just while it takes the screenshot. Outlines and selection marks
  // would otherwise be measured along with the letters.
  const style = `
    #select, #selection-menu { visibility: hidden }
    #page-text-edit { outline: 0 !important; box-shadow: none !important }
  `;
  const png = (await page.screenshot({ style })).toString("base64");
  return page.evaluate(async (data) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const surface = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
    surface.drawImage(picture, 0, 0);
    const { data: pixels } = surface.getImageData(0, 0, picture.width, picture.height);
    // The box starts inside out, so the first light pixel sets all four sides. Right and bottom
    // are the last light column and row themselves, not one past them.
    const box = { left: picture.width, top: picture.height, right: 0, bottom: 0 };
    for (let index = 0; index < pixels.length; index += 4) {
      // Each pixel takes four bytes and the first, red, decides: white letters have 255 and pass,
      // while faint edge pixels below 128 are skipped. In a picture 1000 wide, index 8012 is pixel
      // 2003, so x is 3 and y is 2.
      if (pixels[index]! < 128) continue;
      const x = (index / 4) % picture.width;
      const y = Math.floor(index / 4 / picture.width);
      box.left = Math.min(box.left, x);
      box.right = Math.max(box.right, x);
      box.top = Math.min(box.top, y);
      box.bottom = Math.max(box.bottom, y);
    }
    return box;
  }, png);
}
