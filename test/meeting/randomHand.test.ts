/*
 * Plays a random hand on a meeting with two boards, backed by local chat sites and a relay, and
 * then checks that the program is still sound. The order counts: the hand leaves what it opened, a
 * board writes, and the program quits before its stored session is read. The program then starts
 * again and brings the meeting back. After its second end the stored stroke counts must be the
 * same as after the first.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { BoardFile } from "../../src/renderer/src/storage/boardFile/format.ts";
import { chatOptions } from "../ai/aiProgram.ts";
import { startChatSites } from "../ai/chatSites.ts";
import { startRelay } from "../phones/relay.ts";
import type { Folders } from "../support/program.ts";
import { useRandomHand } from "../support/randomHand.ts";
import { joinMeeting, keys, startMeeting } from "./meeting.ts";

/** How many strokes each written page of the stored meeting has. */
function storedStrokes({ userData }: Folders): number[] {
  // The session file holds the board as a JSON string within JSON, so it is parsed twice.
  const { json } = JSON.parse(readFileSync(join(userData, "meeting-session.json"), "utf8"));
  const { Pages }: BoardFile = JSON.parse(json);
  // Pages without ink fall out, so counts of 4, 0 and 2 become [4, 2].
  return Pages.map(({ Strokes }) => Strokes.length).filter((count) => count > 0);
}

// With HAND_STEPS set the limit is 0, which Vitest takes as none; otherwise the test has five
// minutes.
test("whatever a hand does, nothing fails or sticks, the program ends and the meeting comes back", {
  timeout: process.env.HAND_STEPS ? 0 : 300_000,
}, async () => {
  const [sites, relay] = await Promise.all([startChatSites(), startRelay()]);
  onTestFinished(sites.close);
  onTestFinished(() => relay.close());
  const config = { Language: "en", ShareMode: "cloud", CloudShareBaseUrl: relay.url };
  const meeting = await startMeeting(
    [{ position: 1 }, { position: 2 }],
    chatOptions(sites, {
      display: { width: 1280, height: 720 },
      prepare: ({ userData }) => writeFileSync(join(userData, "config.json"), JSON.stringify(config)),
    }),
  );
  const { program, page, boards } = meeting;

  const hand = await useRandomHand(program, {
    pages: /meeting\.html/,
    avoid: "[data-action=exit]",
    waysOut: ".qr-card button, #post-edit [data-tool=done]",
    boards: { count: 2, controls: boards },
    events: {
      "cut the relay's hub": async () => relay.dropHub(),
      async "circle a region"() {
        await boards.press(0, keys.ai);
        await meeting.swipe(0, [0.3, 0.3], [0.5, 0.3], [0.5, 0.6], [0.3, 0.3]);
      },
    },
  });
  await hand.play(100);
  await hand.leaveTo("[data-action=new-page]");

  // The boards still write, once a late message about something that the hand began is out of the way.
  await Promise.all([boards.plug(0), boards.plug(1)]);
  await page.locator("[data-action=new-page]").dispatchEvent("click");
  // Every poll presses Escape and draws anew, so a stroke swallowed by something still open
  // doesn't decide the test.
  async function written() {
    await page.keyboard.press("Escape");
    await meeting.write(0, [0.3, 0.5], [0.6, 0.5]);
    return (await meeting.ink()).area;
  }
  await expect.poll(written, { timeout: 60_000 }).toBeGreaterThan(0);
  await hand.quit();
  const strokes = storedStrokes(program.folders);
  expect(strokes).not.toEqual([]);

  const again = await joinMeeting(await program.startAgain(), false);
  await again.page.click("[data-choice=yes]");
  await expect.poll(async () => (await again.ink()).area).toBeGreaterThan(0);
  await again.program.quit();
  expect(storedStrokes(program.folders)).toEqual(strokes);
});
