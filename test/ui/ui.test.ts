import type { CDPSession } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { PromptOptions } from "../../src/renderer/src/ui/prompt.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

let source: SourcePage;
let fingers: CDPSession;

beforeAll(async () => {
  source = await openSourcePage({ width: 1000, height: 600, hasTouch: true });
  fingers = await source.page.context().newCDPSession(source.page);
});

beforeEach(async () => {
  await source.page.goto(`${source.origin}/empty`);
  await source.page.evaluate(async () => {
    await load("/src/ui/theme.css");
    const { setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    await setLanguage("en");
  });
});

afterAll(() => source.close());

/** What the page noted down by `document.body.dataset`. */
const noted = (key: string) => source.page.evaluate((name) => document.body.dataset[name], key);

/** Real fingers, which unlike made-up events can be captured. */
const touch = (type: "touchStart" | "touchMove" | "touchEnd" | "touchCancel", ...at: [number, number][]) =>
  fingers.send("Input.dispatchTouchEvent", { type, touchPoints: at.map(([x, y], id) => ({ x, y, id })) });

describe("prompts", () => {
  const prompt = (ids: string[], options: Partial<PromptOptions> = {}) =>
    source.page.evaluate(
      async ([choices, options]) => {
        const { present } =
          await load<typeof import("../../src/renderer/src/ui/prompt.ts")>("/src/ui/prompt.ts");
        const buttons = choices.map((id) => ({ id, label: id }));
        void present({ title: "T", body: "B", choices: buttons, ...options }).then((id) => {
          document.body.dataset.answers = `${document.body.dataset.answers ?? ""}${id} `;
        });
        await new Promise((resolve) => setTimeout(resolve));
      },
      [ids, options] as const,
    );

  it.each([
    { ids: ["save", "discard", "cancel"], answer: "cancel" },
    { ids: ["ok", "more"], answer: "ok" },
    { ids: ["yes", "no"], answer: "no" },
    { ids: [], answer: "cancel" },
  ])("answers $answer to Escape and to a press beside $ids", async ({ ids, answer }) => {
    await prompt(ids);
    await source.page.keyboard.press("Escape");
    await prompt(ids);
    await source.page.mouse.click(5, 5);
    expect(await noted("answers")).toBe(`${answer} ${answer} `);
  });

  it("stays on the screen during the work that its answer begins, and takes no other one", async () => {
    const seen = await source.page.evaluate(async () => {
      const { present } =
        await load<typeof import("../../src/renderer/src/ui/prompt.ts")>("/src/ui/prompt.ts");
      const choices = ["yes", "no"].map((id) => ({ id, label: id }));
      let end = () => {};
      const during = () => new Promise<void>((resolve) => (end = resolve));
      const answer = present({ title: "T", body: "B", choices, during });
      for (const button of document.querySelectorAll("button")) button.click();
      window.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
      const stays = document.getElementById("prompt-backdrop") !== null;
      end();
      return [stays, await answer, document.getElementById("prompt-backdrop")];
    });
    expect(seen).toEqual([true, "yes", null]);
  });

  it("answers the later of two prompts first, and each only once", async () => {
    await prompt(["first"]);
    await prompt(["second"], { beside: "nothing" });
    await source.page.mouse.click(5, 5);
    await source.page.keyboard.press("Escape");
    expect(await noted("answers")).toBeUndefined();
    for (let press = 0; press < 3; press++) await source.page.keyboard.press("Enter");
    expect(await noted("answers")).toBe("second first ");
  });

  it("keeps the keys when somebody presses where nothing needs them", async () => {
    const { mouse, keyboard, touchscreen } = source.page;
    await prompt(["yes", "no"], { beside: "nothing" });
    await mouse.click(5, 5);
    await source.page.locator(".prompt-message p").click();
    await touchscreen.tap(5, 5);
    await keyboard.press("Enter");
    expect(await noted("answers")).toBe("yes ");
  });

  describe("that tells of a failure", () => {
    const focused = () =>
      source.page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent);

    beforeEach(async () => {
      await source.page.evaluate(() => {
        const board = document.createElement("canvas");
        board.style.cssText = "position: fixed; inset: 0; width: 100%; height: 100%";
        board.addEventListener("pointerdown", () => {
          document.body.dataset.written = `${document.body.dataset.written ?? ""}.`;
        });
        const field = document.createElement("textarea");
        field.id = "page-text-edit";
        field.style.cssText = "position: fixed";
        document.body.append(board, field);
      });
    });

    it("stays until it is answered, and keeps nobody from writing", async () => {
      const { mouse, keyboard, touchscreen } = source.page;
      await prompt(["ok"], { mark: "error" });
      await mouse.click(900, 500);
      await touchscreen.tap(900, 500);
      expect([await noted("written"), await noted("answers")]).toEqual(["..", undefined]);
      await keyboard.press("Enter");
      expect(await noted("answers")).toBe("ok ");
    });

    it("shows all of its button beside a long path", async () => {
      await prompt(["ok"], { mark: "error", body: `C:\\Users\\${"Teacher".repeat(20)}.mp4` });
      const right = (part: string) =>
        source.page.locator(part).evaluate((box) => box.getBoundingClientRect().right);
      expect(await right(".prompt-actions")).toBeLessThanOrEqual(await right(".prompt-card"));
    });

    it("is answered also while the page is veiled", async () => {
      await prompt(["ok"], { mark: "error" });
      await source.page.evaluate(async () => {
        const { veilPage } =
          await load<typeof import("../../src/renderer/src/ui/veil.ts")>("/src/ui/veil.ts");
        veilPage(true);
      });
      await source.page.getByRole("button", { name: "ok" }).click({ timeout: 5000 });
      expect(await noted("answers")).toBe("ok ");
    });

    it("leaves the keys to a question that is open", async () => {
      await prompt(["yes", "no"], { beside: "nothing" });
      await prompt(["ok"], { mark: "error" });
      await source.page.keyboard.press("Enter");
      expect(await noted("answers")).toBe("yes ");
    });

    it("is not answered by a double tap on the one that lies over it", async () => {
      const { mouse, touchscreen } = source.page;
      for (const mark of ["error", "warning", "error"] as const) await prompt(["ok"], { mark });
      const { x, y } = (await source.page.getByRole("button", { name: "ok" }).last().boundingBox())!;
      await mouse.dblclick(x + 5, y + 5);
      expect(await noted("answers")).toBe("ok ");
      await source.page.waitForTimeout(450);
      await Promise.all([touchscreen.tap(x + 5, y + 5), touchscreen.tap(x + 5, y + 5)]);
      expect(await noted("answers")).toBe("ok ok ");
    });

    it("leaves whoever types his keys, before and after the answer", async () => {
      const { keyboard } = source.page;
      await source.page.locator("textarea").focus();
      await prompt(["ok"], { mark: "error" });
      await keyboard.type("a\nb");
      await keyboard.press("Escape");
      expect([await focused(), await noted("answers")]).toEqual(["page-text-edit", undefined]);
      await source.page.getByRole("button", { name: "ok" }).click();
      await keyboard.type("c");
      expect([await source.page.locator("textarea").inputValue(), await noted("answers")]).toEqual([
        "a\nbc",
        "ok ",
      ]);
    });
  });

  it("of a failure leaves Escape to what was opened since", async () => {
    await prompt(["ok"], { mark: "error" });
    await source.page.evaluate(async () => {
      const { holdEscape } =
        await load<typeof import("../../src/renderer/src/ui/escape.ts")>("/src/ui/escape.ts");
      const release = holdEscape("curtain", () => {
        document.body.dataset.closed = "curtain";
        release();
      });
    });
    await source.page.keyboard.press("Escape");
    expect([await noted("closed"), await noted("answers")]).toEqual(["curtain", undefined]);
    await source.page.keyboard.press("Escape");
    expect(await noted("answers")).toBe("ok ");
  });

  it("scrolls a message that is higher than the window between its title and its buttons", async () => {
    await prompt(["open", "ok"], { body: "name\n".repeat(60) });
    const { page } = source;
    const ends = () =>
      page.evaluate(() =>
        [".prompt-title", ".prompt-message p", ".prompt-actions"].map((part) =>
          Math.round(document.querySelector(part)!.getBoundingClientRect().bottom),
        ),
      );
    const [title, message, buttons] = await ends();
    expect(buttons).toBeLessThan(600);
    expect(message).toBeGreaterThan(600);
    for (const press of ["PageDown", "PageDown", "PageDown", "PageDown"]) await page.keyboard.press(press);
    await expect.poll(async () => (await ends())[1]).toBeLessThan(buttons! - 40);
    expect(await ends()).toEqual([title, expect.any(Number), buttons]);
    await page.getByRole("button", { name: "open" }).click();
    expect(await noted("answers")).toBe("open ");
  });

  it("lets the finger that dismisses it press nothing beneath", async () => {
    await source.page.evaluate(() => {
      const button = document.createElement("button");
      button.style.cssText = "position: fixed; inset: 0 0 auto; height: 60px";
      button.addEventListener("click", () => {
        document.body.dataset.pressed = "yes";
      });
      document.body.append(button);
    });
    await prompt(["ok"]);
    await source.page.touchscreen.tap(20, 20);
    await source.page.waitForTimeout(50);
    expect(await noted("answers")).toBe("ok ");
    expect(await noted("pressed")).toBeUndefined();
    await source.page.touchscreen.tap(20, 20);
    await expect.poll(() => noted("pressed")).toBe("yes");
  });
});

