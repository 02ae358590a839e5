/*
 * Drives the program on a Linux display with mouse and keys sent to the screen itself, so that the
 * window manager and the browser around the page take part. What came of it is read from two
 * sides: the screen's window stack and properties, and the ink and state of the board's page.
 * Effects arrive some time after the input, hence the polling. Each test starts a screen and a
 * program of its own, but within the long first test the steps build on the windows and lines of
 * earlier ones.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PNG } from "pngjs";
import { expect, test } from "vitest";
import { startWithChat } from "../ai/aiProgram.ts";
import { useHands } from "../support/hands.ts";
import { startProgram } from "../support/program.ts";
import { startScreen } from "../support/screen.ts";
import { until } from "../support/shell.ts";

const size = [1600, 900] as const;
/**
 * For polls that wait on the whole program; Vitest gives up after one second by default.
 */
const slow = { timeout: 30_000 };

test.runIf(process.platform === "linux")(
  "a lesson on a display with a window manager",
  { timeout: 180_000 },
  async () => {
    const screen = await startScreen(...size);
    const program = await startProgram({ screen: screen.name, fullSplash: true });

    // The page has the display's size behind the splash already, and never another.
    const early = await program.page(/classroom\.html/);
    await early.waitForLoadState();
    // The set keeps every size that the page has had since now, so even a brief change leaves a
    // second entry behind.
    await early.evaluate(() => {
      const sizes = new Set([`${innerWidth},${innerHeight}`]);
      addEventListener("resize", () => sizes.add(`${innerWidth},${innerHeight}`));
      Reflect.set(window, "looks", () => ({ sizes: [...sizes], zoom: devicePixelRatio }));
    });
    const seen = () => early.evaluate(() => Reflect.get(window, "looks")());
    // String(size) gives "1600,900", the same form in which the page notes its sizes.
    const unchanged = { sizes: [String(size)], zoom: 1 };
    const board = await program.board();
    const hands = await useHands(board);
    await expect.poll(screen.stack).toHaveLength(1);
    const [boardWindow = ""] = await screen.stack();

    /** The real mouse writes a line, which also shows that all input before it has been dealt with. */
    async function write(y: number): Promise<void> {
      // Each attempt draws the whole line from x 300 to 700 again, and 500 lies in its middle.
      // Input that comes too early is therefore only lost, not fatal.
      await expect
        .poll(async () => {
          await screen.act(
            "mousemove",
            300,
            y,
            "mousedown",
            1,
            "mousemove",
            500,
            y,
            "mousemove",
            700,
            y,
            "mouseup",
            1,
          );
          return hands.ink(500, y);
        }, slow)
        .toBeDefined();
    }
    await write(200);

    // Nothing of the browser answers: no saving, printing, windows, menu or zoom, and no way back.
    for (const key of [
      "ctrl+s",
      "ctrl+p",
      "ctrl+n",
      "ctrl+t",
      "ctrl+o",
      "F12",
      "ctrl+underscore",
      "alt+Left",
    ]) {
      await screen.act("key", key);
    }
    // Button numbers of X: 4 is one notch of the wheel upwards, 8 the mouse's back button. Ctrl is
    // held for the wheel only.
    const [wheelUp, back] = [4, 8];
    await screen.act("keydown", "ctrl", "click", "--repeat", 3, wheelUp, "keyup", "ctrl", "click", back);
    // Without this line the checks below could pass before a shortcut had opened its window or
    // changed the zoom.
    await write(300);
    expect(await screen.stack()).toEqual([boardWindow]);
    expect(await seen()).toEqual(unchanged);

    // The dialogs stay above the board when it is tapped, and the type that was chosen counts.
    const dialog = (other = "") =>
      until("a dialog", async () => {
        // The first dialog may still be in the stack when the second is looked for, so it is
        // passed as the other one and left out.
        const window = (await screen.stack()).find((each) => each !== boardWindow && each !== other);
        // A dialog names its owner in this X property; a window that doesn't name the board is not
        // taken for one.
        const owner = window && (await screen.property(window, "WM_TRANSIENT_FOR"));
        return owner?.includes(boardWindow) ? window : undefined;
      });
    const keyIn = (window: string, ...keys: string[]) =>
      screen.act("windowactivate", "--sync", window, "key", ...keys);
    await hands.press("menu");
    await hands.press("save");
    const types = await dialog();
    expect(await screen.property(types, "_NET_WM_NAME")).toContain('"Quillet"');
    // The name typed later has no extension, so the .pdf file with its %PDF header can only come
    // from the type chosen here.
    await keyIn(types, "Tab", "space");
    const files = await dialog(types);
    // This tap hits the board beside the dialog. The check for ink at 10, 400 further down makes
    // sure that it didn't write.
    await screen.act("mousemove", 10, 400, "click", 1);
    // Activating a window normally raises it. The stack is listed from the bottom up, so the
    // dialog has to stay last.
    await screen.act("windowactivate", "--sync", boardWindow);
    expect(await screen.stack()).toEqual([boardWindow, files]);
    // Selects the suggested name, so that typing replaces it.
    await keyIn(files, "ctrl+a");
    await screen.act("type", "lesson");
    await screen.act("key", "Return");
    const file = join(program.folders.desktop, "UserFile/lesson.pdf");
    // While the file is missing, readFileSync throws, which counts as one more failed attempt.
    // Latin-1 turns each byte into one character, so binary content does no harm.
    await expect.poll(() => readFileSync(file, "latin1"), slow).toMatch(/^%PDF/);
    // The board has the keys again without a click.
    await board.locator("#prompt-backdrop").waitFor();
    await screen.act("key", "Return");
    await board.locator("#prompt-backdrop").waitFor({ state: "detached" });
    expect(await hands.ink(10, 400)).toBeUndefined();

    // To the desktop, and back by the taskbar.
    await hands.press("desktop");
    const state = () => screen.property(boardWindow, "_NET_WM_STATE");
    await expect.poll(state).toContain("HIDDEN");
    await screen.act("windowactivate", boardWindow);
    // The lookahead demands that HIDDEN is gone and FULLSCREEN is there in one and the same
    // reading.
    await expect.poll(state).toMatch(/^(?!.*HIDDEN).*FULLSCREEN/);
    await write(400);
    expect(await seen()).toEqual(unchanged);

    // While the screen is recorded, the browser's notice of that keeps off the toolbar.
    await hands.press("more");
    await hands.press("record");
    await until("the notice", async () => {
      const names = await Promise.all(
        (await screen.stack()).map((one) => screen.property(one, "_NET_WM_NAME")),
      );
      return names.some((name) => name.includes("file:///")) || undefined;
    });
    // The click goes to the button's place on the screen. A notice lying over it would catch the
    // click, and the line at y 400 would stay.
    const { x, y, width, height } = (await board.locator("#toolbar [data-command=undo]").boundingBox())!;
    await expect
      .poll(async () => {
        await screen.act("mousemove", x + width / 2, y + height / 2, "click", 1);
        return hands.ink(500, 400);
      }, slow)
      .toBeUndefined();
    await write(400);
    expect(await seen()).toEqual(unchanged);
    const clock = (await program.page(/^data:text\/html;charset/)).locator("#time");
    // Texts are compared character by character, so "00:03" counts as later than "00:02".
    await expect.poll(async () => (await clock.innerText()) > "00:02", slow).toBe(true);
    await hands.press("more");
    await hands.press("record");
    await hands.answer(0);

    // The page that comes after a crash gets the keys without a click.
    const session = await board.context().newCDPSession(board);
    // Not awaited, since the crash may take the reply with it, and because the next line must be
    // listening before the event comes.
    session.send("Page.crash").catch(() => {});
    await board.waitForEvent("crash");
    async function keyArrives() {
      await screen.act("key", "F2");
      // The handler is set after the key was sent, so the first round normally gives undefined; a
      // key of a later round is heard by the handler of the round before.
      const expression = "onkeydown = () => { window.heard = true }; window.heard";
      return (await session.send("Runtime.evaluate", { expression })).result.value;
    }
    await expect.poll(keyArrives, slow).toBe(true);

    await program.quit();
    expect(await program.exited).toBe(0);
    await expect.poll(screen.stack).toEqual([]);
    // The lesson has outlived the crash and was saved on quitting.
    expect(readFileSync(join(program.folders.userData, "classroom-session.json"), "utf8")).toContain(
      "Strokes",
    );
  },
);

