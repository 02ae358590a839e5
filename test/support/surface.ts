import type { JSHandle, Page } from "playwright-core";
import type { Tool } from "../../src/renderer/src/classroom/commands.ts";
import type { BoardSettings } from "../../src/renderer/src/classroom/settings.ts";
import type { Surface } from "../../src/renderer/src/classroom/surface.ts";

export interface ShownSurface extends Surface {
  settings: BoardSettings;
  use(tool: Tool): void;
}

/** Loads a source page anew and puts the classroom's board on it, without the panels around it. */
export async function showSurface(page: Page): Promise<JSHandle<ShownSurface>> {
  await page.reload();
  return page.evaluateHandle(async () => {
    const { createSurface } =
      await load<typeof import("../../src/renderer/src/classroom/surface.ts")>("/src/classroom/surface.ts");
    const { createSettings } = await load<typeof import("../../src/renderer/src/classroom/settings.ts")>(
      "/src/classroom/settings.ts",
    );
    const { setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    for (const sheet of ["ui/theme.css", "classroom/classroom.css"]) await load(`/src/${sheet}`);
    const html = await (await fetch("/classroom.html")).text();
    document.body.append(...new DOMParser().parseFromString(html, "text/html").querySelectorAll("canvas"));

    const settings = createSettings();
    await setLanguage(settings.language);
    let tool: Tool = "pen";
    const board = createSurface({
      settings,
      tool: () => tool,
      takers: {},
      onPress() {},
      beforePaint() {},
      onRescale() {},
    });
    board.selection.apply();
    board.resize();
    return {
      ...board,
      settings,
      use(next: Tool) {
        tool = next;
      },
    };
  });
}

/** Undoes everything and answers how many steps that took. */
export function undoAll(board: JSHandle<ShownSurface>): Promise<number> {
  return board.evaluate(({ doc, history }) => {
    let steps = 0;
    while (history.undo(doc)) steps++;
    return steps;
  });
}

/** Whether light ink shows at the spot in the frame that comes next. */
export async function inkAt(page: Page, x: number, y: number): Promise<boolean> {
  const png = await page.screenshot({ clip: { x: x - 4, y: y - 4, width: 8, height: 8 } });
  return page.evaluate(async (data) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
    const surface = new OffscreenCanvas(8, 8).getContext("2d")!;
    surface.drawImage(picture, 0, 0);
    return surface.getImageData(0, 0, 8, 8).data.some((value, index) => index % 4 === 0 && value > 100);
  }, png.toString("base64"));
}
