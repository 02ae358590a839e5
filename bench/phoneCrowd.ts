/*
 * Puts the program under a crowd of phones and measures what a writing board and the page feel of
 * it. Three scenes, signatures, live viewers and uploads, each start a program of their own, get a
 * link from it and send their load there. They share longestWait, which lets the boards write
 * while a scene's work runs and turns the waits into a figure. Two scenes also watch the page's
 * own frames, and the program is stopped even when a scene fails.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { viewerCopy } from "../src/renderer/src/phones/pageCopies.ts";
import { startWithBoards } from "../test/boards/program.ts";
import { startMeeting } from "../test/meeting/meeting.ts";
import { scan } from "../test/phones/phone.ts";
import { blackPng, connectTo, linkOf, statusOf, watch } from "../test/phones/wire.ts";
import { useHands } from "../test/support/hands.ts";
import { until } from "../test/support/shell.ts";
import type { Figure } from "./document.ts";
import { watchFrames } from "./frames.ts";

type Boards = Awaited<ReturnType<typeof startWithBoards>>["boards"];

const pictureBytes = 8 * 2 ** 20;
const strokeCount = 3000;

/**
 * How long a frame of a writing board waits in the host while phones do the work. Of some rounds the best one: what
 * else the machine does only ever adds.
 */
async function longestWait(boards: Boards, name: string, work: () => Promise<unknown>): Promise<Figure> {
  const waits: number[] = [];
  for (let round = 0; round < 5; round++) {
    // The boards start half a second ahead, so their frames are already flowing when the work
    // begins. The rush is awaited only afterwards and yields the longest wait of its round; waits
    // of 12, 9 and 30 ms would give 9.
    const rushing = boards.rush(4);
    await wait(500);
    await work();
    waits.push(await rushing);
  }
  return { name: `${name}: a board's frame waits`, value: Math.min(...waits), unit: "ms", atMost: 50 };
}

/** Of tiny pieces, or of half end marks: such files take the longest to look through. */
function craftedPictures(): Blob[] {
  // The piece is repeated until the blob has exactly 8 MiB, start included, so the last one may be
  // cut short.
  const filled = (start: Buffer, piece: string) =>
    new Blob([Buffer.concat([start, Buffer.alloc(pictureBytes - start.length, piece, "hex")])]);
  return [
    filled(Buffer.from("ffd8", "hex"), "ffe10002"),
    filled(Buffer.from("ffd8ffe10002", "hex"), "ff01"),
    filled(Buffer.from("ffd8ffc0000b080010001001011100ffda0002", "hex"), "ff"),
    filled(blackPng(8, 8).subarray(0, 33), "000000006e6f6e6500000000"),
  ];
}

async function uploadFigures(): Promise<Figure[]> {
  const { program, boards } = await startWithBoards([{}]);
  try {
    const page = await program.board();
    const hands = await useHands(page);
    await hands.press("upload");
    const link = await scan(page.locator("#upload-qr-code"));
    const post = (type: string, body: BodyInit) =>
      statusOf(link, { method: "POST", headers: { "Content-Type": type }, body });

    // Built once before the rounds, so that making them takes no time from the boards.
    const pictures = craftedPictures();
    const crafted = await longestWait(boards, "crafted pictures of 8 MiB", () =>
      Promise.all(pictures.map((picture) => post("image/png", picture))),
    );

    const framesDuring = await watchFrames(page);
    // Filled from within the work, so the same rounds give two figures: the wait in the host and
    // the page's own longest frame.
    const longestFrames: number[] = [];
    const texts = await longestWait(boards, "150 texts of 4,000 letters", async () => {
      // With a new page in each round, the texts do not pile up on one page. A text is 20 letters
      // repeated 200 times, which makes the 4,000.
      await hands.press("newPage");
      const [longest = 0] = await framesDuring(() =>
        Promise.all(
          Array.from({ length: 150 }, () => post("text/plain", "All of my homework. ".repeat(200))),
        ),
      );
      longestFrames.push(longest);
    });
    const frame = { name: "the page's longest frame meanwhile", value: Math.min(...longestFrames) };
    return [crafted, texts, { ...frame, unit: "ms", atMost: 100 }];
  } finally {
    await program.stop();
  }
}