test.runIf(process.platform === "linux")(
  "at 200 % a window that is parked goes without a trace",
  async () => {
    // The screen is measured in device pixels, the layout in page units: an x of 520 is found at
    // 1040.
    const scale = 2;
    const [width, height] = size;
    const screen = await startScreen(scale * width, scale * height);
    const { api, sites } = await startWithChat({
      edition: "meeting",
      screen: screen.name,
      args: [`--force-device-scale-factor=${scale}`],
    });
    async function shown(): Promise<number> {
      // A window that is minimised or withdrawn has another WM_STATE than Normal and isn't
      // counted.
      const states = (await screen.stack()).map((window) => screen.property(window, "WM_STATE"));
      return (await Promise.all(states)).filter((state) => state.includes("Normal")).length;
    }
    // Watching begins before the chat page is shown, so the bar's place is among those recorded.
    const places = screen.watchPlaces();
    await api.aiShowPage(sites.doubao.url);
    // The board, the chat page, and the bar at the window's foot.
    await expect.poll(shown, slow).toBe(3);
    await expect.poll(places, slow).toContainEqual({
      x: 520 * scale,
      y: 760 * scale,
      width: 560 * scale,
      height: 90 * scale,
    });

    // Places up to here belong to the showing; only later ones are judged.
    const before = places().length;
    const pngs = [PNG.sync.write(new PNG({ width: 8, height: 8 })).toString("base64")];
    // Only the parking that this request brings about matters, so its outcome is neither awaited
    // nor allowed to fail the test.
    api.aiTranscribe({ prompt: "Read", pngs }).catch(() => {});
    await expect.poll(shown, slow).toBe(1);
    // Neither a jump to another place, nor a title bar that shrinks towards the taskbar.
    const ofItsWidth = places()
      .slice(before)
      .filter((place) => place.width > 100 * scale && place.width < width * scale);
    // Widths between 200 and 3200 are left, which excludes the full-width board. Among them x may
    // be off 1040 by 5 pixels at most, and the height must not fall below 180.
    expect(
      ofItsWidth.filter(({ x, height }) => Math.abs(x - 520 * scale) > 5 || height < 90 * scale),
    ).toEqual([]);
  },
);

test.runIf(process.platform === "linux")("the mouse writes through the clock of a recording", async () => {
  const screen = await startScreen(...size);
  const program = await startProgram({ screen: screen.name });
  const board = await program.board();
  const hands = await useHands(board);
  await hands.press("more");
  await hands.press("record");
  await until(
    "the clock",
    async () => {
      // The clock's window is recognised by its size, 200 by 48.
      const shown = (await screen.stack()).map((window) => screen.act("getwindowgeometry", window));
      return (await Promise.all(shown)).some((place) => place.includes("200x48")) || undefined;
    },
    60_000,
  );
  // Within the painted pill, and below a notice that the browser may put above the page.
  const [from, to, y] = [1500, 1560, 57];
  // Page coordinates start below such a notice: if it takes 40 pixels, screen y 57 is y 17 in the
  // page. Without one the difference is 0.
  const above = await board.evaluate(() => window.screen.height - innerHeight);
  await expect
    .poll(async () => {
      await screen.act("mousemove", from, y, "mousedown", 1, "mousemove", 1530, y, "mousemove", to, y);
      await screen.act("mouseup", 1);
      return hands.ink(1530, y - above);
    }, slow)
    .toBeDefined();
});