it.each([
  { suspended: true, calls: ["aside", "answered", "back"] },
  { suspended: false, calls: ["aside", "answered"] },
])(
  "puts the AI window aside for a question, or asks without it: $suspended",
  async ({ suspended, calls }) => {
    const seen = await source.page.evaluate(async (works) => {
      const log: string[] = [];
      Object.defineProperty(window, "api", {
        value: {
          async aiSuspend() {
            log.push("aside");
            if (!works) throw new Error("no window");
          },
          aiResume: async () => log.push("back"),
        },
      });
      const { ask } = await load<typeof import("../../src/renderer/src/ui/prompt.ts")>("/src/ui/prompt.ts");
      const bind = (finish: (id: string) => void) => {
        log.push("answered");
        finish("touched");
      };
      const answer = await ask({ title: "T", body: "B", choices: [{ id: "ok", label: "OK" }], bind });
      return [...log, answer];
    }, suspended);
    expect(seen).toEqual([...calls, "touched"]);
  },
);

it("keeps an open AI window away until a failure is answered or somebody wants the window, and leaves a closed one", async () => {
  const seen = await source.page.evaluate(async () => {
    const log: string[] = [];
    const noting = (word: string) => async () => void log.push(word);
    let shown = false;
    Object.defineProperty(window, "api", {
      value: { aiShown: async () => shown, aiSuspend: noting("aside"), aiResume: noting("back") },
    });
    const { ask, wantAi } =
      await load<typeof import("../../src/renderer/src/ui/prompt.ts")>("/src/ui/prompt.ts");
    async function tell(end: () => void): Promise<void> {
      void ask({ title: "T", body: "B", mark: "error", choices: [{ id: "ok", label: "OK" }] });
      await new Promise((resolve) => setTimeout(resolve));
      log.push("told");
      end();
      await new Promise((resolve) => setTimeout(resolve));
    }
    const answer = () => document.querySelector("button")!.click();
    await tell(answer);
    shown = true;
    await tell(answer);
    // Two may come at once.
    void ask({ title: "T", body: "B", mark: "error", choices: [{ id: "ok", label: "OK" }] });
    await tell(wantAi);
    return log;
  });
  expect(seen).toEqual(["told", "aside", "told", "back", "aside", "aside", "told", "back", "back"]);
});

