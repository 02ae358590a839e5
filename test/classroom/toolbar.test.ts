import { readFile } from "node:fs/promises";
import type { CDPSession, JSHandle, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { Tool } from "../../src/renderer/src/classroom/commands.ts";
import type { Bloom } from "../../src/renderer/src/classroom/toolbar/bloom.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

interface Bar {
  bloom: Bloom;
  /** The commands in the order in which they ran. */
  ran: string[];
  onRun(): void;
  shaping: boolean;
  paint(): void;
  mirror(on: boolean): void;
}

type Spot = [x: number, y: number];

const markupFile = new URL("../../src/renderer/classroom.html", import.meta.url);
const [width, height] = [1366, 768];
let source: SourcePage;
let page: Page;
let fingers: CDPSession;
let bar: JSHandle<Bar>;

beforeAll(async () => {
  source = await openSourcePage({ width, height, hasTouch: true });
  page = source.page;
  fingers = await page.context().newCDPSession(page);
});
afterAll(() => source.close());

beforeEach(async () => {
  await page.goto(`${source.origin}/empty`);
  bar = await page.evaluateHandle(
    async (markup) => {
      await load("/src/ui/press.ts");
      await load("/src/ui/theme.css");
      await load("/src/classroom/classroom.css");
      const { createPanels } =
        await load<typeof import("../../src/renderer/src/classroom/panels.ts")>("/src/classroom/panels.ts");
      const { createSettings } = await load<typeof import("../../src/renderer/src/classroom/settings.ts")>(
        "/src/classroom/settings.ts",
      );
      const { createPenMenu } = await load<
        typeof import("../../src/renderer/src/classroom/menus/penMenu.ts")
      >("/src/classroom/menus/penMenu.ts");
      const { createEraserMenu } = await load<
        typeof import("../../src/renderer/src/classroom/menus/eraserMenu.ts")
      >("/src/classroom/menus/eraserMenu.ts");
      const { createBloom } = await load<typeof import("../../src/renderer/src/classroom/toolbar/bloom.ts")>(
        "/src/classroom/toolbar/bloom.ts",
      );
      const { applyToolbarMirror, bindToolbar } = await load<
        typeof import("../../src/renderer/src/classroom/toolbar/toolbar.ts")
      >("/src/classroom/toolbar/toolbar.ts");
      const parts = new DOMParser().parseFromString(markup, "text/html");
      document.body.append(...parts.querySelectorAll("#wet, #toolbar, .bloom-toggle"));

      const root = document.getElementById("toolbar")!;
      let tool: Tool = "pen";
      const run = (name: string) => {
        made.ran.push(name);
        if (name === "pen" || name === "eraser" || name === "select") {
          tool = name;
          made.shaping = false;
          toolbar.paint();
        }
        made.onRun();
      };
      const panels = createPanels();
      const penMenu = createPenMenu(createSettings(), () => {});
      const eraserMenu = createEraserMenu(() => run("clearPage"));
      panels.add("penMenu", penMenu);
      panels.add("eraserMenu", eraserMenu);
      const shared = { tool: () => tool, shaping: () => made.shaping };
      const bloom = createBloom({
        ...shared,
        activate: (name, anchor) => toolbar.activate(name, anchor),
        dismissFlyouts: panels.closeToolMenus,
      });
      const made: Bar = {
        bloom,
        ran: [],
        onRun() {},
        shaping: false,
        paint: () => toolbar.paint(),
        mirror: (on) => applyToolbarMirror(root, on),
      };
      const toolbar = bindToolbar(root, {
        ...shared,
        board: document.getElementById("wet")!,
        run,
        penMenu,
        eraserMenu,
        panels,
        onMirror() {},
        onNudge: bloom.nudge,
        onPainted: bloom.paint,
      });
      return made;
    },
    await readFile(markupFile, "utf8"),
  );
});

const ran = () => bar.evaluate((made) => made.ran.join(" "));
const press = (name: string) => page.locator(`#toolbar [data-command=${name}]`).click();
const shows = (selector: string) => page.locator(selector).isVisible();
const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...at: Spot[]) =>
  fingers.send("Input.dispatchTouchEvent", {
    type,
    touchPoints: at.map(([x, y], id) => ({ x, y, id })),
  });

async function middleOf(selector: string): Promise<Spot> {
  const box = (await page.locator(selector).boundingBox())!;
  return [box.x + box.width / 2, box.y + box.height / 2];
}

