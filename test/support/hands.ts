import type { Locator, Page } from "playwright-core";

export type Place = readonly [x: number, y: number];

/** The places on the way, so many dip apart, as a hand passes them. */
export function along(way: readonly Place[], gap = 16): Place[] {
  return way.flatMap((to, index) => {
    const from = way[index - 1] ?? to;
    const steps = Math.max(1, Math.round(Math.hypot(to[0] - from[0], to[1] - from[1]) / gap));
    return Array.from({ length: steps }, (_, step): Place => {
      const share = (step + 1) / steps;
      return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
    });
  });
}

export type Hands = Awaited<ReturnType<typeof useHands>>;

/** What a teacher does on the classroom board, and sees there. */
export async function useHands(page: Page) {
  const devices = await page.context().newCDPSession(page);

  const penEvent = (type: "mousePressed" | "mouseMoved" | "mouseReleased", [x, y]: Place) =>
    devices.send("Input.dispatchMouseEvent", {
      type,
      x,
      y,
      button: "left",
      buttons: type === "mouseReleased" ? 0 : 1,
      clickCount: 1,
      force: 0.5,
      pointerType: "pen",
    });

  const button = (command: string) =>
    page.locator(`[data-command=${command}]:not([inert] *):visible`).first();

  /** The page has the host's word on a question or dialog that has just closed: who asks later is answered later. */
  const hostAnswered = () => page.evaluate(() => window.api?.sessionExists());

  /** The page may be gone before it has confirmed a click that ends the program. */
  async function clickLast(target: Locator, then?: () => Promise<unknown>): Promise<void> {
    await target.waitFor();
    try {
      await target.click();
      await then?.();
    } catch (error) {
      if (!String(error).includes("has been closed")) throw error;
    }
  }

  return {
    page,

    async mouse(...way: Place[]): Promise<void> {
      const places = along(way);
      await page.mouse.move(...places[0]!);
      await page.mouse.down();
      for (const place of places) await page.mouse.move(...place);
      await page.mouse.up();
    },

    async pen(...way: Place[]): Promise<void> {
      const places = along(way);
      await penEvent("mousePressed", places[0]!);
      for (const place of places) await penEvent("mouseMoved", place);
      await penEvent("mouseReleased", places.at(-1)!);
    },

    /** A finger, or the whole hand by its radius in dip. */
    async touch(way: readonly Place[], radius = 1): Promise<void> {
      const at = ([x, y]: Place) => [{ x, y, radiusX: radius, radiusY: radius }];
      await devices.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: at(way[0]!) });
      for (const place of way.slice(1)) {
        await devices.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: at(place) });
      }
      await devices.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
    },

    /** The taps bear their times, so they belong together however late they arrive. */
    async doubleTap([x, y]: Place): Promise<void> {
      const began = Date.now() / 1000;
      for (const [index, type] of (["touchStart", "touchEnd", "touchStart", "touchEnd"] as const).entries()) {
        const touchPoints = type === "touchStart" ? [{ x, y }] : [];
        await devices.send("Input.dispatchTouchEvent", {
          type,
          touchPoints,
          timestamp: began + index * 0.06,
        });
      }
    },

    /** Presses the visible button of a command. */
    press: (command: string) => button(command).click(),

    /** Ends the program by its menu. */
    async exit(): Promise<void> {
      await button("menu").click();
      await clickLast(button("exit"));
    },

    /** Answers the question on the screen with its button of that number, until the page has taken the answer. */
    answer: (choice: number) => clickLast(page.locator("#prompt-backdrop button").nth(choice), hostAnswered),

    hostAnswered,

    counter: () => page.locator("#page-label").innerText(),

    /** Everything on the page in view; the same page gives the same text. */
    picture: () =>
      page.evaluate(async () => {
        // What a press has changed is painted with the next frame.
        await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
        return ["hl", "texts", "dry", "texts-front"]
          .map((id) => document.querySelector<HTMLCanvasElement>(`canvas#${id}`)!.toDataURL())
          .join();
      }),

    /** The middle of every pixel that finished ink covers by half or more. */
    inked: (): Promise<Place[]> =>
      page.evaluate(async () => {
        await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
        const layer = document.querySelector<HTMLCanvasElement>("canvas#dry")!;
        const { data, width } = layer.getContext("2d")!.getImageData(0, 0, layer.width, layer.height);
        const places: Place[] = [];
        for (let index = 0; index < data.length / 4; index++) {
          if (data[4 * index + 3]! > 127)
            places.push([(index % width) + 0.5, Math.floor(index / width) + 0.5]);
        }
        return places;
      }),

    /** The colour of the ink at a place, as #rrggbb; none where there is no ink. */
    ink: (...place: Place) =>
      page.evaluate(([x, y]) => {
        const surface = document.querySelector<HTMLCanvasElement>("canvas#dry")!.getContext("2d")!;
        const [red = 0, green = 0, blue = 0, alpha = 0] = surface.getImageData(x, y, 1, 1).data;
        if (alpha < 250) return undefined;
        return `#${[red, green, blue].map((part) => part.toString(16).padStart(2, "0")).join("")}`;
      }, place),
  };
}
