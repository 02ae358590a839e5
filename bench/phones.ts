/*
 * Measures how the program serves phones in ordinary use: fifty viewers of a live page, one who
 * joins late, and thirty uploads while a board writes. The page publishes numbered strokes with
 * their time of sending, and the viewers' callbacks add delays and misplaced strokes to counters
 * they share. The live scene ends by quitting the program while its connections are open, so
 * nothing can be measured there after that. The figures of the crowd scenes come last in the list.
 */
import { setTimeout as wait } from "node:timers/promises";
import { signPageCopy, viewerCopy } from "../src/renderer/src/phones/pageCopies.ts";
import { startWithBoards } from "../test/boards/program.ts";
import { scan } from "../test/phones/phone.ts";
import { connectTo, linkOf, statusOf, watch } from "../test/phones/wire.ts";
import { useHands } from "../test/support/hands.ts";
import { startProgram } from "../test/support/program.ts";
import { until } from "../test/support/shell.ts";
import type { Figure } from "./document.ts";
import { crowdFigures } from "./phoneCrowd.ts";

const viewerCount = 50;
const strokeCount = 3000;
/**
 * Given to Buffer.concat as the total length, so a shorter photo is filled up with zeros and a
 * longer one is cut: all bodies have the same size.
 */
const uploadBytes = 8 * 2 ** 20;

/** From the meeting's page to phones on the loopback interface, 200 strokes of 40 points a second. */
async function liveFigures(): Promise<Figure[]> {
  const program = await startProgram({ edition: "meeting" });
  try {
    const page = await program.board();
    const link = linkOf(
      await page.evaluate((copy) => window.api?.liveStart("lan", "zh", copy), viewerCopy()),
    );
    const delays: number[] = [];
    let misplaced = 0;
    async function join() {
      let expected = 0;
      // The callback uses viewer, which is set only after watch has resolved. That holds because
      // strokes are published once all viewers have joined.
      const viewer = await watch(link, (event) => {
        const [, number, sentAt] = /^\{"t":"stroke","n":(\d+),"at":(\d+)/.exec(event) ?? [];
        if (!number) return;
        // expected moves on with each stroke that arrives, so one gap counts from there on: 0, 1,
        // 3, 4 gives two misplaced.
        if (Number(number) !== expected++) misplaced++;
        // Both times come from Date.now, as performance.now has its own origin in the page and in
        // this process.
        delays.push(Date.now() - Number(sentAt));
        viewer.events.length = 0;
      });
    }
    await Promise.all(Array.from({ length: viewerCount }, join));
    await page.evaluate(async (count) => {
      const p = Array.from({ length: 40 }, () => [Math.random(), Math.random()]);
      const start = performance.now();
      for (let n = 0; n < count; n++) {
        await window.api?.livePublish(JSON.stringify({ t: "stroke", n, at: Date.now(), p }));
        // Reckoned from the common start and not from the last stroke, so lateness does not add
        // up: if stroke 0 took 2 ms, 3 remain to wait. At 5 ms each, 3,000 strokes take 15 s.
        const ahead = start + (n + 1) * 5 - performance.now();
        if (ahead > 1) await new Promise((resolve) => setTimeout(resolve, ahead));
      }
    }, strokeCount);
    const due = viewerCount * strokeCount;
    // A timeout is swallowed here, so missing strokes show up in the figure instead of ending the
    // bench.
    await until("every stroke", () => delays.length >= due || undefined).catch(() => {});

    const joinedAt = performance.now();
    const late = await watch(link);
    await until("the replay", () => late.events.length > strokeCount || undefined);
    const replayMs = performance.now() - joinedAt;

    const pad = linkOf(
      await page.evaluate((copy) => window.api?.signStart("lan", "zh", copy), signPageCopy()),
    );
    // These two connections send nothing and stay open, like those of the viewers, while the
    // program quits.
    await Promise.all([connectTo(link), connectTo(pad)]);
    const askedAt = performance.now();
    await program.quit();
    const quitMs = performance.now() - askedAt;
    // 150,000 delays give index 75,000. With no delays at all, Infinity breaks the limit, where a
    // zero would have met it.
    const median = delays.sort((a, b) => a - b)[delays.length >> 1] ?? Infinity;
    return [
      {
        name: "50 viewers, 200 strokes a second: lost or out of order",
        value: due - delays.length + misplaced,
        unit: "",
        atMost: 0,
      },
      { name: "from the publish to a viewer in the median", value: median, unit: "ms", atMost: 20 },
      { name: "a late viewer has 3,000 strokes", value: replayMs, unit: "ms", atMost: 1000 },
      { name: "the program's end with viewers and silent phones", value: quitMs, unit: "ms", atMost: 3000 },
    ];
  } finally {
    await program.stop();
  }
}

/** Half of the phones send a photo of 12 megapixels, half a file, while six hands write on a board. */
async function uploadFigures(): Promise<Figure[]> {
  const { program, boards } = await startWithBoards([{}]);
  try {
    const page = await program.board();
    await (await useHands(page)).press("upload");
    const link = await scan(page.locator("#upload-qr-code"));
    // The counter has to listen before the boards start, or their first frames would count as
    // lost.
    const photo = await page.evaluate(() => {
      const heard = { frames: 0 };
      Reflect.set(window, "heard", heard);
      window.api?.onBoardsFrame(() => heard.frames++);
      return Object.assign(document.createElement("canvas"), { width: 4000, height: 3000 }).toDataURL(
        "image/jpeg",
      );
    });
    // Decoders pass over what follows a picture's end.
    const body = new Blob([Buffer.concat([Buffer.from(photo.split(",")[1]!, "base64")], uploadBytes)]);

    const seconds = 12;
    const rushing = boards.rush(seconds);
    await wait(1000);
    const statuses = await Promise.all(
      Array.from({ length: 30 }, (_, phone) => {
        // Odd phones send the body as a file, even ones as a picture, which makes 15 of each.
        const headers = phone % 2 ? { "X-Upload-Kind": "file" } : { "Content-Type": "image/jpeg" };
        return statusOf(link, { method: "POST", headers, body });
      }),
    );
    const longestWait = await rushing;
    // 12 seconds at 200 frames make 2,400 due. The count is read afresh at each call, so frames
    // that arrive late can still bring the loss down to 0.
    const lost = () => page.evaluate((due) => due - Reflect.get(window, "heard").frames, seconds * 200);
    await until("every frame", async () => (await lost()) <= 0 || undefined).catch(() => {});
    return [
      {
        name: "30 phones upload 8 MiB each: refused",
        value: statuses.filter((status) => status !== 200).length,
        unit: "",
        atMost: 0,
      },
      { name: "frames of a writing board lost meanwhile", value: await lost(), unit: "", atMost: 0 },
      { name: "the longest wait of a frame in the host", value: longestWait, unit: "ms", atMost: 100 },
    ];
  } finally {
    await program.stop();
  }
}

export const phoneFigures = async (): Promise<Figure[]> => [
  ...(await liveFigures()),
  ...(await uploadFigures()),
  ...(await crowdFigures()),
];
