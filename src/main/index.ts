import { join } from "node:path";
import { app, clipboard, type Event, session } from "electron";
import { channels } from "../shared/channels.ts";
import { installAppMenu } from "./appMenu.ts";
import { createBoard } from "./boardWindow.ts";
import { answer, listen, push } from "./channels.ts";
import { registerConfig } from "./config/channels.ts";
import { createConfigStore } from "./config/store.ts";
import { registerFiles } from "./files/channels.ts";
import { createBoards } from "./hid/boards.ts";
import { applyDockIcon } from "./icons.ts";
import {
  broadcastVexiloLanguage,
  closeAiWindow,
  registerLaterServices,
  releaseRecordingIndicator,
  shutdownVexilo,
  stopUpload,
  warmAiWindow,
} from "./laterServices.ts";
import { launchedEdition } from "./launch.ts";
import { pageWindows, pushToPages } from "./pageWindows.ts";
import { restrictPermissions } from "./permissions.ts";
import { applyRunAtStartup } from "./runAtStartup.ts";
import { createSplash } from "./splash/window.ts";
import { setLanguage } from "./texts.ts";

const mac = process.platform === "darwin";
const linux = process.platform === "linux";
/** On Linux the board window has to exist before the splash, to lie below it. */
const linuxSplashDelayMs = 400;
/** How long a page may take to end its recording and to save its work before the program ends without it. */
const exitLimitMs = 30_000;

let quitting = false;
let exitLimit: NodeJS.Timeout | undefined;

const edition = launchedEdition();
const boards = createBoards();
const splash = createSplash(edition);
const board = createBoard({ edition, quitting: () => quitting, onReady: splash.boardReady });
const config = createConfigStore({
  file: join(app.getPath("userData"), "config.json"),
  folders: { desktop: userFolder("desktop"), documents: userFolder("documents") },
  applyRunAtStartup: (enabled) => applyRunAtStartup(enabled, edition),
  onApplied({ language }) {
    setLanguage(language);
    broadcastVexiloLanguage(language);
    if (mac) installAppMenu(edition);
  },
});

if (linux) {
  app.commandLine.appendSwitch("enable-transparent-visuals");
  app.commandLine.appendSwitch("class", edition.windowClass);
  app.setDesktopName(edition.windowClass);
}
process.on("uncaughtException", (error) => console.error("[main] uncaughtException", error));
process.on("unhandledRejection", (error) => console.error("[main] unhandledRejection", error));

const onlyInstance = app.requestSingleInstanceLock();
if (onlyInstance) app.on("second-instance", board.bringToFront);
else app.quit();

installAppMenu(edition);
if (onlyInstance) app.whenReady().then(start);

/** Windows knows no path of a folder that lies on a network out of reach. */
function userFolder(name: "desktop" | "documents"): string {
  try {
    return app.getPath(name);
  } catch {
    return app.getPath("home");
  }
}

async function start(): Promise<void> {
  applyDockIcon(edition);
  if (process.platform === "win32") app.setAppUserModelId(edition.appUserModelId);
  restrictPermissions(session.defaultSession);

  registerFiles({ userData: app.getPath("userData"), shareDirectory: config.shareDirectory });
  registerConfig(config);
  registerLaterServices();
  answer(channels.copyText, (text) => clipboard.writeText(text));

  const { language, boardColor, runAtStartup } = await config.load();
  applyRunAtStartup(runAtStartup, edition);

  answer(channels.refreshBoards, boards.refreshBoards);
  answer(channels.setBoardPosition, boards.setBoardPosition);
  answer(channels.clearBoardPosition, boards.clearBoardPosition);
  boards.startFrames((frame) => pushToPages(channels.onBoardsFrame, frame));
  boards.startHulls((hull) => pushToPages(channels.onBoardsHull, hull));
  boards.startShortcuts((shortcut) => pushToPages(channels.onBoardsShortcut, shortcut));
  boards.startBoardWatch((snapshot) => pushToPages(channels.onBoardsChanged, snapshot));
  if (edition.meeting) {
    listen(channels.ackBoardShortcut, boards.pulseShortcutLed);
    listen(channels.setMeetingPenLamp, boards.setMeetingPenLamp);
  }
  listen(channels.quit, quitApp);
  listen(channels.holdExit, () => {
    stopExitLimit();
    board.bringToFront();
  });
  listen(channels.showDesktop, board.showDesktop);
  listen(channels.leaveDesktop, board.requestLeaveDesktop);

  const openSplash = () => {
    if (!quitting) splash.open(language);
  };
  if (linux) setTimeout(openSplash, linuxSplashDelayMs);
  else openSplash();

  const openBoard = () => board.open(edition.boardColor ?? boardColor);
  openBoard();
  if (!edition.meeting) warmAiWindow();
  app.on("activate", () => {
    if (pageWindows().length === 0) openBoard();
    else board.activated();
  });
}

function endServices(): void {
  closeAiWindow();
  stopUpload();
  releaseRecordingIndicator();
}

function stopExitLimit(): void {
  clearTimeout(exitLimit);
  exitLimit = undefined;
}

function allowQuit(): void {
  quitting = true;
  stopExitLimit();
  for (const window of pageWindows()) window.setClosable(true);
}

/** The page has saved its work and wants to end the program. */
function quitApp(): void {
  endServices();
  allowQuit();
  app.quit();
}

/** The system wants to end the program, as by Command+Q: the page saves its work first and then calls quitApp. */
function letPageExit(event: Event): boolean {
  const window = quitting ? null : board.loadedWindow();
  if (!window) return false;
  event.preventDefault();
  push(window, channels.onExitRequested);
  exitLimit ??= setTimeout(quitApp, exitLimitMs);
  return true;
}

app.on("before-quit", (event) => {
  if (letPageExit(event)) return;
  endServices();
  boards.setMeetingPenLamp(null);
  allowQuit();
});

// The window of the chat pages may outlast the last page; without a listener Electron would quit on macOS too.
app.on("window-all-closed", () => {});
app.on("browser-window-created", (_event, window) => {
  // Windows shuts down without the event above.
  window.on("query-session-end", letPageExit);
  window.on("closed", () => {
    if (pageWindows().length > 0) return;
    shutdownVexilo();
    endServices();
    if (!mac) app.quit();
  });
});
