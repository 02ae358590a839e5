import { join } from "node:path";
import { expect, test } from "vitest";
import { meetingWritingRect } from "../../src/renderer/src/meeting/panes/glassPanes.ts";
import { storedPages, usePeople } from "../boards/people.ts";
import { keys, sizes, startMeeting } from "./meeting.ts";

test("people who write and wipe at two boards lose nothing while keys, sheets and pulled boards come in between", {
  timeout: process.env.PEOPLE_ROUNDS ? 0 : 300_000,
}, async () => {
  const { program, page, boards } = await startMeeting([{ position: 1 }, { position: 2 }], {
    display: { width: 1280, height: 720 },
  });
  const cards = [1, 2].map((position) => ({ position, widthMm: 1600, heightMm: 900 }));
  // Not clicked, which would wait for a page that stands still.
  const press = (button: string) => page.locator(button).dispatchEvent("click");
  const snip = page.locator("#explain-snip");
  const sheet = page.locator("#sheet");
  const people = await usePeople(page, boards, {
    places: [0, 0, 1],
    pen: sizes.pen,
    palm: sizes.eraser,
    rectOf: (board, size) => meetingWritingRect(cards, cards[board]!, size)!,
    events: {
      "previous page": () => boards.press(0, keys.prev),
      "next page": () => boards.press(1, keys.next),
      "new page": () => boards.press(0, keys.newPage),
      colour: () => boards.press(1, keys.color),
    },
    interruptions: {
      async "a sheet opens"() {
        await press("[data-action=settings]");
        await sheet.waitFor();
        await page.keyboard.press("Escape");
        await sheet.waitFor({ state: "hidden" });
      },
      async "somebody edits"() {
        await press("[data-action=edit]");
        await press("[data-tool=done]");
      },
      async "the AI key"() {
        await boards.press(0, keys.ai);
        await snip.waitFor();
        await page.keyboard.press("Escape");
        await snip.waitFor({ state: "hidden" });
      },
    },
  });
  await people.write();
  await program.quit();
  expect(people.faults(storedPages(join(program.folders.userData, "meeting-session.json")))).toEqual([]);
});
