import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Folders, type Program, startProgram } from "../support/program.ts";

const configFile = ({ userData }: Folders) => join(userData, "config.json");
const storedConfig = (folders: Folders) => JSON.parse(readFileSync(configFile(folders), "utf8"));

test("the splash shows for its time, then the board covers its display", async () => {
  const [holdMs, fadeMs] = [2000, 1000];
  const program = await startProgram({ fullSplash: true, heldTimers: [holdMs, fadeMs] });
  const splash = await program.splash();
  expect(new URL(splash.url()).search).toMatch(/^\?lang=zh&v=[\d.]+&shell=\w+$/);
  await expect.poll(() => splash.evaluate(() => document.visibilityState)).toBe("visible");
  const closed = splash.waitForEvent("close");
  // The page itself notes when it fades, since it is gone a moment later.
  const fading = splash.waitForEvent("console", (message) => message.text().includes("leave"));
  await splash.evaluate(() => {
    const { documentElement } = document;
    const note = () => console.log(documentElement.className, performance.now());
    new MutationObserver(note).observe(documentElement, { attributes: true });
  });
  await program.timers(holdMs).release();
  const shownFor = (await fading).text().split(" ").at(-1);
  expect(Number(shownFor)).toBeGreaterThan(2000);
  await program.timers(fadeMs).release();
  await closed;
  const board = await program.board();
  expect(await board.evaluate(() => [innerWidth, innerHeight])).toEqual([1920, 1080]);
  expect(await board.evaluate(() => Object.keys(Reflect.get(window, "require") ?? {}))).toEqual([]);
});

test("the meeting edition shows its own page", async () => {
  const program = await startProgram({ edition: "meeting" });
  expect((await program.board()).url()).toContain("/meeting.html?v=");
  await program.quit();
  expect(await program.exited).toBe(0);
});

test("settings outlast a restart, with keys of other versions beside them", async () => {
  const program = await startProgram({
    prepare: (folders) => writeFileSync(configFile(folders), '{"Later": [1], "EraserRadius": 22}'),
  });
  const board = await program.board();
  await board.evaluate(() => window.api?.saveConfig({ language: "en", boardColor: "#102030" }));
  await program.quit();
  const stored = storedConfig(program.folders);
  expect(Object.keys(stored)).toHaveLength(39);
  expect(stored).toMatchObject({
    Language: "en",
    BoardBackgroundColor: "#FF102030",
    EraserRadius: 36,
    Later: [1],
  });

  const again = await (await program.startAgain()).board();
  const config = await again.evaluate(() => window.api?.loadConfig());
  expect(config).toMatchObject({ language: "en", boardColor: "#102030" });
  expect(await again.evaluate(() => document.documentElement.lang)).toBe("en");
});

test("half a settings file is kept beside the new one, which starts from the standard settings", async () => {
  const half = '{"Language": "en", "Boar';
  const program = await startProgram({ prepare: (folders) => writeFileSync(configFile(folders), half) });
  const board = await program.board();
  const config = await board.evaluate(() => window.api?.saveConfig({ language: "fr" }));
  expect(config).toMatchObject({ language: "fr", boardColor: "#1b3a2d" });
  await program.quit();
  expect(storedConfig(program.folders).Language).toBe("fr");
  expect(readFileSync(join(program.folders.userData, "config-damaged.json"), "utf8")).toBe(half);
});

test("the program ends only by way of the page, which saves its work first", async () => {
  const program = await startProgram();
  const board = await program.board();
  await board.mouse.move(500, 400);
  await board.mouse.down();
  await board.mouse.move(700, 500, { steps: 5 });
  await board.mouse.up();
  await program.close(board);
  await wait(200);
  expect(await program.state(board)).toBe("fullscreen");

  await program.quit();
  expect(await program.exited).toBe(0);
  const session = JSON.parse(readFileSync(join(program.folders.userData, "classroom-session.json"), "utf8"));
  expect(session).toEqual({ currentIndex: 0, json: expect.stringContaining("Strokes") });
});

