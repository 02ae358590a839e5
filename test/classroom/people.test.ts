import { join } from "node:path";
import { expect, test } from "vitest";
import { contentRect } from "../../src/renderer/src/writingBoards/layout.ts";
import { storedPages, usePeople } from "../boards/people.ts";
import { startWithBoards } from "../boards/program.ts";

const keys = { zoom: 0, red: 5, prev: 7, next: 8, lock: 14 };

test("three people at two boards lose nothing while keys, menus and pulled boards come in between", {
  timeout: process.env.PEOPLE_ROUNDS ? 0 : 300_000,
}, async () => {
  const positions = [1, 2];
  const { program, boards } = await startWithBoards(
    positions.map((position) => ({ path: `/dev/hidraw${position}`, position })),
    { display: { width: 1280, height: 720 } },
  );
  const page = await program.board();
  await page.locator("#hid-chrome").waitFor();
  // Not clicked, which would wait for a page that stands still.
  const press = (command: string) => page.locator(`[data-command=${command}]`).first().dispatchEvent("click");
  const people = await usePeople(page, boards, {
    places: [0, 0, 1],
    pen: 30,
    palm: 600,
    rectOf: (board, { width, height }) => contentRect(positions[board]!, 1600, 900, width, height)!,
    events: {
      zoom: () => boards.press(1, keys.zoom),
      colour: () => boards.press(0, keys.red),
      async "the menu opens"() {
        await press("menu");
        await page.keyboard.press("Escape");
      },
    },
    // The pens that are down write on only when the first page is back.
    interruptions: {
      "previous page": () => boards.press(0, keys.prev),
      "next page": () => boards.press(1, keys.next),
      "new page": () => press("newPage"),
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
});
