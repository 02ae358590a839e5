import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Stroke } from "../../src/renderer/src/document/document.ts";
import { createPage } from "../../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../../src/renderer/src/storage/boardFile/index.ts";
import { joinMeeting, keys, line, type Meeting, type Place, startMeeting } from "./meeting.ts";

const stroke = (more: Partial<Stroke>, ...places: Place[]): Stroke => ({
  ...{ color: "#000000", size: 3, kind: "pen", pointer: "pen" },
  points: line(...places).map((point) => ({ ...point, pressure: 0.5, width: 3 })),
  ...more,
});

/** A signed page and a blank one, from a canvas half as large as today's. */
function lastSession(): string {
  const signed = {
    ...createPage(),
    ...{ projectionWidth: 960, projectionHeight: 373 },
    strokes: [
      stroke({ baseWidth: 3, glass: true }, [400, 186.5], [560, 186.5]),
      stroke({ signClientId: "phone-0001" }, [440, 480], [520, 490]),
    ],
  };
  const json = writeQuillet({ pageIndex: 0, pages: [signed, createPage()] }, 960, 517);
  return JSON.stringify({ currentIndex: 0, json });
}

/** Tells of a PDF's page, at one pixel a dip, whether a place is dark. */
function darkIn(pdf: Buffer, page: number): (x: number, y: number) => boolean {
  const picture = execFileSync("pdftoppm", ["-gray", "-r", "96", "-f", `${page}`, "-l", `${page}`, "-"], {
    input: pdf,
    maxBuffer: 1e8,
  });
  expect(picture.toString("latin1", 0, 12)).toBe("P5\n1920 1080");
  const pixels = picture.subarray(-1920 * 1080);
  return (x, y) => [-1, 0, 1].some((dy) => pixels[(y + dy) * 1920 + x]! < 150);
}

const answer = ({ page }: Meeting, choice: string) => page.click(`[data-choice=${choice}]`);

test("a meeting is restored, saved as a PDF, found again after a power cut and after Exit, and saved through a quit", async () => {
  let meeting = await startMeeting([{ position: 5 }], {
    prepare: ({ userData }) => writeFileSync(join(userData, "meeting-session.json"), lastSession()),
  });
  const { userData, desktop } = meeting.program.folders;
  const stored = () => readFileSync(join(userData, "meeting-session.json"), "utf8");
  const shows = (place: string) => expect.poll(meeting.status).toBe(`Recording · ${place}`);

  await answer(meeting, "yes");
  await shows("History page [1/2]");
  expect(await meeting.page.locator("#sign-rule").boundingBox()).toMatchObject({ x: 236, y: 46 + 890 });
  expect(await meeting.page.locator(".board-glass").boundingBox()).toMatchObject({ height: 890 });
  // Halfway down to the rule, as it was.
  const signed = await meeting.ink(0, 0, 1920, 890);
  expect(Math.abs((signed.top + signed.bottom) / 2 - 445)).toBeLessThan(1.5);

  // The pen lands while the shorter panes of the signed page show.
  await meeting.write(0, [0.2, 0.9], [0.4, 0.9]);
  await shows("Live page [2/2]");
  await expect.poll(async () => (await meeting.ink()).area).toBeGreaterThan(0);
  const written = await meeting.ink();
  expect(written.bottom - written.top).toBeLessThan(6);
  await meeting.press("new-page");

  await meeting.press("save");
  await meeting.page.getByText("Save successful").waitFor();
  await answer(meeting, "ok");
  const folder = join(desktop, "UserFile");
  const pdf = readFileSync(join(folder, readdirSync(folder)[0]!));
  expect(execFileSync("pdfinfo", ["-"], { input: pdf }).toString()).toMatch(/Pages: +2\n/);
  const places: Place[] = [
    [960, 46 + 445],
    [300, 46 + 890 + 18],
    [600, 46 + written.top + 1],
  ];
  expect(
    [1, 2].map((page) => darkIn(pdf, page)).map((dark) => places.map((place) => dark(...place))),
  ).toEqual([
    [true, true, false],
    [false, false, true],
  ]);

  // The Save has stored the meeting, without waiting for the half minute.
  await expect.poll(() => JSON.parse(JSON.parse(stored()).json).Pages.length, { timeout: 10_000 }).toBe(3);
  await meeting.program.kill();
  meeting = await joinMeeting(await meeting.program.startAgain());
  await answer(meeting, "yes");
  await shows("History page [2/3]");
  await expect.poll(meeting.ink).toEqual({ ...written, area: expect.closeTo(written.area, -0.7) });

  await meeting.write(0, [0.5, 0.2], [0.6, 0.3]);
  await expect.poll(async () => (await meeting.ink(900)).area).toBeGreaterThan(0);
  await meeting.press("exit").catch(() => {});
  await meeting.program.exited;
  meeting = await joinMeeting(await meeting.program.startAgain());
  await answer(meeting, "yes");
  await shows("History page [3/4]");
  for (let turn = 0; turn < 2; turn++) await meeting.boards.press(0, keys.prev);
  await shows("History page [1/4]");
  await expect
    .poll(() => meeting.ink(0, 0, 1920, 890))
    .toEqual({ ...signed, area: expect.closeTo(signed.area, -0.7) });

  // The system ends the program while the PDF is being made.
  rmSync(folder, { recursive: true });
  await meeting.press("save");
  await meeting.program.quit();
  const files = readdirSync(folder).map((name) => execFileSync("pdfinfo", [join(folder, name)]).toString());
  expect(files).toEqual([expect.stringMatching(/Pages: +3\n/)]);

  const broken = stored().slice(0, -100);
  writeFileSync(join(userData, "meeting-session.json"), broken);
  meeting = await joinMeeting(await meeting.program.startAgain());
  await meeting.page.locator("#prompt-backdrop p").getByText("Open failed").waitFor();
  expect(readFileSync(join(userData, "meeting-session-damaged.json"), "utf8")).toBe(broken);
}, 240_000);

test("who writes before the last meeting has been read gets its pages all the same, and loses no word", async () => {
  let session = "";
  const meeting = await startMeeting([{ position: 5 }], {
    prepare({ userData }) {
      session = join(userData, "meeting-session.json");
      // Nobody can read it before the test writes it.
      execFileSync("mkfifo", [session]);
    },
  });
  await meeting.write(0, [0.2, 0.3], [0.4, 0.3]);
  await expect.poll(async () => (await meeting.ink()).area).toBeGreaterThan(0);
  const written = await meeting.ink();
  await writeFile(session, lastSession());
  await answer(meeting, "yes");
  await expect.poll(meeting.status).toBe("Recording · History page [1/2]");
  await meeting.boards.press(0, keys.next);
  await expect.poll(meeting.status).toBe("Recording · Live page [2/2]");
  await expect.poll(meeting.ink).toEqual(written);
});
