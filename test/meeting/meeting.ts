// A meeting with writing boards, for whole-program tests.
//
//   const meeting = await startMeeting([{ position: 5 }]);   // in English; `meeting.program.stop()` ends it
//   await meeting.write(0, [0.2, 0.5], [0.4, 0.5]);          // also `wipe` and `swipe`
//   await meeting.press("new-page");                         // a button of the toolbar or of its menu
//   await expect.poll(meeting.status).toBe("Recording · History page [1/2]");

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { BoardControls } from "../boards/hid.ts";
import { startWithBoards } from "../boards/program.ts";
import type { BoardTraits } from "../boards/simulatedBoard.ts";
import type { Program, ProgramOptions } from "../support/program.ts";

export type Place = [x: number, y: number];
export const line = (...places: Place[]) => places.map(([x, y]) => ({ x, y }));

/** Contact sizes in 0.1 mm. */
export const sizes = { pen: 8, finger: 50, eraser: 150 };
export const keys = { clear: 1, desktop: 2, newPage: 3, color: 4, prev: 7, next: 8, ai: 9 };

export async function startMeeting(traits: Partial<BoardTraits>[], options: ProgramOptions = {}) {
  const { program } = await startWithBoards(
    traits.map((own, index) => ({ path: `/dev/hidraw${index + 1}`, ...own })),
    {
      edition: "meeting",
      ...options,
      prepare(folders) {
        writeFileSync(join(folders.userData, "config.json"), JSON.stringify({ Language: "en" }));
        return options.prepare?.(folders);
      },
    },
  );
  return joinMeeting(program, traits.length > 0);
}

export type Meeting = Awaited<ReturnType<typeof joinMeeting>>;

/** For a program that runs already, as after `startAgain`. */
export async function joinMeeting(program: Program, withBoards = true) {
  const page = await program.board();
  const boards = program.controls<BoardControls>();
  if (withBoards) await page.locator(".board-glass").first().waitFor();

  const touch =
    (size: number) =>
    async (board: number, ...places: Place[]) => {
      await boards.draw(board, { line: line(...places), size, speed: 1 });
    };

  return {
    program,
    page,
    boards,
    write: touch(sizes.pen),
    swipe: touch(sizes.finger),
    wipe: touch(sizes.eraser),

    async press(action: string) {
      const button = page.locator(`[data-action=${action}]`);
      if (!(await button.isVisible())) await page.click("#more-button");
      await button.click();
    },

    status: async () =>
      `${await page.textContent("#status-label")} ${await page.textContent("#status-page")}`,

    /** The finished ink in a part of the canvas, in its pixels: the box around it, and how much it covers. */
    ink: (x = 0, y = 0, w = 0, h = 0) =>
      page.evaluate(
        ([x, y, w, h]) => {
          const canvas = document.querySelector<HTMLCanvasElement>("#dry")!;
          const { data, width } = canvas
            .getContext("2d")!
            .getImageData(x, y, w || canvas.width - x, h || canvas.height - y);
          const box = { left: 1e6, right: -1, top: 1e6, bottom: -1, area: 0 };
          for (let at = 0; at < data.length / 4; at++) {
            const alpha = data[4 * at + 3]!;
            box.area += alpha / 255;
            if (alpha < 128) continue;
            box.left = Math.min(box.left, x + (at % width));
            box.right = Math.max(box.right, x + (at % width));
            box.top = Math.min(box.top, y + Math.floor(at / width));
            box.bottom = Math.max(box.bottom, y + Math.floor(at / width));
          }
          return box;
        },
        [x, y, w, h] as const,
      ),
  };
}
