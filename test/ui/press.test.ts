import type { CDPSession, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { type Place, useHands } from "../support/hands.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { startProgram } from "../support/program.ts";

/** Fingers of one screen: a start or move names all that are down, by their places, an end the ones that lift. */
const useFingers =
  (devices: CDPSession) =>
  (type: "touchStart" | "touchMove" | "touchEnd", ...fingers: (Place | undefined)[]) =>
    devices.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: fingers.flatMap((place, id) => (place ? [{ x: place[0], y: place[1], id }] : [])),
    });

type Touch = ReturnType<typeof useFingers>;

describe("a press", () => {
  let source: SourcePage;
  let page: Page;
  let touch: Touch;
  const places = { button: [150, 120], switch: [150, 220], list: [150, 420], field: [500, 120] } as const;
  const resting: Place = [800, 500];

  beforeAll(async () => {
    source = await openSourcePage({ width: 1000, height: 600, hasTouch: true });
    page = source.page;
    touch = useFingers(await page.context().newCDPSession(page));
  });
  beforeEach(async () => {
    await page.goto(`${source.origin}/empty`);
    await page.evaluate(async () => {
      await load("/src/ui/press.ts");
      document.body.innerHTML = `
        <style>body > * { position: fixed; left: 100px; width: 200px }</style>
        <button id="button" style="top: 100px; height: 40px">Press</button>
        <label style="top: 200px; height: 40px"><input id="switch" type="checkbox"><span> Switch</span></label>
        <div style="top: 300px; height: 200px; overflow-y: scroll">
          <button id="list" style="height: 3000px; width: 100%">Long</button></div>
        <input id="field" style="top: 100px; left: 400px; height: 40px">`;
      const log = (text: string) => {
        document.body.dataset.log = `${document.body.dataset.log ?? ""}${text} `;
      };
      for (const id of ["button", "list"]) {
        document.getElementById(id)!.addEventListener("click", () => log(id));
      }
      document.getElementById("switch")!.addEventListener("change", ({ target }) => {
        log(String((target as HTMLInputElement).checked));
      });
      document.getElementById("field")!.addEventListener("change", () => log("typed"));
    });
  });
  afterAll(() => source.close());

  /** What was pressed, once no further click can come. */
  const pressed = async () => {
    await page.waitForTimeout(100);
    return page.evaluate(() => (document.body.dataset.log ?? "").trim());
  };

  const devices: Record<string, (place: Place) => Promise<unknown>> = {
    mouse: (place) => page.mouse.click(...place),
    pen: async (place) => (await useHands(page)).pen(place),
    finger: (place) => page.touchscreen.tap(...place),
    async "second finger"(place) {
      await touch("touchStart", resting);
      await touch("touchStart", resting, place);
      await touch("touchEnd", undefined, place);
      await touch("touchEnd", resting);
    },
  };

  it.each(Object.keys(devices))("by %s acts once, on a button and on a switch", async (device) => {
    await devices[device]!(places.button);
    expect(await pressed()).toBe("button");
    await devices[device]!(places.switch);
    expect(await pressed()).toBe("button true");
    // The key presses what has the focus, and is not taken for the click that a finger left behind.
    await page.locator("#button").press("Enter");
    await page.evaluate(() => document.getElementById("button")!.click());
    expect(await pressed()).toBe("button true button button");
  });

  it("by each of two hands counts, whichever lifts first", async () => {
    await touch("touchStart", places.button);
    await touch("touchStart", places.button, places.switch);
    await touch("touchEnd", undefined, places.switch);
    await touch("touchEnd", places.button);
    expect(await pressed()).toBe("true button");
  });

  it("that slides off the button, or finds it disabled, does nothing", async () => {
    const [x, y] = places.button;
    await touch("touchStart", [x, y + 15]);
    await touch("touchMove", [x, y + 25]);
    await touch("touchEnd");
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x, y + 60);
    await page.mouse.up();
    await page.evaluate(() => document.getElementById("button")!.toggleAttribute("disabled"));
    await devices["second finger"]!(places.button);
    expect(await pressed()).toBe("");
  });

  it("that slides from a switch onto its label counts", async () => {
    const { x, y, width, height } = (await page.locator("#switch").boundingBox())!;
    await touch("touchStart", [x + width - 2, y + height / 2]);
    await touch("touchMove", [x + width + 8, y + height / 2]);
    await touch("touchEnd");
    expect(await pressed()).toBe("true");
  });

  it("of a finger beside the button, which the browser takes for one there, counts", async () => {
    const [x, y] = places.button;
    await devices.finger!([x, y + 23]);
    expect(await pressed()).toBe("button");
  });

  it("by two fingers on one button is one press, and a mouse that is down elsewhere keeps its own", async () => {
    const [x, y] = places.button;
    await touch("touchStart", places.button);
    await touch("touchStart", places.button, [x + 40, y]);
    await touch("touchEnd", undefined, [x + 40, y]);
    await touch("touchEnd", places.button);
    expect(await pressed()).toBe("button");
    await page.mouse.move(...places.switch);
    await page.mouse.down();
    await devices.finger!(places.button);
    await page.mouse.up();
    expect(await pressed()).toBe("button button true");
  });

  it("that removes the button leaves what lay under it alone", async () => {
    await page.evaluate(() => {
      const cover = document.createElement("button");
      cover.style.cssText = "top: 100px; left: 400px; height: 40px";
      cover.addEventListener("click", () => cover.remove());
      document.body.append(cover);
    });
    await devices.finger!(places.field);
    await pressed();
    expect(await page.evaluate(() => document.activeElement?.id)).toBe("");
  });

  it("that removes the button takes the second tap of a double tap along, unless another button lies there", async () => {
    await page.evaluate(() => {
      const [board, step] = [document.createElement("div"), document.createElement("button")];
      board.style.cssText = "inset: 0";
      step.style.cssText = "top: 100px; height: 40px";
      step.textContent = "2";
      const log = (text: string) => {
        document.body.dataset.log = `${document.body.dataset.log ?? ""}${text} `;
      };
      board.addEventListener("pointerdown", () => log("board"));
      board.addEventListener("click", () => log("click"));
      // Redrawn at each press, as a list is.
      const count = ({ currentTarget }: Event) => {
        const old = currentTarget as HTMLElement;
        log(old.textContent!);
        const next = old.cloneNode() as HTMLElement;
        next.textContent = String(Number(old.textContent) - 1);
        next.addEventListener("click", count);
        if (old.textContent !== "0") return old.replaceWith(next);
        old.remove();
        document.getElementById("field")!.focus();
      };
      step.addEventListener("click", count);
      document.body.append(board, step);
    });
    for (let tap = 0; tap < 4; tap++) await devices.finger!(places.button);
    expect(await pressed()).toBe("2 1 0");
    expect(await page.evaluate(() => document.activeElement?.id)).toBe("field");
    await page.waitForTimeout(250);
    await devices.mouse!(places.button);
    expect(await pressed()).toBe("2 1 0 board click");
  });

  it("comes after what was typed is taken over", async () => {
    await devices.finger!(places.field);
    await page.keyboard.type("1");
    await devices.finger!(places.button);
    expect(await pressed()).toBe("typed button");
  });

  it("of a finger that scrolls a list, or halts it, presses nothing there", async () => {
    const [x, y] = places.list;
    await touch("touchStart", [x, y]);
    for (let step = 1; step < 8; step++) await touch("touchMove", [x, y - 10 * step]);
    await touch("touchEnd");
    await page.evaluate(() => {
      const list = document.querySelector("div")!;
      const roll = () => {
        list.scrollTop += 2;
        if (!document.body.dataset.still) requestAnimationFrame(roll);
      };
      roll();
      return new Promise((done) => list.addEventListener("scroll", done, { once: true }));
    });
    await devices.finger!(places.list);
    expect(await pressed()).toBe("");
    await page.evaluate(() => {
      document.body.dataset.still = "yes";
    });
    await page.waitForTimeout(200);
    await devices.finger!(places.list);
    expect(await pressed()).toBe("list");
  });
});

