import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type {
  HandlerDetails,
  Input,
  NativeImage,
  Rectangle,
  Session,
  WebContents,
  WebFrameMain,
  WebPreferences,
  WindowOpenHandlerResponse,
} from "electron";
import type { PageTarget } from "./chromium.ts";
import { judgeCapture } from "./displayCapture.ts";
import { engine } from "./engine.ts";
import { bury, createEvent } from "./events.ts";
import { answerFilePath } from "./filePath.ts";
import { receiveFromPage } from "./ipcMain.ts";
import { captureAddress, type PreloadSettings } from "./messages.ts";
import { decodePixels, imageOf } from "./nativeImage.ts";
import { createPageInput } from "./pageInput.ts";
import { createPageLoading } from "./pageLoading.ts";
import type { Part } from "./part.ts";
import type { Protocol, ProtocolSession } from "./protocol.ts";
import { applyPermissions } from "./session.ts";

interface WebContentsHost {
  session: Session;
  preferences: WebPreferences;
  page: Promise<PageTarget>;
  onFirstPaint(): void;
  /** The person closes the window by the means of the desktop. */
  onCloseRequest(): void;
  focus(): void;
}

export interface PageControl {
  contents: WebContents;
  destroy(): void;
}

type OpenHandler = (details: HandlerDetails) => WindowOpenHandlerResponse;

/** Pages ask here whether they may have a key; it looks like a file of theirs, so that their policy allows it. */
const keysAddress = "file:///browser-shell/keys";

const leavingMs = 1000;

const ignoreEnd = () => {};
let lastId = 0;

function preloadFunction(file: string | undefined): string {
  return file ? `function (require, module, exports, process) { ${readFileSync(file, "utf8")}\n}` : "null";
}