describe("a finger on the toolbar", () => {
  it.each([
    { slide: 0, commands: "undo" },
    { slide: 16, commands: "undo" },
    { slide: 24, commands: "" },
  ])("that slides $slide px on a button runs [$commands]", async ({ slide, commands }) => {
    const [x, y] = await middleOf("#toolbar [data-command=undo]");
    await touch("touchStart", [x - 12, y]);
    if (slide > 0) await touch("touchMove", [x - 12 + slide, y]);
    await touch("touchEnd");
    await page.waitForTimeout(100);
    expect(await ran()).toBe(commands);
  });

  it("presses nothing of what its tap has opened under it", async () => {
    await bar.evaluate((made) => {
      made.onRun = () => {
        const cover = document.createElement("button");
        cover.style.cssText = "position: fixed; inset: 0; z-index: 20";
        cover.addEventListener("click", () => made.ran.push("cover"));
        document.body.append(cover);
      };
    });
    const spot = await middleOf("#toolbar [data-command=share]");
    await page.touchscreen.tap(...spot);
    await page.waitForTimeout(100);
    expect(await ran()).toBe("share");
    await page.touchscreen.tap(...spot);
    await expect.poll(ran).toBe("share cover");
  });

  it("that got no click for its tap takes none away from the keyboard", async () => {
    const [x, y] = await middleOf("#toolbar [data-command=undo]");
    await touch("touchStart", [x - 8, y]);
    await touch("touchMove", [x + 9, y]);
    await touch("touchEnd");
    await expect.poll(ran).toBe("undo");
    await page.locator("#toolbar [data-command=redo]").press("Enter");
    expect(await ran()).toBe("undo redo");
  });

  it("leaves no ink there when the board holds the pointer", async () => {
    const written = await page.evaluate(() => {
      const board = document.getElementById("wet")!;
      const under: string[] = [];
      board.addEventListener("pointerdown", ({ clientY }) => under.push(clientY > 700 ? "toolbar" : "board"));
      const { x, y } = document.querySelector("[data-command=undo]")!.getBoundingClientRect();
      for (const clientY of [y + 20, 200]) {
        const at = { clientX: x + 20, clientY, pointerId: 9, pointerType: "pen", bubbles: true };
        board.dispatchEvent(new PointerEvent("pointerdown", at));
        board.dispatchEvent(new PointerEvent("pointerup", at));
      }
      return under;
    });
    expect(written).toEqual(["board"]);
    expect(await ran()).toBe("undo");
  });
});

describe("the tools' menus", () => {
  it("open by a second press on their tool and close with any other, unless pinned", async () => {
    await press("eraser");
    expect(await shows("#eraser-menu")).toBe(false);
    await press("eraser");
    expect(await shows("#eraser-menu")).toBe(true);
    await press("eraser");
    expect(await shows("#eraser-menu")).toBe(false);
    await press("eraser");
    await press("pen");
    expect([await shows("#eraser-menu"), await shows("#pen-menu")]).toEqual([false, false]);
    await press("pen");
    await press("undo");
    expect(await shows("#pen-menu")).toBe(false);
    await press("pen");
    await page.locator("#pen-menu .pin").click();
    await press("undo");
    await press("pen");
    expect(await shows("#pen-menu")).toBe(true);
  });

  it("stay closed when the press ends the drawing of a shape", async () => {
    await bar.evaluate((made) => {
      made.shaping = true;
      made.paint();
    });
    expect(await page.locator("#toolbar .selected").getAttribute("data-command")).toBe("more");
    await press("pen");
    expect(await page.locator("#toolbar .selected").getAttribute("data-command")).toBe("pen");
    expect(await shows("#pen-menu")).toBe(false);
  });
});

it("swaps its outer groups when mirrored, and back", async () => {
  const order = (side: string) =>
    page
      .locator(`#toolbar .${side} .tool`)
      .evaluateAll((tools) => tools.map((tool) => (tool as HTMLElement).dataset.command).join(" "));
  const before = [await order("left"), await order("right")];
  await bar.evaluate((made) => made.mirror(true));
  expect(await order("left")).toBe("prevPage pagePreview nextPage newPage");
  expect(await order("right")).toBe("upload share desktop menu");
  await bar.evaluate((made) => made.mirror(false));
  expect([await order("left"), await order("right")]).toEqual(before);
});

