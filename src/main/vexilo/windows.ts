/*
 * Creates the tool's frameless windows, keeps the current one of each kind in a map, and passes
 * messages to them. The draw and calibration windows take their display from the test window and
 * are closed along with it. Closing the calibration window takes several steps: the outcome is
 * noted first, the window leaves its covering state, and it is destroyed after that. While an
 * outcome is noted, the delayed steps that would cover the display again hold back.
 */
import type { BrowserWindow, BrowserWindowConstructorOptions, Rectangle } from "electron";
import type { EventChannel } from "../../shared/channelKinds.ts";
import { vexiloChannels } from "../../shared/vexilo/channels.ts";
import type { CalibWindowOptions, WindowQuery } from "../../shared/vexilo/windows.ts";
import { preloadFile } from "../appFiles.ts";
import { attempt } from "../attempt.ts";
import { push } from "../channels.ts";
import type { Edition } from "../edition.ts";
import { applyWindowIcon, windowIcon } from "../icons.ts";
import { createPageWindow, loadPage } from "../pageWindows.ts";
import { currentLanguage, text } from "../texts.ts";
import { coverDisplay, createPlacing, displayOf, isLive, uncover } from "./placing.ts";
import { isCalibUiTestEnabled } from "./simulator/switches.ts";

const kinds = {
  test: { page: "index", title: "vexilo.window_title", backgroundColor: "#1986c7" },
  draw: { page: "draw", title: "vexilo.home.draw_test", backgroundColor: "#ffffff" },
  calib: { page: "calib-overlay", title: "vexilo.adv.device_cal", backgroundColor: "#f1f8fc" },
};
type Kind = keyof typeof kinds;
type Query = Omit<WindowQuery, "lang">;

/** Window managers place a new window once more after it has shown. */
const coverAgainMs = 50;
const calibLeaveMs = 250;

const uiTestQuery = (): Query => (isCalibUiTestEnabled() ? { uiTest: "1" } : {});

export interface TestWindowEvents {
  mayClose(): boolean;
  onClosed(): void;
}

export type ToolWindows = ReturnType<typeof createToolWindows>;