describe("while one finger is down", () => {
  /** Moves the first finger on, and taps with a second one. */
  async function twoFingers(page: Page) {
    const touch = useFingers(await page.context().newCDPSession(page));
    const first: [number, number] = [300, 300];
    await touch("touchStart", first);
    return {
      async tap(selector: string) {
        const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
        const second: Place = [x + width / 2, y + height / 2];
        first[0] += 20;
        await touch("touchMove", first);
        await touch("touchStart", first, second);
        await touch("touchEnd", undefined, second);
      },
      lift: () => touch("touchEnd"),
    };
  }

  it("a second one uses the classroom's menus, tools and dialogs, and the line goes on", async () => {
    const program = await startProgram();
    const { page, ink } = await useHands(await program.board());
    const shows = (selector: string) => expect.poll(() => page.locator(selector).isVisible());
    const { tap, lift } = await twoFingers(page);

    await tap("#toolbar [data-command=more]");
    await tap("[data-command=timer]");
    await tap(".timer-step[data-place=minute1] >> nth=0");
    await tap(".timer-start");
    await expect.poll(() => page.locator(".timer-digit").allInnerTexts()).toContain("5");
    await tap("#timer-flyout header .icon-button");
    await shows("#timer-flyout").toBe(false);

    await tap("#toolbar [data-command=more]");
    await tap("[data-command=curtain]");
    await shows(".curtain-sheet").toBe(true);
    await tap(".curtain-sheet [data-icon=dismiss]");

    await tap("#toolbar [data-command=menu]");
    await tap("[data-command=softwareSettings]");
    await shows("#settings-panel").toBe(true);
    await tap("#settings-panel .choice label >> nth=1");
    expect(await page.locator("#settings-panel .choice input").nth(1).isChecked()).toBe(true);
    await tap("#settings-panel .dialog-foot .primary");
    await shows("#settings-panel").toBe(false);

    await lift();
    await expect.poll(async () => [await ink(310, 300), await ink(480, 300)]).toEqual(["#ffffff", "#ffffff"]);
  });

  it("a second one uses the meeting's toolbar, menu and sheets", async () => {
    const program = await startProgram({ edition: "meeting" });
    const page = await program.board();
    const { tap, lift } = await twoFingers(page);
    await tap("#more-button");
    await tap("#about-button");
    await expect.poll(() => page.locator("#sheet").isVisible()).toBe(true);
    await tap("#sheet-close");
    await expect.poll(() => page.locator("#sheet").isVisible()).toBe(false);
    await lift();
  });
});
