import type { Page } from "playwright-core";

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

    /** Presses the visible button of a command. */
    press: (command: string) =>
      page.locator(`[data-command=${command}]:not([inert] *):visible`).first().click(),

    /** Answers the question on the screen with its button of that number. */
    async answer(choice: number): Promise<void> {
      await page.locator("#prompt-backdrop button").nth(choice).click();
    },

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
