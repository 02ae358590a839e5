import { once } from "node:events";
import { withTimeout } from "../../shared/withTimeout.ts";
import { chatServices } from "../config/chatServices.ts";
import { alreadyThere, isWebAddress, pageKind } from "./addresses.ts";
import { createForeignView } from "./foreignView.ts";
import { pageScript } from "./pageScripts.ts";

const loadMs = 20_000;
const scriptMs = 2500;
/** So many scripts in a row without an answer, and nobody waits for this page any longer. */
const mostMisses = 3;
/** Chromium's code for a load that another took the place of. */
const aborted = -3;

export type ChatPage = ReturnType<typeof createChatPage>;

/** The view with a chat service's own page. The page may hang, die or lie: every wait for it has a bound. */
export function createChatPage() {
  const view = createForeignView("persist:ai");
  const contents = view.webContents;
  let gone = false;
  /** A page that could not be loaded keeps the address that it was to have. */
  let failed = false;
  let misses = 0;
  let loading: { url: string; arrived: Promise<boolean> } | null = null;

  const alive = () => !gone && !contents.isDestroyed();
  const url = () => (alive() && !failed ? contents.getURL() : "");
  const settledOn = (target: string) => alreadyThere(url(), target) && !contents.isLoading();

  /** What comes back is the page's word, and has to be checked. */
  async function run({ text }: { text: string }, ms = scriptMs): Promise<unknown> {
    if (!alive()) throw new Error("The chat page is gone");
    let answered = false;
    const answer = contents.executeJavaScript(text).finally(() => {
      answered = true;
      misses = 0;
    });
    try {
      return await withTimeout(answer, ms);
    } finally {
      // Scripts wait for a load to end, which has a bound of its own.
      if (!answered && !loading) misses += 1;
    }
  }

  /** Only an exact true counts. */
  const confirms = async (script: { text: string }) => (await run(script).catch(() => false)) === true;
  const answers = () => confirms({ text: "true" });

  async function injectScripts(): Promise<void> {
    const script =
      pageKind(url()) === "chatgpt"
        ? pageScript("chatGptInstall", chatServices.chatgpt.origins)
        : pageScript("peekInstall");
    await run(script).catch(() => {});
  }

  async function arrive(target: string, underWay: boolean): Promise<boolean> {
    async function settle(): Promise<boolean> {
      if (alive() && contents.isLoading()) await once(contents, "did-stop-loading");
      return settledOn(target);
    }
    // A load also fails when the page sends itself on before it is complete, and may still arrive then.
    const ended = underWay ? settle() : contents.loadURL(target).then(alive, settle);
    try {
      return await withTimeout(ended, loadMs);
    } catch {
      if (!failed) misses += 1;
      return settledOn(target);
    }
  }

  /** True when the page is at the address; those who ask for the same one share one load. */
  async function load(target: string): Promise<boolean> {
    if (!alive()) return false;
    if (settledOn(target)) return true;
    if (loading?.url === target) return loading.arrived;
    const own = { url: target, arrived: arrive(target, !loading && alreadyThere(url(), target)) };
    loading = own;
    try {
      return await own.arrived;
    } finally {
      if (loading === own) loading = null;
    }
  }

  contents.setWindowOpenHandler((wanted) => {
    if (isWebAddress(wanted.url)) contents.loadURL(wanted.url).catch(() => {});
    return { action: "deny" };
  });
  contents.on("will-frame-navigate", (event) => {
    if (event.isMainFrame && !isWebAddress(event.url)) event.preventDefault();
  });
  // Otherwise a page with an unsent draft could refuse to make way for another model.
  contents.on("will-prevent-unload", (event) => event.preventDefault());
  contents.on("did-navigate", () => {
    failed = false;
  });
  contents.on("did-fail-load", (_event, code, _description, _address, isMainFrame) => {
    if (isMainFrame && code !== aborted) failed = true;
  });
  contents.on("render-process-gone", () => {
    gone = true;
  });
  contents.on("dom-ready", injectScripts);
  contents.on("did-finish-load", injectScripts);

  function tapKey(keyCode: string, modifiers: ("control" | "meta")[] = []): void {
    contents.sendInputEvent({ type: "keyDown", keyCode, modifiers });
    contents.sendInputEvent({ type: "keyUp", keyCode, modifiers });
  }

  return {
    view,
    alive,
    /** Empty while no page is there. */
    url,
    /** False once the page has been silent for some eight seconds. */
    responsive: () => alive() && misses < mostMisses,
    /** Whether a load can be left to this view. A page that was once too slow gets a second chance. */
    usable: async () => alive() && (misses === 0 || loading !== null || (await answers())),
    load,
    run,
    confirms,
    answers,
    injectScripts,

    focus: () => contents.focus(),
    paste: () => contents.paste(),
    tapKey,

    /** Editors listen for the key. Text fields on macOS leave it to the menu, which never hears of a played one. */
    selectAll(): void {
      tapKey("A", [process.platform === "darwin" ? "meta" : "control"]);
      contents.selectAll();
    },

    close(): void {
      if (contents.isDestroyed()) return;
      // A process that hangs might be given the site's next page as well.
      if (!gone && misses > 0) contents.forcefullyCrashRenderer();
      gone = true;
      contents.close();
    },
  };
}
