import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { stopClock } from "../support/clock.ts";
import { keys, line, type Meeting, type Place, sizes, startMeeting } from "./meeting.ts";

// One meeting from its beginning; each test goes on where the last one ended.

let meeting: Meeting;
beforeAll(async () => {
  meeting = await startMeeting([{ position: 5 }, { position: 5 }], {
    prepare({ userData }) {
      const json = JSON.stringify({ Pages: [{ Strokes: [{ Points: [{ X: 1, Y: 1 }] }] }] });
      writeFileSync(join(userData, "meeting-session.json"), JSON.stringify({ currentIndex: 0, json }));
    },
  });
});
afterAll(() => meeting.program.stop());

const area = async (...part: number[]) => Math.round((await meeting.ink(...part)).area);
const hint = (message: string) => meeting.page.locator("#hint").getByText(message).waitFor();
const shows = (place: string) => expect.poll(meeting.status).toBe(`Recording · ${place}`);
const tool = (name: string) => meeting.page.locator(`[data-tool=${name}]`);

async function mouse(...places: Place[]) {
  await meeting.page.mouse.move(...places[0]!);
  await meeting.page.mouse.down();
  for (const place of places.slice(1)) await meeting.page.mouse.move(...place, { steps: 3 });
  await meeting.page.mouse.up();
}

let clock: Awaited<ReturnType<typeof stopClock>>;

async function clearPage(): Promise<void> {
  // A double tap is one press: nobody has read the hint by then.
  for (let press = 0; press < 2; press++) await meeting.boards.press(0, keys.clear);
  await hint("Press Clear again");
  expect(await area()).toBeGreaterThan(0);
  await clock.pass(500);
  await meeting.boards.press(0, keys.clear);
  await expect.poll(area).toBe(0);
}

test("the last meeting is declined, and an empty one gives no file", async () => {
  const { page, program } = meeting;
  await page.click("[data-choice=no]");
  await expect.poll(() => existsSync(join(program.folders.userData, "meeting-session.json"))).toBe(false);
  await meeting.press("save");
  await page.getByText("There's nothing to export.").waitFor();
  await page.click("[data-choice=ok]");
});

test("a fine contact writes at its tip and leaves glass ink with a point, a finger nothing, a broad one erases", async () => {
  const { page, boards } = meeting;
  await meeting.swipe(0, [0.2, 0.2], [0.4, 0.2]);
  await boards.draw(0, { line: line([0.25, 0.5], [0.5, 0.5]), size: sizes.pen, speed: 0.3, stays: true });
  const wet = () =>
    page.evaluate(() => {
      const tip = document.querySelector<HTMLCanvasElement>(".tip-float:not(.asleep)");
      const { left, top } = tip?.getBoundingClientRect() ?? { left: 0, top: 0 };
      return tip && [...tip.getContext("2d")!.getImageData(956 - left, 560 - top, 1, 1).data];
    });
  await expect.poll(wet).toEqual([41, 41, 41, 255]);
  expect(await area()).toBe(0);
  await meeting.write(0, [0.5, 0.5]);
  await expect.poll(wet).toBe(null);
  const { left, right, top, bottom } = await meeting.ink();
  for (const off of [left - 500, right - 960, top - 514, bottom - 514]) expect(Math.abs(off)).toBeLessThan(4);
  expect(await area(959, 0, 1)).toBeLessThan((await area(700, 0, 1)) / 2);

  await meeting.wipe(1, [0.4, 0.4], [0.4, 0.6]);
  await expect.poll(() => area(772, 0, 8)).toBe(0);
  expect(await area(800, 0, 8)).toBeGreaterThan(0);
});

test("New Page flies into the panel, a pen brings the live page, a swipe turns back", async () => {
  const { page } = meeting;
  const first = await area();
  const flight = page.waitForFunction(
    () => document.querySelector(".page-collect:not([hidden])") && document.querySelector(".collect-hidden"),
  );
  await meeting.press("new-page");
  await flight;
  await shows("History page [1/2]");
  await page.locator(".collect-hidden").waitFor({ state: "detached" });
  await meeting.press("clear");
  await hint("Only the live page can be cleared");

  await meeting.write(1, [0.7, 0.8], [0.8, 0.8]);
  await shows("Live page [2/2]");
  await expect.poll(area).toBeGreaterThan(0);
  expect(await area(0, 0, 1300)).toBe(0);
  expect(await page.isVisible("#thumbs")).toBe(false);

  // From here on no stall makes a swipe stale, and a page that is turned to is painted at once.
  clock = await stopClock(page);
  await meeting.swipe(0, [0.5, 0.7], [0.5, 0.3]);
  await shows("History page [1/2]");
  await expect.poll(area).toBe(first);
  await page.locator("#thumbs").waitFor({ state: "hidden" });
});

