import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { chatOptions } from "../ai/aiProgram.ts";
import { startChatSites } from "../ai/chatSites.ts";
import { startRelay } from "../phones/relay.ts";
import { useRandomHand } from "../support/randomHand.ts";
import { joinMeeting, keys, startMeeting } from "./meeting.ts";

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
      online: false,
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
  await hand.play(150);
  await hand.leaveTo("[data-action=new-page]");

  // The boards still write.
  await Promise.all([boards.plug(0), boards.plug(1)]);
  const before = await meeting.ink();
  await expect
    .poll(async () => {
      // The notice of a PDF that the hand asked for may come only now.
      await page.keyboard.press("Escape");
      await meeting.write(0, [0.3, 0.5], [0.6, 0.5]);
      // Answered after the stroke's last report.
      await page.evaluate(() => window.api?.loadConfig());
      return meeting.ink();
    })
    .not.toEqual(before);
  const shown = await meeting.ink();
  await hand.quit();

  const again = await joinMeeting(await program.startAgain(), false);
  await again.page.click("[data-choice=yes]");
  await expect.poll(again.ink).toEqual({ ...shown, area: expect.closeTo(shown.area, -1) });
});