it("the exit takes what stood there for read, and has people read late failures unless it is given up", async () => {
  const seen = await source.page.evaluate(async () => {
    const { present } = await load<typeof import("../../src/renderer/src/ui/prompt.ts")>("/src/ui/prompt.ts");
    const { tellInFront } =
      await load<typeof import("../../src/renderer/src/ui/asides.ts")>("/src/ui/asides.ts");
    const log: unknown[] = [];
    Object.assign(window, { api: { aiShown: async () => false, aiHide: async () => log.push("AI hidden") } });
    const tell = (title: string, mark: "error" | "success" = "error") =>
      void present({ title, body: "B", mark, beside: "works", choices: [{ id: "ok", label: "OK" }] });
    const note = () => {
      for (const title of document.querySelectorAll("h2")) {
        const { top, bottom } = title.closest("section")!.getBoundingClientRect();
        log.push(`${title.textContent} ${top + bottom === innerHeight ? "in front" : "aside"}`);
      }
    };
    const now = performance.now.bind(performance);
    tell("old");
    performance.now = () => now() + 10_000;
    tell("new");
    tell("recorded", "success");
    note();
    tellInFront(true);
    tell("late");
    note();
    tellInFront(false);
    note();
    performance.now = () => now() + 20_000;
    tellInFront(true);
    note();
    return log;
  });
  expect(seen).toEqual([
    ...["old aside", "new aside", "recorded aside"],
    ...["AI hidden", "new in front", "late in front"],
    ...["new aside", "late aside"],
  ]);
});