test("the program outlasts its terminal, and ends when the system takes the window away", async () => {
  const program = await startProgram();
  const board = await program.board();
  for (const stream of [program.host.stdout, program.host.stderr]) stream?.destroy();
  // Each refusal is logged.
  for (let line = 0; line < 4; line++) {
    await expect(board.evaluate(() => window.api?.writeSave("", ""))).rejects.toThrow("path");
  }
  await board.close();
  expect(await program.exited).toBe(0);
});

describe("with a running board", () => {
  let program: Program;
  let board: Page;
  beforeAll(async () => {
    program = await startProgram();
    board = await program.board();
  });
  afterAll(() => program.stop());

  /** The board goes to the desktop; it settles there only once the answer is released. */
  async function stepAside() {
    const settling = program.timers(400);
    await settling.hold();
    await board.evaluate(() => window.api?.showDesktop());
    await expect.poll(settling.due).toBe(1);
    expect(await program.state(board)).toBe("minimized");
    return settling;
  }

  test("pages write only to a file that a person has just chosen", async () => {
    const path = join(program.folders.documents, "lesson.quillet");
    writeFileSync(path, "old");
    const write = (path: string) =>
      board.evaluate((path) => window.api?.writeSave(path, "new").then(() => "written", String), path);
    expect(await write(path)).toBe("Error: Error invoking remote method 'board:write-save': Error: path");

    // The name without its ending was never asked about, so the dialog comes again with the whole one.
    program.choose(path.replace(".quillet", ""));
    program.choose(path);
    const target = await board.evaluate(() => window.api?.pickSave("", "Boards", ""));
    expect(target).toEqual({ path, format: "quillet" });
    expect(program.questions.map(({ defaultPath }) => defaultPath)).toEqual([
      expect.stringMatching(/UserFile.\d{8}-\d{4}\.quillet$/),
      path,
    ]);
    expect(await write(path)).toBe("written");
    expect(await write(path)).toContain("path");
    expect(readFileSync(path, "utf8")).toBe("new");
  });

  test("nothing takes the place of the board's page", async () => {
    const address = board.url();
    await board.evaluate(() => window.open("file:///etc/passwd"));
    await board.evaluate(() => window.open("https://example.org/help"));
    await expect.poll(() => program.opened).toEqual(["https://example.org/help"]);
    await board.evaluate(() => location.assign("./classroom-splash.html"));
    await board.keyboard.press("F11");
    await wait(300);
    expect(board.url()).toBe(address);
    expect(await program.state(board)).toBe("fullscreen");
  });

  test("the board steps aside to the desktop and comes back", async () => {
    await board.evaluate(() => {
      const returns: number[] = [];
      Reflect.set(window, "returns", returns);
      window.api?.onDesktopReturned((...payload) => returns.push(payload.length));
    });
    const returns = () => board.evaluate(() => Reflect.get(window, "returns"));
    const showDesktop = () => board.evaluate(() => window.api?.showDesktop());
    const state = () => program.state(board);

    // A second press before the board has settled down there is a slip.
    const settling = await stepAside();
    await showDesktop();
    await board.evaluate(() => window.api?.loadConfig());
    await wait(500);
    expect(await state()).toBe("minimized");
    await settling.release();

    const leftAt = performance.now();
    await showDesktop();
    await expect.poll(returns, { interval: 10 }).toEqual([0]);
    expect(performance.now() - leftAt).toBeGreaterThan(280);
    expect(await state()).toBe("fullscreen");

    await board.evaluate(() => window.api?.leaveDesktop());
    await program.minimize(board);
    await program.restore(board);
    await expect.poll(state).toBe("fullscreen");
  });

  test("a second start brings the first one's board back", async () => {
    await (await stepAside()).release();
    expect(await program.startSecond()).toBe(0);
    await expect.poll(() => program.state(board)).toBe("fullscreen");
  });

  test("a page whose process dies is loaded again", async () => {
    const session = await board.context().newCDPSession(board);
    session.send("Page.crash").catch(() => {});
    await board.waitForEvent("crash");
    const language = async () => {
      const expression = "window.api.loadConfig().then(({ language }) => language)";
      const { result } = await session.send("Runtime.evaluate", { expression, awaitPromise: true });
      return result.value;
    };
    await expect.poll(language).toBe("zh");
  });
});