/** Electron's webContents: the page of a window or a view. */
export function createWebContents(host: WebContentsHost): PageControl {
  const link = engine().links.open((message, answer) => {
    if (destroyed || answerFilePath(host.page, message, answer)) return;
    receiveFromPage(contents, message, answer);
  });
  let address = "";
  let mainFrame = "";
  /** Chromium's name for the newest document. */
  let documentId = "";
  let openHandler: OpenHandler | undefined;
  /** A load that the program asked for; pages' own wishes need its consent. */
  let loading: { finish(): void; fail(error: Error): void } | undefined;
  /** A page asks the same question before it leaves as before its window closes. */
  let leavingSince = Number.NEGATIVE_INFINITY;
  let painted = false;
  let destroyed = false;
  let prepared: Promise<void> | undefined;
  /** Loads that the program has asked for and that haven't ended, also before Chromium hears of them. */
  let askedLoads = 0;
  const progress = createPageLoading(
    (name, ...args) => destroyed || contents.emit(name, ...args),
    () => askedLoads > 0,
  );
  const input = createPageInput(host.page);

  /** Pages wait for the answer before they go on with a key. */
  function judgeKey(
    session: ProtocolSession,
    { requestId, request }: Protocol.Fetch.requestPausedPayload,
  ): void {
    const input: Input = JSON.parse(decodeURIComponent(request.url.slice(keysAddress.length + 1)));
    const event = createEvent({});
    contents.emit("before-input-event", event, input);
    const body = Buffer.from(event.defaultPrevented ? "refused" : "").toString("base64");
    session.send("Fetch.fulfillRequest", { requestId, responseCode: 200, body }).catch(ignoreEnd);
  }

  async function answerCapture(
    session: ProtocolSession,
    { requestId, request }: Protocol.Fetch.requestPausedPayload,
  ): Promise<void> {
    const body = Buffer.from(await judgeCapture(contents, request.url)).toString("base64");
    session.send("Fetch.fulfillRequest", { requestId, responseCode: 200, body }).catch(ignoreEnd);
  }

  function judgeNavigation(
    session: ProtocolSession,
    { requestId, request, frameId }: Protocol.Fetch.requestPausedPayload,
  ): void {
    const isMainFrame = frameId === mainFrame;
    if (isMainFrame) leavingSince = Number.NEGATIVE_INFINITY;
    const event = createEvent({ url: request.url, isMainFrame, isSameDocument: false });
    if (!isMainFrame || !loading) contents.emit("will-frame-navigate", event);
    const answer = event.defaultPrevented
      ? session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      : session.send("Fetch.continueRequest", { requestId });
    answer.catch(ignoreEnd);
  }

  /** The window itself is closed before it loads anything; Chromium may tell of it before or after its address. */
  function judgePopup({ url }: Protocol.Page.windowOpenPayload): void {
    if (destroyed) return;
    openHandler?.({
      url,
      frameName: "",
      features: "",
      disposition: "new-window",
      referrer: { url: address, policy: "default" },
    });
  }

  function reportFirstPaint(): void {
    if (painted) return;
    painted = true;
    host.onFirstPaint();
  }

  function follow({ loaderId, name }: Protocol.Page.lifecycleEventPayload): void {
    if (loaderId !== documentId) return;
    if (name === "commit") {
      link.expectDocument();
    } else if (name === "firstPaint") {
      reportFirstPaint();
    } else if (name === "DOMContentLoaded") {
      contents.emit("dom-ready");
    } else if (name === "load") {
      loading?.finish();
      contents.emit("did-finish-load", createEvent({}));
      // On a real screen a window that nobody sees yet is minimised and doesn't paint.
      if (!engine().chromium.headless) reportFirstPaint();
    }
  }

  function listen(session: ProtocolSession): void {
    session.on("Page.lifecycleEvent", follow);
    session.on("Page.windowOpen", judgePopup);
    const leave = ({ frameId }: { frameId: string }) => {
      if (frameId === mainFrame) leavingSince = performance.now();
    };
    session.on("Page.frameRequestedNavigation", leave);
    session.on("Page.frameStartedNavigating", (navigation) => {
      leave(navigation);
      const { frameId, loaderId, navigationType, url } = navigation;
      // The empty document that a window begins with may still be loading when the program's address is on its way.
      if (frameId !== mainFrame || navigationType.startsWith("sameDocument") || url === "about:blank") return;
      documentId = loaderId;
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.loaderId === documentId) address = frame.unreachableUrl ?? frame.url;
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId !== mainFrame) return;
      address = url;
      contents.emit("did-navigate-in-page", createEvent({}), url, true);
    });
    progress.listen(session, mainFrame);
    session.on("Inspector.targetCrashed", () => {
      contents.emit("render-process-gone", createEvent({}), { reason: "crashed", exitCode: 1 });
    });
    session.on("Page.javascriptDialogOpening", async ({ type }) => {
      // A busy page may ask long after its load has begun.
      const leaving = progress.isWaitingForResponse() || performance.now() - leavingSince < leavingMs;
      const closing = type === "beforeunload" && !leaving;
      await session.send("Page.handleJavaScriptDialog", { accept: !closing }).catch(ignoreEnd);
      if (closing && !destroyed) host.onCloseRequest();
    });
    session.on("Fetch.requestPaused", (request) => {
      if (request.request.url.startsWith(keysAddress)) judgeKey(session, request);
      else if (request.request.url.startsWith(captureAddress)) void answerCapture(session, request);
      else judgeNavigation(session, request);
    });
  }

  const session = host.page.then(async ({ id, session }) => {
    mainFrame = id;
    listen(session);
    await Promise.all([
      session.send("Page.enable"),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      session.send("Fetch.enable", {
        patterns: [
          { resourceType: "Document" },
          { urlPattern: `${keysAddress}*` },
          { urlPattern: `${captureAddress}*` },
        ],
      }),
      // Keeps a page awake in a hidden window.
      session.send("Emulation.setFocusEmulationEnabled", {
        enabled: host.preferences.backgroundThrottling === false,
      }),
      session.send("Runtime.runIfWaitingForDebugger"),
    ]);
    return session;
  });
  // The window may close before its page is there.
  session.catch(ignoreEnd);

  async function prepareDocuments(): Promise<void> {
    const settings: PreloadSettings = {
      address: link.address,
      crossing: randomUUID(),
      ...(contents.listenerCount("before-input-event") > 0 ? { keysAddress } : {}),
      versions: process.versions,
      platform: process.platform,
    };
    const library = readFileSync(join(__dirname, "page.js"), "utf8");
    const preload = preloadFunction(host.preferences.preload);
    // Frames inside the page are none of the host's business.
    const onTop = (code: string) => `if (window === window.top) { ${library}\n${code} }`;
    const { send } = await session;
    const refused = await applyPermissions(contents);
    await Promise.all([
      send("Page.addScriptToEvaluateOnNewDocument", {
        source: onTop(
          `browserShell.startPage(${JSON.stringify(settings.crossing)}, ${JSON.stringify(refused)});`,
        ),
      }),
      send("Page.addScriptToEvaluateOnNewDocument", {
        worldName: "preload",
        source: onTop(`browserShell.startPreload(${JSON.stringify(settings)}, ${preload});`),
      }),
    ]);
  }

  async function load(url: string, reloads: boolean): Promise<void> {
    // Later the address is that of the page that is there, until another has come.
    address ||= url;
    prepared ??= prepareDocuments();
    await prepared;
    const { send } = await session;
    loading?.fail(new Error(`ERR_ABORTED by the load of '${url}'`));
    await new Promise<void>((finish, fail) => {
      loading = { finish, fail };
      if (reloads) {
        send("Page.reload").catch(fail);
        return;
      }
      send("Page.navigate", { url }).then(({ errorText }) => {
        if (!errorText) return;
        progress.failed(errorText, url);
        fail(new Error(`${errorText} loading '${url}'`));
      }, fail);
    }).finally(() => {
      if (askedLoads === 1) loading = undefined;
    });
    // Else Back, by a key, a button or a swipe, would lead to the empty document that the window began with.
    await send("Page.resetNavigationHistory").catch(ignoreEnd);
    // Chromium asks a page whether its window may close only once a person has used it.
    send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(ignoreEnd);
  }

  function askForLoad(url: string, reloads: boolean): Promise<void> {
    askedLoads += 1;
    progress.begin();
    const loaded = load(url, reloads).finally(() => {
      askedLoads -= 1;
      progress.update();
    });
    // Nobody has to wait for a load, so a failed one alone is no unhandled error.
    loaded.catch(ignoreEnd);
    return loaded;
  }

  /** In the document that is there now, whatever it still loads. */
  async function evaluate(expression: string, userGesture: boolean): Promise<unknown> {
    const { send } = await session;
    await input.played();
    const { result, exceptionDetails } = await send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  const members = {
    id: ++lastId,
    session: host.session,
    mainFrame: {
      parent: null,
      get url() {
        return address;
      },
      // As in Electron, a document that goes away takes its answer with it.
      executeJavaScript: (code, userGesture = false) =>
        evaluate(code, userGesture).catch((error: Error) =>
          /navigated|destroyed/.test(error.message) ? new Promise<never>(() => {}) : Promise.reject(error),
        ),
    } satisfies Part<WebFrameMain> as WebFrameMain,

    loadURL: (url: string) => askForLoad(url, false),

    reload: () => void askForLoad(address, true),

    send(channel: string, ...args: unknown[]): void {
      link.send(["event", channel, args]);
    },

    async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
      await session;
      await input.played();
      await progress.stopped();
      return evaluate(code, userGesture);
    },

    async capturePage({ x, y, width, height }: Rectangle): Promise<NativeImage> {
      if (![x, y, width, height].every(Number.isInteger)) throw new TypeError("Error processing argument");
      const clip = { x, y, width, height, scale: 1 };
      const { data } = await (await session).send("Page.captureScreenshot", { clip });
      return imageOf(decodePixels(Buffer.from(data, "base64")));
    },

    setWindowOpenHandler(handler: OpenHandler): void {
      openHandler = handler;
    },

    isLoading: progress.isLoading,
    isWaitingForResponse: progress.isWaitingForResponse,
    paste: input.paste,
    selectAll: input.selectAll,

    sendInputEvent(event): void {
      if (!("keyCode" in event)) throw new Error("The browser shell plays only keys");
      input.key(event);
    },

    focus: host.focus,

    forcefullyCrashRenderer(): void {
      host.page.then((page) => page.session.send("Page.crash")).catch(ignoreEnd);
    },

    isDestroyed: () => destroyed,
  } satisfies Part<WebContents>;

  const contents = Object.assign(new EventEmitter(), members) as unknown as WebContents;

  return {
    contents,
    destroy() {
      destroyed = true;
      link.close();
      loading?.fail(new Error("The window was closed"));
      bury(contents, Object.keys(members));
    },
  };
}
