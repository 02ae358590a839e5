import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { uploadCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import { contentRect } from "../../src/renderer/src/writingBoards/layout.ts";
import { bridgeOf } from "../ai/aiProgram.ts";
import { storedPages, usePeople } from "../boards/people.ts";
import { startWithBoards } from "../boards/program.ts";
import { blackPng, statusOf } from "../phones/wire.ts";

const keys = { zoom: 0, red: 5, prev: 7, next: 8, lock: 14 };

test.each([
  { places: [0, 0, 1], SubBoardSinglePoint: false },
  { places: [0, 1], SubBoardSinglePoint: true },
])(
  "people who write and wipe at two boards and the screen lose nothing while the view, menus, photos and boards come and go, with %j",
  {
    timeout: process.env.PEOPLE_ROUNDS ? 0 : 300_000,
  },
  async ({ places, ...config }) => {
    const positions = [1, 2];
    const { program, boards } = await startWithBoards(
      positions.map((position) => ({ path: `/dev/hidraw${position}`, position })),
      {
        display: { width: 1280, height: 720 },
        prepare: ({ userData }) => writeFileSync(join(userData, "config.json"), JSON.stringify(config)),
      },
    );
    const page = await program.board();
    await page.locator("#hid-chrome").waitFor();
    // Not clicked, which would wait for a page that stands still.
    const press = (command: string) =>
      page.locator(`[data-command=${command}]`).first().dispatchEvent("click");
    /** The pens that are down write on only when the first page is back, which the next one that lands sees to. */
    const turn = (act: () => Promise<unknown>) => async () => {
      await act();
      await bridgeOf(page).loadConfig();
      await page.locator("#page-label", { hasText: /^1 / }).waitFor();
    };
    const people = await usePeople(page, boards, {
      places,
      pen: 30,
      palm: 600,
      rectOf: (board, { width, height }) => contentRect(positions[board]!, 1600, 900, width, height)!,
      atScreen: true,
      events: {
        "zoom on the left": () => boards.press(0, keys.zoom),
        "zoom on the right": () => boards.press(1, keys.zoom),
        /** A computer without a network makes no link. */
        async "a photo"() {
          const link = await bridgeOf(page).uploadStart(uploadCopy());
          const body = new Blob([Uint8Array.from(blackPng(20, 20))]);
          const headers = { "Content-Type": "image/png" };
          if (link.ok) await statusOf(link.url, { method: "POST", headers, body });
        },
        colour: () => boards.press(0, keys.red),
        async "the menu opens"() {
          await press("menu");
          await page.keyboard.press("Escape");
        },
      },
      interruptions: {
        "previous page": turn(() => boards.press(0, keys.prev)),
        "next page": turn(() => boards.press(1, keys.next)),
        "new page": turn(() => press("newPage")),
        async "the boards are locked"() {
          await boards.press(0, keys.lock);
          await boards.press(0, keys.lock);
        },
      },
    });
    await people.write();
    await program.quit();
    const [first] = storedPages(join(program.folders.userData, "classroom-session.json"));
    expect(people.faults([first!])).toEqual([]);
  },
);