test("the boards' keys work, also from the desktop, and Clear takes two presses soon after each other, without ink between", async () => {
  const { page, program, boards } = meeting;
  await boards.press(0, keys.desktop);
  await expect.poll(() => program.state(page)).toBe("minimized");
  await boards.press(1, keys.next);
  await shows("Live page [2/2]");
  expect(await program.state(page)).toBe("fullscreen");

  await boards.press(0, keys.clear);
  await hint("Press Clear again");
  await meeting.write(0, [0.1, 0.1], [0.15, 0.1]);
  await page.locator("#hint").waitFor({ state: "hidden" });
  await boards.press(0, keys.clear);
  await hint("Press Clear again");
  await page.locator("#hint").waitFor({ state: "hidden" });
  await clearPage();
  await boards.press(0, keys.newPage);
  await hint("Live page is new");

  for (const lamp of [1, 4, 0]) {
    await boards.press(0, keys.color);
    await expect.poll(boards.lamps).toEqual([lamp, lamp]);
  }
});

test("two boards become a pair, one canvas and a pair again, and what they have written goes into the first pane and back", async () => {
  const { page, boards } = meeting;
  await meeting.write(0, [0.2, 0.5], [0.5, 0.5]);
  await expect.poll(area).toBeGreaterThan(0);
  const { left, right } = await meeting.ink();
  await meeting.press("device");
  await page.getByRole("button", { name: "Refresh devices" }).waitFor();
  await page.getByText("Projection · Single, center").first().click();
  await page.keyboard.press("Escape");
  for (const [from, to, positions] of [
    ["Single, center", "Pair, left", [1, 2]],
    ["Pair, left", "Single, center", [5, 5]],
    ["Single, center", "Pair, left", [1, 2]],
  ] as const) {
    await page.getByText(`Projection · ${from}`).first().click();
    await page.getByText(to, { exact: true }).click();
    await expect.poll(boards.positions).toEqual(positions);
    await page.getByText(`Projection · ${to}`).first().waitFor();
    // The canvas and its left half begin at the same edge.
    const share = positions[0] === 1 ? 2 : 1;
    await expect.poll(async () => Math.abs((await meeting.ink()).right - right / share)).toBeLessThan(12);
    expect(Math.abs((await meeting.ink()).left - left / share)).toBeLessThan(12);
  }
  await page.keyboard.press("Escape");
  expect(await page.locator(".board-glass").count()).toBe(2);
});

test("a circle goes with its board, and a line goes on without a gap when that board is back", async () => {
  const { page, boards } = meeting;
  const panes = () => page.locator(".board-glass").count();
  await boards.press(0, keys.ai);
  await page.locator("#explain-snip").waitFor();
  await boards.draw(1, { line: line([0.4, 0.4], [0.6, 0.4]), size: sizes.finger, stays: true });
  await boards.unplug(1);
  await expect.poll(panes).toBe(1);
  await meeting.swipe(0, [0.4, 0.4], [0.6, 0.4], [0.6, 0.6], [0.4, 0.4]);
  await page.locator("#explain-snip").waitFor({ state: "hidden" });
  await page.keyboard.press("Escape");

  await boards.draw(0, { line: line([0.2, 0.8], [0.5, 0.8]), size: sizes.pen, stays: true });
  await boards.plug(1);
  await expect.poll(panes).toBe(2);
  await meeting.write(0, [0.55, 0.8], [0.8, 0.8]);
  await expect.poll(async () => (await meeting.ink(0, 600)).right).toBeGreaterThan(750);
  const columns = await Promise.all(Array.from({ length: 70 }, (_, index) => area(470 + index, 600, 1)));
  expect(Math.min(...columns)).toBeGreaterThan(0);
});

test("editing changes a history page with the mouse while the boards rest, and undoes gesture by gesture", async () => {
  const { page, boards } = meeting;
  await boards.press(0, keys.prev);
  await shows("History page [1/2]");
  await meeting.press("edit");
  const before = await area();
  await meeting.write(0, [0.1, 0.1], [0.2, 0.1]);
  await mouse([1200, 300], [1400, 300]);
  expect(await meeting.status()).toBe("Editing ink [1/2]");
  expect(await meeting.ink(1100)).toMatchObject({ top: 252, bottom: 255 });
  const written = await area();

  await tool("eraser").click();
  await mouse([600, 560]);
  expect(await area()).toBe(written);
  await mouse([600, 200], [600, 900]);
  expect(await area(560, 0, 80)).toBe(0);
  for (const [name, expected] of [
    ["undo", written],
    ["undo", before],
    ["redo", written],
  ] as const) {
    await tool(name).click();
    await expect.poll(area).toBe(expected);
  }

  await boards.press(0, keys.next);
  await expect.poll(meeting.status).toBe("Editing ink [2/2]");
  expect(await tool("undo").isDisabled()).toBe(true);
  const live = await area();
  await clearPage();
  await tool("undo").click();
  await expect.poll(area).toBe(live);
  await tool("done").click();
  expect(await page.isVisible("#post-edit")).toBe(false);
});

