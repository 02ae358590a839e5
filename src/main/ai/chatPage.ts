import { once } from "node:events";
import { withTimeout } from "../../shared/withTimeout.ts";
import { chatServices } from "../config/chatServices.ts";
import { alreadyThere, isWebAddress, pageKind } from "./addresses.ts";
import { createForeignView } from "./foreignView.ts";
import { pageScript } from "./pageScripts.ts";
import { type Wanted, whileWanted } from "./work.ts";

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
  /** Of the document that is there; empty before the first and after a failure. The view itself may tell the next one's. */
  let address = "";
  let documents = 0;
  /** Nobody waits any longer for what the document still loads: behind a firewall some of it never comes. */
  let complete = false;
  /** Pictures were pasted and not sent. */
  let leftovers = false;
  let misses = 0;
  let loading: { url: string; arrived: Promise<boolean> } | null = null;

  const alive = () => !gone && !contents.isDestroyed();
  const url = () => (alive() ? address : "");
  const settledOn = (target: string) =>
    alreadyThere(url(), target) && !contents.isWaitingForResponse() && (complete || !contents.isLoading());

  /** What comes back is the page's word, and has to be checked. */
  async function run({ text }: { text: string }, ms = scriptMs): Promise<unknown> {
    if (!url()) throw new Error("There is no chat page");
    const asked = documents;
    /** Nothing else tells that a document went away with its answer. */
    const isThere = () => alive() && documents === asked;
    let answered = false;
    // The frame's own method: that of the contents waits until everything has loaded.
    const answer = contents.mainFrame.executeJavaScript(text).finally(() => {
      answered = true;
      misses = 0;
    });
    try {
      return await whileWanted(withTimeout(answer, ms), isThere);
    } finally {
      // While another is loading, the one that was asked needn't answer.
      if (!answered && !loading && isThere()) misses += 1;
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

  async function settle(target: string): Promise<boolean> {
    if (alive() && contents.isLoading()) await once(contents, "did-stop-loading");
    return settledOn(target);
  }

  async function arrive(target: string, ended: Promise<boolean>, ms = loadMs): Promise<boolean> {
    const arrived = withTimeout(ended, ms).catch(() => {
      if (loading === own) {
        misses += 1;
        complete = address !== "";
      }
      return settledOn(target);
    });
    const own = { url: target, arrived };
    loading = own;
    try {
      return await arrived;
    } finally {
      if (loading === own) loading = null;
    }
  }

  /** True when the page is at the address. */
  async function load(target: string, latest = performance.now() + loadMs): Promise<boolean> {
    const left = latest - performance.now();
    if (!alive() || left <= 0) return false;
    if (settledOn(target)) return true;
    // The one that is under way, as the warm-up's, may fail long before our own time is over.
    if (loading?.url === target) return (await loading.arrived) || load(target, latest);
    const underWay = !loading && alreadyThere(url(), target);
    // A load also fails when the page sends itself on before it is complete, and may still arrive then.
    const onFailure = () => settle(target);
    return arrive(target, underWay ? settle(target) : contents.loadURL(target).then(alive, onFailure), left);
  }

  /**
   * By loading the page again: sites have nothing else in common that takes a pasted picture away. Some lose the
   * conversation with it, so not after a question that the person has sent by hand.
   */
  async function dropLeftovers(): Promise<boolean> {
    // A page that is too busy to tell may be taking the picture in.
    leftovers &&= await run(pageScript("holdsDraft")).then((holds) => holds === true, alive);
    if (!alive() || !leftovers) return alive();
    const target = url();
    contents.reload();
    return (await arrive(target, settle(target))) && !leftovers;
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
  contents.on("did-navigate", (_event, to) => {
    address = to;
    documents += 1;
    complete = false;
    leftovers = false;
  });
  contents.on("did-navigate-in-page", (_event, to, isMainFrame) => {
    if (isMainFrame) address = to;
  });
  contents.on("did-stop-loading", () => {
    complete = address !== "";
  });
  contents.on("did-fail-load", (_event, code, _description, _address, isMainFrame) => {
    if (!isMainFrame || code === aborted) return;
    address = "";
    leftovers = false;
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
    /** Another page is on its way. */
    isLeaving: () => alive() && contents.isWaitingForResponse(),
    /** True until the document moves to another address or gives way to another, be it the same one anew. */
    stays(): Wanted {
      const [document, place] = [documents, url()];
      return () => documents === document && url() === place;
    },
    /** False once the page has been silent for some eight seconds. */
    responsive: () => alive() && misses < mostMisses,
    /** Whether a load can be left to this view. A page that was once too slow gets a second chance. */
    usable: async () => alive() && (misses === 0 || loading !== null || (await answers())),
    load: (target: string) => load(target),
    run,
    confirms,
    answers,
    injectScripts,
    /** Before a question, with which pictures of an earlier one would go out that was never sent. */
    dropLeftovers,

    focus: () => contents.focus(),
    paste: () => contents.paste(),
    pastePicture(): void {
      leftovers = true;
      contents.paste();
    },
    noteSent(): void {
      leftovers = false;
    },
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