describe("a flyout that can be pinned", () => {
  const box = async () => {
    const { x, y } = (await source.page.locator("#menu").boundingBox()) ?? {};
    return [x, y];
  };
  const menu = () => source.page.locator("#menu");
  const pin = () => source.page.locator("#menu .pin").click();

  beforeEach(async () => {
    await source.page.evaluate(async () => {
      const { element } =
        await load<typeof import("../../src/renderer/src/ui/element.ts")>("/src/ui/element.ts");
      const { createFlyout } =
        await load<typeof import("../../src/renderer/src/ui/flyout.ts")>("/src/ui/flyout.ts");
      const head = element("div", { style: "height: 44px" });
      const panel = element("div", { id: "menu", style: "width: 300px; height: 200px" }, head);
      const opener = element("button", {
        id: "open",
        style: "position: fixed; left: 20px; top: 500px; width: 60px; height: 40px",
      });
      const flyout = createFlyout({
        panel,
        opener: "#open",
        pin: { head, name: "toolbar.shape", unpinned: "returns" },
      });
      opener.addEventListener("click", () => flyout.toggle(opener));
      document.body.append(opener);
    });
    await source.page.locator("#open").click();
  });

  it("opens above its button inside the window and closes on a press elsewhere", async () => {
    expect(await box()).toEqual([8, 292]);
    await source.page.mouse.click(100, 350);
    expect(await menu().isVisible()).toBe(true);
    await source.page.mouse.click(800, 100);
    expect(await menu().isVisible()).toBe(false);
    await source.page.locator("#open").click();
    await source.page.locator("#open").click();
    expect(await menu().isVisible()).toBe(false);
  });

  it("follows the finger that took it, not a second one, and stays inside the window", async () => {
    await pin();
    await touch("touchStart", [100, 310]);
    await touch("touchStart", [100, 310], [200, 310]);
    await touch("touchMove", [150, 300], [600, 100]);
    await expect.poll(box).toEqual([58, 282]);
    await touch("touchMove", [990, 300], [600, 100]);
    await expect.poll(box).toEqual([700, 282]);
    await touch("touchCancel");
    await touch("touchStart", [800, 500]);
    await touch("touchEnd");
    await expect.poll(box).toEqual([700, 282]);
  });

  it("stays while pinned, closes when told and goes back above its button without the pin", async () => {
    await pin();
    await source.page.mouse.move(100, 310);
    await source.page.mouse.down();
    await source.page.mouse.move(300, 110);
    await source.page.mouse.up();
    await source.page.mouse.click(800, 500);
    await source.page.keyboard.press("Escape");
    await source.page.locator("#open").click();
    expect(await box()).toEqual([208, 92]);
    await pin();
    expect(await box()).toEqual([8, 292]);
    await source.page.keyboard.press("Escape");
    expect(await menu().isVisible()).toBe(false);
  });
});