test("two fingers that write or erase at once are one step, also when one lifts first", async () => {
  const { page } = meeting;
  const screen = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", y: number, ...fingers: number[]) =>
    screen.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: fingers.map((id) => ({ id, x: 1200 + 400 * id, y })),
    });
  async function both(from: number, to: number) {
    await touch("touchStart", from, 0, 1);
    for (let y = from + 50; y <= to; y += 50) await touch("touchMove", y, 0, 1);
    await touch("touchEnd", to, 0);
    for (const y of [to + 50, to + 100]) await touch("touchMove", y, 1);
    await touch("touchEnd", 0);
  }
  /** Where the two lines end, in hundreds of dip, and whether there is ink between them. */
  const shown = (...expected: number[]) =>
    expect
      .poll(async () => {
        const parts = await Promise.all([1100, 1300, 1500].map((x) => meeting.ink(x, 0, 200)));
        return parts.map(({ bottom }) => Math.abs(Math.round(bottom / 100)));
      })
      .toEqual(expected);

  await meeting.press("edit");
  await both(546, 746);
  await shown(7, 0, 8);
  await tool("eraser").click();
  await page.mouse.click(1000, 100);
  await both(696, 746);
  await shown(6, 0, 6);
  await tool("undo").click();
  await shown(7, 0, 8);
  await tool("undo").click();
  await shown(0, 0, 0);
  expect(await tool("undo").isDisabled()).toBe(true);
  await tool("done").click();
});

test("the panel is dragged wider and deletes the history page in view", async () => {
  const { page, program } = meeting;
  await page.click("#status-page");
  await mouse([275, 600], [900, 600]);
  expect(await page.locator("#thumbs").boundingBox()).toMatchObject({ width: 480 });
  await expect
    .poll(() => readFileSync(join(program.folders.userData, "meeting-setup.json"), "utf8"))
    .toContain("480");
  await page.click(".thumb-card[data-index='0']");
  await page.click(".thumb-delete:visible");
  await page.click("[data-choice=ok]");
  await shows("Live page [1/1]");
  expect(await page.locator(".thumb-card").allInnerTexts()).toEqual(["Live page\n1"]);
});

test("settings count only after OK", async () => {
  const { page, program } = meeting;
  for (const way of ["Cancel", "OK"]) {
    await meeting.press("settings");
    program.choose(program.folders.documents);
    await page.getByText("Browse…").click();
    await expect.poll(() => page.inputValue("#share-folder")).toBe(program.folders.documents);
    await page.click(".lang-picker-trigger");
    await page.click("[data-code=zh]");
    await page.getByText("LAN service").click();
    await page.fill("#share-folder", " ");
    expect(await page.evaluate(() => window.api?.loadConfig())).toMatchObject({
      language: "en",
      shareMode: "cloud",
    });
    await page.getByRole("button", { name: way, exact: true }).click();
  }
  await page.locator("#exit-button").getByText("退出").waitFor();
  expect(await meeting.status()).not.toContain("page");
  expect(await page.evaluate(() => window.api?.loadConfig())).toMatchObject({
    shareMode: "lan",
    shareFolder: expect.stringMatching(/UserFile$/),
  });
});

test("a meeting that can't be stored at Exit stays, until it is saved as a PDF", async () => {
  const { page, program, boards } = meeting;
  const file = join(program.folders.userData, "meeting-session.json");
  rmSync(file, { force: true });
  mkdirSync(join(file, "in the way"), { recursive: true });
  async function writeAt(y: number) {
    const before = await area();
    await meeting.write(0, [0.1, y], [0.2, y]);
    await expect.poll(area).toBeGreaterThan(before);
  }
  await writeAt(0.2);
  await meeting.press("exit");
  await page.click("[data-choice=cancel]");

  await writeAt(0.3);
  await boards.press(0, keys.color);
  await expect.poll(boards.lamps).toEqual([1, 1]);
  await meeting.press("exit");
  await page.click("[data-choice=save]");
  await page.click("[data-choice=ok]").catch(() => {});
  await program.exited;
  expect(readdirSync(join(program.folders.desktop, "UserFile"))).toEqual([expect.stringMatching(/\.pdf$/)]);
});