describe("the slide that clears the page", () => {
  it.each([
    { dir: "ltr", part: 0.86, clears: true },
    { dir: "ltr", part: 0.78, clears: false },
    { dir: "rtl", part: 0.86, clears: true },
    { dir: "rtl", part: 0.78, clears: false },
  ])("$dir, let go after $part of the way: $clears", async ({ dir, part, clears }) => {
    await page.evaluate((next) => {
      document.documentElement.dir = next;
    }, dir);
    await press("eraser");
    await press("eraser");
    const [x, y] = await middleOf(".slide-thumb");
    await touch("touchStart", [x, y]);
    await touch("touchMove", [x + 123 * part * (dir === "rtl" ? -1 : 1), y]);
    // The palm comes down beside the menu.
    await touch("touchStart", [x + 123 * part * (dir === "rtl" ? -1 : 1), y], [200, 200]);
    expect(await shows("#eraser-menu")).toBe(true);
    await touch("touchEnd");
    expect((await ran()).endsWith("clearPage")).toBe(clears);
    expect(await shows("#eraser-menu")).toBe(false);
  });
});

describe("the floating tool menu", () => {
  const core = () => middleOf("#bloom .core");
  const settled = () =>
    page.locator("#bloom").evaluate(async (layer) => {
      await Promise.all(layer.getAnimations({ subtree: true }).map(({ finished }) => finished));
    });
  const petals = () =>
    page.locator("#bloom .petal").evaluateAll((all) =>
      all.map((petal) => {
        const { left, top, right, bottom } = petal.getBoundingClientRect();
        return { edges: [left, top, right, bottom], shown: getComputedStyle(petal).opacity === "1" };
      }),
    );
  const dragCore = async (to: Spot) => {
    await page.mouse.move(...(await core()));
    await page.mouse.down();
    await page.mouse.move(...to, { steps: 4 });
    await page.mouse.up();
    await settled();
  };

  it("stands in the toolbar's place at once when the page starts with it", async () => {
    await bar.evaluate(({ bloom }) => bloom.setOpen(true, false));
    expect((await petals()).every(({ shown }) => shown)).toBe(true);
    expect(await page.locator("#toolbar").evaluate((toolbar) => getComputedStyle(toolbar).opacity)).toBe("0");
    await page.mouse.click(...(await middleOf("#toolbar [data-command=ai]")));
    expect(await ran()).toBe("");
  });

  it.each([
    { corner: [0, 0], folded: [36, 36] },
    { corner: [width, 0], folded: [width - 36, 36] },
    // In the lower corners it leaves the way back to the toolbar free.
    { corner: [0, height], folded: [36, height - 76 - 36] },
    { corner: [width, height], folded: [width - 36, height - 76 - 36] },
  ] satisfies { corner: Spot; folded: Spot }[])(
    "keeps its petals inside the window at $corner and folds into that corner",
    async ({ corner, folded }) => {
      await bar.evaluate(({ bloom }) => bloom.setOpen(true, false));
      await dragCore(corner);
      for (const { edges, shown } of await petals()) {
        expect(shown).toBe(true);
        expect(Math.min(edges[0]!, edges[1]!, width - edges[2]!, height - edges[3]!)).toBeGreaterThan(7.9);
      }
      await page.mouse.click(...(await core()));
      await settled();
      expect((await petals()).some(({ shown }) => shown)).toBe(false);
      expect(await core()).toEqual(folded);
      await page.locator(corner[0] === 0 ? "#bloom-left" : "#bloom-right").click({ trial: true });
    },
  );

  it("only closes the open menu with the first press on its core", async () => {
    await bar.evaluate(({ bloom }) => bloom.setOpen(true, false));
    await page.locator("#bloom [data-command=pen]").click();
    expect(await shows("#pen-menu")).toBe(true);
    await page.mouse.click(...(await core()));
    await settled();
    expect(await shows("#pen-menu")).toBe(false);
    expect((await petals()).every(({ shown }) => shown)).toBe(true);
  });

  it("goes with its petals, and stays when it is called back meanwhile", async () => {
    await bar.evaluate(({ bloom }) => bloom.setOpen(true, true));
    await settled();
    await bar.evaluate(({ bloom }) => {
      bloom.setOpen(false, true);
      for (const leaving of document.getAnimations()) leaving.currentTime = 100;
      bloom.setOpen(true, true);
    });
    // Past the time at which it would have gone.
    await page.waitForTimeout(700);
    await settled();
    expect((await petals()).every(({ shown }) => shown)).toBe(true);
    await bar.evaluate(({ bloom }) => bloom.setOpen(false, true));
    await expect.poll(() => shows("#bloom")).toBe(false);
    await press("undo");
    expect(await ran()).toBe("undo");
  });
});