/** The test window, and the draw and calibration windows, which exist only while it does. */
export function createToolWindows(edition: Edition) {
  const open = new Map<Kind, BrowserWindow>();
  const placing = createPlacing();
  /** Set from the wish to close the calibration window until it has closed. */
  let calibOutcome: { saved: boolean } | null = null;

  // A window can be destroyed while its entry is still in the map, so callers get null for it just
  // as for one that was never opened.
  function windowOf(kind: Kind): BrowserWindow | null {
    const window = open.get(kind) ?? null;
    return isLive(window) ? window : null;
  }

  function tellTest<Payload extends [] | [unknown]>(
    channel: EventChannel<Payload>,
    ...payload: NoInfer<Payload>
  ) {
    const test = windowOf("test");
    if (test) attempt(() => push(test, channel, ...payload));
  }

  function tellAll<Payload>(channel: EventChannel<[Payload]>, payload: NoInfer<Payload>) {
    for (const window of open.values()) attempt(() => push(window, channel, payload));
  }

  function destroy(window: BrowserWindow | null): void {
    if (isLive(window)) attempt(() => window.destroy());
  }

  function create(kind: Kind, options: BrowserWindowConstructorOptions, query: Query): BrowserWindow {
    const { page, title, backgroundColor } = kinds[kind];
    // The caller's options are spread first, so they can't override the settings below, such as
    // the hidden start that ready-to-show ends.
    const window = createPageWindow({
      ...options,
      show: false,
      frame: false,
      title: text(title),
      backgroundColor,
      icon: windowIcon(edition),
      webPreferences: { preload: preloadFile("vexilo"), backgroundThrottling: false },
    });
    open.set(kind, window);
    window.on("closed", () => {
      // The entry may already belong to a newer window of this kind, which the late closing of an
      // older one must not remove.
      if (open.get(kind) === window) open.delete(kind);
    });
    applyWindowIcon(window, edition);
    // The page's own title is the same in all three windows and in every language.
    window.on("page-title-updated", (event) => event.preventDefault());
    // Without its page a frameless window could not be closed, and the boards would never come back.
    const fail = (reason: unknown) => {
      // A load can also fail because its window has gone, and that is not worth reporting.
      if (isLive(window)) console.error(`[vexilo-hid] the page "${page}" failed:`, reason);
      destroy(window);
    };
    window.webContents.on("render-process-gone", (_event, { reason }) => setImmediate(fail, reason));
    loadPage(window, `vexilo/${page}`, { lang: currentLanguage(), ...query }).catch(fail);
    return window;
  }

  /** Answers the window only when it is a new one. */
  function openCovering(kind: "draw" | "calib", query: Query): BrowserWindow | null {
    // A window that is already there is covered and focused again, but the answer is null, so
    // callers don't attach their closed listeners to it a second time.
    const present = windowOf(kind);
    const test = windowOf("test");
    if (present) {
      coverDisplay(present);
      present.focus();
    }
    if (present || !test) return null;
    const { bounds } = displayOf(test);
    const fullscreen = process.platform === "darwin" ? {} : { fullscreen: true };
    const window = create(kind, { ...bounds, ...fullscreen, resizable: false, minimizable: false }, query);
    // Checked again at each delayed step, because by then the window may have gone, or the
    // calibration window may be leaving its covering state, which another coverDisplay would work
    // against.
    const stays = () => isLive(window) && !(kind === "calib" && calibOutcome);
    window.once("ready-to-show", () => {
      if (!stays()) return;
      window.setBounds(bounds);
      window.show();
      coverDisplay(window);
      window.focus();
      setTimeout(() => stays() && coverDisplay(window), coverAgainMs);
    });
    window.on("closed", () => windowOf("test")?.focus());
    return window;
  }

  function closeDrawWindow(): void {
    const draw = windowOf("draw");
    attempt(() => draw?.setAlwaysOnTop(false));
    destroy(draw);
  }

  function closeCalibOverlayWindow(payload?: { saved?: boolean }): void {
    const calib = windowOf("calib");
    // The first wish to close decides the outcome. After a call with saved true, the call that
    // comes without a payload when the test window closes changes nothing.
    if (!calib || calibOutcome) return;
    calibOutcome = { saved: Boolean(payload?.saved) };
    // On Windows the event comes from within the call that leaves full screen.
    uncover(calib, calibLeaveMs, () => setImmediate(destroy, calib));
  }

  /** False when there is none. */
  function focusTestWindow(): boolean {
    const test = windowOf("test");
    if (test?.isMinimized()) test.restore();
    test?.focus();
    return test !== null;
  }

  return {
    ...placing,
    tellTest,
    tellAll,
    closeDrawWindow,
    closeCalibOverlayWindow,
    isToolWindow: (window: BrowserWindow) => [...open.values()].includes(window),

    focusTestWindow,

    /** Why the window doesn't close. */
    showWrite(): void {
      focusTestWindow();
      tellTest(vexiloChannels.firm.onCloseHeld);
    },

    closeTestWindow: () => windowOf("test")?.close(),

    openTestWindow(workArea: Rectangle, { mayClose, onClosed }: TestWindowEvents): void {
      const window = create("test", { ...workArea, maximizable: false, fullscreenable: true }, uiTestQuery());
      window.once("ready-to-show", () => {
        window.setBounds(workArea);
        applyWindowIcon(window, edition);
        window.show();
        window.focus();
      });
      // Only an ordinary close asks mayClose. Electron's destroy emits no close event, so a failed
      // page and destroyAll end the window without asking.
      window.on("close", (event) => {
        if (!mayClose()) event.preventDefault();
      });
      // The calibration window is destroyed in a later turn of the event loop, so its own closed
      // handler runs after this onClosed, and its message to the test window is then dropped.
      window.on("closed", () => {
        placing.forgetWindow();
        closeCalibOverlayWindow();
        closeDrawWindow();
        onClosed();
      });
    },

    openDrawWindow(): void {
      openCovering("draw", {})?.on("closed", () => tellTest(vexiloChannels.onDrawClosed));
    },

    openCalibOverlayWindow({ mode, win10 }: CalibWindowOptions = {}, onClosed: () => void): void {
      const window = openCovering("calib", {
        mode: mode || "2",
        ...(win10 && { win10: "1" }),
        ...uiTestQuery(),
      });
      if (!window) return;
      // The check runs in the deferred turn and not when the event fires, so a closing that begins
      // in between still stops the step.
      const unlessClosing = (step: () => void) => () =>
        setImmediate(() => isLive(window) && !calibOutcome && attempt(step));
      window.on(
        "enter-full-screen",
        unlessClosing(() => window.setBounds(displayOf(windowOf("test")).bounds)),
      );
      // Points taken in a smaller window would calibrate the frame wrongly.
      window.on(
        "leave-full-screen",
        unlessClosing(() => coverDisplay(window)),
      );
      // A window that ends without closeCalibOverlayWindow, for instance when its page fails,
      // counts as not saved. The outcome must be reset here, or the next calibration window would
      // never pass its stays check and would remain hidden.
      window.on("closed", () => {
        const outcome = calibOutcome ?? { saved: false };
        calibOutcome = null;
        onClosed();
        tellTest(vexiloChannels.onCalibClosed, outcome);
      });
    },

    destroyAll(): void {
      // The test window goes last, so its closed handler finds neither of the others left to
      // close.
      for (const kind of ["draw", "calib", "test"] as const) destroy(windowOf(kind));
    },

    // The titles come from text, which isn't given the language, so the texts must have been
    // switched before this is called.
    broadcastVexiloLanguage(language: string): void {
      for (const [kind, window] of open) {
        attempt(() => {
          push(window, vexiloChannels.onLanguageChange, { language });
          window.setTitle(text(kinds[kind].title));
        });
      }
    },
  };
}
