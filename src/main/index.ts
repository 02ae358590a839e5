import { join } from "node:path";
import { app, clipboard, type Event, session } from "electron";
import { channels } from "../shared/channels.ts";
import { createHookList } from "../shared/hooks.ts";
import { registerAi } from "./ai/register.ts";
import { installAppMenu } from "./appMenu.ts";
import { createBoardWindow } from "./boardWindow.ts";
import { answer, listen, push } from "./channels.ts";
import { registerConfig } from "./config/channels.ts";
import { createConfigStore } from "./config/store.ts";
import { handOverToX11 } from "./displayServer.ts";
import { registerFiles } from "./files/channels.ts";
import { writesFiles } from "./files/replaceFile.ts";
import { createBoards } from "./hid/boards.ts";
import { registerBoards } from "./hid/register.ts";
import { applyDockIcon } from "./icons.ts";
import { launchedEdition } from "./launch.ts";
import { pageWindows } from "./pageWindows.ts";
import { restrictPermissions } from "./permissions.ts";
import { registerPhones } from "./phones/register.ts";
import { createQuitGate } from "./quitGate.ts";
import { registerRecording } from "./recording/register.ts";
import { applyRunAtStartup } from "./runAtStartup.ts";
import type { Host, HostHooks } from "./service.ts";
import { stopSpellChecking } from "./spelling.ts";
import { createSplash } from "./splash/window.ts";
import { setLanguage } from "./texts.ts";
import { registerVexilo } from "./vexilo/register.ts";

const mac = process.platform === "darwin";
const linux = process.platform === "linux";
/** On Linux the board window has to exist before the splash, to lie below it. */
const linuxSplashDelayMs = 400;

const edition = launchedEdition();
const { add, call: tell } = createHookList<HostHooks>();
const gate = createQuitGate({
  askPage() {
    const window = board.loadedWindow();
    if (window) push(window, channels.onExitRequested);
    return window !== null;
  },
  // On macOS people quit through the system, and a slow drive has its time. Elsewhere the computer shuts down.
  mayTakeLonger: () => mac && writesFiles(),
  tell,
  quit() {
    for (const window of pageWindows()) window.setClosable(true);
    app.quit();
  },
});
const splash = createSplash(edition);
const board = createBoardWindow({
  edition,
  quitting: gate.quitting,
  onReady: splash.boardReady,
  onDesktop: (away) => tell("onDesktop", away),
  onPageGone() {
    gate.hold(false);
    tell("onBoardPageGone");
  },
});
const config = createConfigStore({
  file: join(app.getPath("userData"), "config.json"),
  folders: { desktop: userFolder("desktop"), documents: userFolder("documents") },
  applyRunAtStartup: (enabled) => applyRunAtStartup(enabled, edition),
  async onApplied(applied) {
    await setLanguage(applied.language);
    if (mac) installAppMenu(edition);
    tell("onConfig", applied);
  },
});
const host: Host = { edition, config, boards: createBoards(), board, quitting: gate.quitting, add, tell };

if (linux) {
  app.commandLine.appendSwitch("enable-transparent-visuals");
  app.commandLine.appendSwitch("class", edition.windowClass);
  app.setDesktopName(edition.windowClass);
}
// A call that a drive never answers keeps its thread, and with the last one nothing could be stored on any drive.
// Windows takes the number only from outside, but ends such calls itself.
process.env.UV_THREADPOOL_SIZE ??= "64";
// With its terminal or pipe gone, every line logged would be an uncaught exception, which is logged, without end.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
process.on("uncaughtException", (error) => console.error("[main] uncaughtException", error));
process.on("unhandledRejection", (error) => console.error("[main] unhandledRejection", error));

const handedOver = app.isPackaged && handOverToX11();
const onlyInstance = !handedOver && app.requestSingleInstanceLock();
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
  stopSpellChecking(session.defaultSession);

  answer(channels.copyText, (text) => (typeof text === "string" ? clipboard.writeText(text) : undefined));
  listen(channels.quit, gate.pageDone);
  listen(channels.holdExit, (asking) => {
    gate.hold(asking);
    if (asking) board.bringToFront();
  });
  listen(channels.showDesktop, board.showDesktop);
  listen(channels.leaveDesktop, board.requestLeaveDesktop);

  const { language, boardColor, runAtStartup } = await config.load();
  applyRunAtStartup(runAtStartup, edition);

  // Every service joins by one line; service.ts says how.
  registerConfig(config);
  registerFiles(host);
  registerBoards(host);
  registerAi(host);
  registerRecording(host);
  registerPhones(host);
  registerVexilo(host);

  const openSplash = () => {
    if (!gate.quitting()) splash.open(language);
  };
  if (linux) setTimeout(openSplash, linuxSplashDelayMs);
  else openSplash();

  const openBoard = () => board.open(edition.boardColor ?? boardColor);
  openBoard();
  tell("onBoardOpened");
  app.on("activate", () => {
    if (pageWindows().length === 0) openBoard();
    else board.activated();
  });
}

function passGate(event: Event): void {
  if (!gate.request()) event.preventDefault();
}

// A second start has nothing to save or stop.
if (onlyInstance) app.on("before-quit", passGate);
// The window of the chat pages may outlast the last page; without a listener Electron would quit on macOS too.
app.on("window-all-closed", () => {});
app.on("browser-window-created", (_event, window) => {
  // Windows shuts down without "before-quit".
  window.on("query-session-end", passGate);
  window.on("closed", () => {
    if (pageWindows().length > 0 || gate.quitting()) return;
    if (mac) tell("stop");
    else app.quit();
  });
});