it("closes one thing for each Escape, and leaves the key to a text being edited", async () => {
  await source.page.evaluate(async () => {
    const { holdEscape } =
      await load<typeof import("../../src/renderer/src/ui/escape.ts")>("/src/ui/escape.ts");
    for (const layer of ["dialog", "curtain", "popup", "prompt", "panel"] as const) {
      const release = holdEscape(layer, () => {
        document.body.dataset.closed = `${document.body.dataset.closed ?? ""}${layer} `;
        release();
      });
    }
    const field = document.createElement("textarea");
    field.id = "page-text-edit";
    field.addEventListener("keydown", () => field.remove());
    document.body.append(field);
    field.focus();
  });
  const press = () => source.page.keyboard.press("Escape");
  await press();
  await press();
  expect(await noted("closed")).toBe("prompt ");
  for (let i = 0; i < 4; i++) await press();
  expect(await noted("closed")).toBe("prompt popup dialog panel curtain ");
});

it("opens the languages where there is room, reports the choice and leaves with its button", async () => {
  await source.page.evaluate(async () => {
    const { createLanguagePicker } =
      await load<typeof import("../../src/renderer/src/ui/languagePicker.ts")>("/src/ui/languagePicker.ts");
    const picker = createLanguagePicker("FR", {
      onChange: (code) => {
        document.body.dataset.chosen = `${document.body.dataset.chosen ?? ""}${code} `;
      },
    });
    picker.root.style.cssText = "position: fixed; left: 900px; top: 540px";
    document.body.append(picker.root);
    picker.value = "de";
  });
  const trigger = source.page.locator(".lang-picker-trigger");
  const list = source.page.locator(".lang-picker-flyout");
  expect(await trigger.textContent()).toBe("Deutsch");
  await trigger.click();
  const { x, y, width, height } = (await list.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  expect([x + width, Math.round(y + height)]).toEqual([992, 536]);
  await source.page.locator("[data-code='fr']").click();
  expect([await trigger.textContent(), await list.isVisible(), await noted("chosen")]).toEqual([
    "Français",
    false,
    "fr ",
  ]);
  await trigger.click();
  expect(await list.isVisible()).toBe(true);
  await source.page.evaluate(() => document.querySelector(".lang-picker")?.setAttribute("hidden", ""));
  await expect.poll(() => list.count()).toBe(0);
});

it("flies a page into its place once, and only the last of two", async () => {
  const landed = await source.page.evaluate(async () => {
    const { createPageCollect } =
      await load<typeof import("../../src/renderer/src/ui/pageCollect.ts")>("/src/ui/pageCollect.ts");
    const collect = createPageCollect(document.body);
    const shows = () => document.querySelector("canvas")?.checkVisibility();
    const picture = new OffscreenCanvas(100, 60);
    const page = { x: 0, y: 0, w: 800, h: 480 };
    const place = { x: 900, y: 500, w: 60, h: 36 };
    const log: unknown[] = [];
    collect.fly(picture, page, { ...place, h: 1 }, () => log.push("nowhere", shows()));
    collect.fly(picture, page, place, () => log.push("first"));
    await new Promise((done) => {
      // The first one has just painted its first frame.
      requestAnimationFrame(() => collect.fly(picture, page, place, () => done(log.push("second", shows()))));
    });
    collect.cancel();
    return [...log, shows()];
  });
  expect(landed).toEqual(["nowhere", false, "second", true, false]);
});

it("gives the page the language's direction and fills what names its text", async () => {
  const seen = await source.page.evaluate(async () => {
    const { applyTexts, setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    const root = document.documentElement;
    const directions: string[] = [];
    for (const code of ["ar", "zht", "en"]) {
      await setLanguage(code);
      directions.push(`${root.lang} ${root.dir}`);
    }
    document.body.dataset.text = "common.no";
    document.body.innerHTML =
      '<p data-text="common.ok"></p><p data-text="">own</p><input data-text="menu.save">';
    applyTexts(document.body);
    return [...directions, document.body.textContent, document.querySelector("input")?.placeholder];
  });
  expect(seen).toEqual(["ar rtl", "zh-TW ltr", "en ltr", "OKown", "Save"]);
});