async function viewerFigures(): Promise<Figure[]> {
  const { program, boards } = await startWithBoards([{ position: 5 }], { edition: "meeting" });
  try {
    const page = await program.board();
    const link = linkOf(
      await page.evaluate((copy) => window.api?.liveStart("lan", "zh", copy), viewerCopy()),
    );
    // Each stroke is awaited in the page, so all calls have been answered when this returns.
    const publish = (count: number) =>
      page.evaluate(async (count) => {
        const p = Array.from({ length: 40 }, () => [Math.random(), Math.random()]);
        for (let n = 0; n < count; n++) await window.api?.livePublish(JSON.stringify({ t: "stroke", p }));
      }, count);

    // The strokes are published before anyone joins, so viewers get them as a replay: 20 times
    // 3,000 makes at least 60,000 events a round.
    await publish(strokeCount);
    const joining = await longestWait(boards, "20 viewers join 3,000 strokes", async () => {
      const viewers = await Promise.all(Array.from({ length: 20 }, () => watch(link)));
      await until(
        "the replays",
        () => viewers.every(({ events }) => events.length > strokeCount) || undefined,
      );
      // Without leaving, the second round would have 40 viewers instead of 20.
      for (const viewer of viewers) viewer.leave();
    });

    const request = `GET ${new URL(link).pathname}/events HTTP/1.1\r\nHost: board\r\n\r\n`;
    const asking = await longestWait(boards, "40 viewers ask 1,500 times each", async () => {
      const viewers = await Promise.all(Array.from({ length: 40 }, () => connectTo(link)));
      // resume() lets the answers drain unread, which would otherwise back up in the socket. The
      // 40 connections ask 60,000 times in a round, without waiting for an answer between
      // requests.
      for (const viewer of viewers) viewer.resume().write(request.repeat(1500));
      // Ten awaited strokes also keep the connections open for a while before they are destroyed.
      await publish(10);
      for (const viewer of viewers) viewer.destroy();
    });
    return [joining, asking];
  } finally {
    await program.stop();
  }
}

/** Of as many names as fit, which take the longest to read, and of as many points as are taken. */
export function craftedSignature(signer: string, kind: "names" | "points"): string {
  const clientId = `phone-${signer}`;
  if (kind === "names") {
    // The names k0 to k39999 cannot replace clientId or revoke, although they are spread in last.
    const names = Array.from({ length: 40_000 }, (_, n) => [`k${n}`, 0]);
    return JSON.stringify({ clientId, revoke: true, ...Object.fromEntries(names) });
  }
  const point = () => ({ x: Math.round(Math.random() * 800), y: Math.round(Math.random() * 400) });
  const line = () => ({ points: Array.from({ length: 4000 }, point) });
  // Five lines of 4,000 points make the 20,000 that the figure's name gives.
  return JSON.stringify({ clientId, strokes: Array.from({ length: 5 }, line) });
}

export async function signatureFigures(): Promise<Figure[]> {
  const { program, page, boards, press } = await startMeeting([{ position: 5 }], {
    prepare: ({ userData }) =>
      writeFileSync(join(userData, "config.json"), JSON.stringify({ ShareMode: "lan" })),
  });
  try {
    await press("sign");
    const link = await scan(page.locator("#sign-qr-code"));
    const post = (body: string) =>
      statusOf(link, { method: "POST", headers: { "Content-Type": "application/json" }, body });

    // The 60 bodies are made before the boards write, and the same ones are sent again in each
    // round.
    const names = Array.from({ length: 60 }, (_, n) => craftedSignature(`${n}`, "names"));
    const crafted = await longestWait(boards, "60 signatures of 40,000 names", () =>
      Promise.all(names.map(post)),
    );

    // Sent one at a time, each under its own id, so that the measured signature comes after 200
    // others.
    for (let n = 0; n < 200; n++) await post(craftedSignature(`crowd-${n}`, "points"));
    const framesDuring = await watchFrames(page);
    // Measured a single time, since a further round would already send the 202nd.
    const [frame = 0] = await framesDuring(() => post(craftedSignature("last", "points")));
    return [
      crafted,
      {
        name: "the 201st signature of 20,000 points, the longest frame",
        value: frame,
        unit: "ms",
        atMost: 250,
      },
    ];
  } finally {
    await program.stop();
  }
}

/** A full class, and phones that mean harm. */
export const crowdFigures = async (): Promise<Figure[]> => [
  ...(await signatureFigures()),
  ...(await viewerFigures()),
  ...(await uploadFigures()),
];
