import { once } from "node:events";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { wait } from "../../shared/wait.ts";
import { withTimeout } from "../../shared/withTimeout.ts";
import { chatServices } from "../config/chatServices.ts";
import { before } from "../waits.ts";
import { alreadyThere, isWebAddress, pageKind, reachedPortal } from "./addresses.ts";
import { createForeignView } from "./foreignView.ts";
import { type PageScript, pageScript } from "./pageScripts.ts";

const loadMs = 20_000;
const scriptMs = 2500;
/** For a page that may be busy with pictures. */
const busyMs = 22_000;
const pulseMs = 500;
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
  /** Ends with the document that is there: nothing else tells that it went away with its answers. */
  let document = new AbortController();
  /** Ends when the document moves to another address, too. */
  let place = new AbortController();
  /** Nobody waits any longer for what the document still loads: behind a firewall some of it never comes. */
  let complete = false;
  /** The address of the model whose page was asked for last. */
  let sentTo = "";
  /** Of the one to which the document that is there belongs, wherever its conversation has taken it. */
  let model = "";
  /** Where pictures were pasted that weren't sent. A site may keep them over a reload. */
  let leftovers: { model: string; document: AbortSignal } | null = null;
  /** How many pictures stood round the input before the latest question's came. */
  let furniture = 0;
  let misses = 0;
  let loading: { url: string; arrived: Promise<boolean> } | null = null;

  const alive = () => !gone && !contents.isDestroyed();
  const url = () => (alive() ? address : "");
  /** Another model may have its page below the address of this one. */
  const isAt = (target: string) => model === target && alreadyThere(url(), target);
  const settledOn = (target: string) =>
    isAt(target) && !contents.isWaitingForResponse() && (complete || !contents.isLoading());

  // Who hears of an end may ask for the next signal at once.
  function moveOn(): void {
    const left = place;
    place = new AbortController();
    left.abort(new Error("The page has moved on"));
  }

  function endDocument(): void {
    const left = document;
    document = new AbortController();
    left.abort(new Error("The page has gone"));
    moveOn();
  }

  function end(): void {
    gone = true;
    document.abort(new Error("The page has ended"));
    place.abort(document.signal.reason);
  }

  /** What comes back is the page's word, and has to be checked. */
  async function run({ text }: PageScript<unknown>, ms = scriptMs): Promise<unknown> {
    if (!url()) throw new Error("There is no chat page");
    const { signal } = document;
    let answered = false;
    // The frame's own method: that of the contents waits until everything has loaded.
    const answer = contents.mainFrame.executeJavaScript(text).finally(() => {
      answered = true;
      misses = 0;
    });
    try {
      return await before(signal, withTimeout(answer, ms));
    } finally {
      // While another is loading, the one that was asked needn't answer.
      if (!answered && !loading && !signal.aborted) misses += 1;
    }
  }

  /** Only an exact true counts. */
  const confirms = async (script: PageScript<unknown>) => (await run(script).catch(() => false)) === true;
  const answers = () => confirms({ text: "true" });
  const responsive = () => alive() && misses < mostMisses;

  /** Waits for a page that is busy, but not for one that hangs. */
  async function runPatiently(script: PageScript<unknown>): Promise<unknown> {
    const hangs = new AbortController();
    let open = true;
    /** Whether it still answers shows only when it is asked. */
    async function keepAsking(): Promise<void> {
      while (open) {
        await wait(pulseMs);
        if (open) await answers();
        if (!responsive()) hangs.abort(new Error("The page hangs"));
      }
    }
    void keepAsking();
    try {
      return await before(hangs.signal, run(script, busyMs));
    } finally {
      open = false;
    }
  }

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
    if (!loading && isAt(target)) return arrive(target, settle(target), left);
    sentTo = target;
    // A load also fails when the page sends itself on before it is complete, and may still arrive then.
    const onFailure = () => settle(target);
    return arrive(target, contents.loadURL(target).then(alive, onFailure), left);
  }

  /**
   * By loading the page again: sites have nothing else in common that takes a pasted picture away. Some lose the
   * conversation with it, so not after a question that the person has sent by hand.
   */
  async function dropLeftovers(): Promise<boolean> {
    if (!leftovers || leftovers.document.aborted) return alive();
    // A page that is too busy to tell may be taking the picture in.
    const holds = await run(pageScript("holdsDraft")).then((answer) => answer === true, alive);
    if (!holds) leftovers = null;
    if (!leftovers || !alive()) return alive();
    // The page may send itself on once more, and then nothing is left over.
    const [target, held] = [url(), leftovers.document];
    contents.reload();
    await arrive(target, settle(target));
    return alive() && held.aborted;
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
    model = sentTo;
    complete = false;
    // Many a page sends by loading the next one, which shows them in its conversation.
    if (!loading) leftovers = null;
    endDocument();
  });
  contents.on("did-navigate-in-page", (_event, to, isMainFrame) => {
    if (!isMainFrame || to === address) return;
    address = to;
    moveOn();
  });
  contents.on("did-stop-loading", () => {
    complete = address !== "";
  });
  contents.on("did-fail-load", (_event, code, _description, _address, isMainFrame) => {
    if (!isMainFrame || code === aborted) return;
    address = "";
    endDocument();
  });
  contents.on("render-process-gone", end);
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
    /** Whether a question to the model may go into the page that is there: it is the model's own, and no other is coming. */
    serves: (portal: string) =>
      model === portal && reachedPortal(url(), portal) && !contents.isWaitingForResponse(),
    /** Ends when the document moves to another address or gives way to another, be it the same one anew. */
    place: () => place.signal,
    /** False once the page has been silent for some eight seconds. */
    responsive,
    /** Whether a load can be left to this view. A page that was once too slow gets a second chance. */
    usable: async () => alive() && (misses === 0 || loading !== null || (await answers())),
    load: (target: string) => load(target),
    run,
    runPatiently,
    confirms,
    injectScripts,
    /** For steps that press keys or buttons in the page, or move it on: no others come between them. */
    oneAtATime: createJobQueue(),
    /** Before a question, with which pictures of an earlier one would go out that was never sent. */
    dropLeftovers,
    /**
     * Whether another document than the one that got them shows such pictures, given how many stand round its input.
     * Their addresses tell nothing: those of a page's own may be others at each load.
     */
    hasKept(pictures: number): boolean {
      const mayKeep = leftovers?.document.aborted && leftovers.model === model;
      const kept = mayKeep === true && pictures > furniture;
      furniture = pictures;
      return kept;
    },

    focus: () => contents.focus(),
    paste: () => contents.paste(),
    pastePicture(): void {
      leftovers = { model, document: document.signal };
      contents.paste();
    },
    noteSent(): void {
      leftovers = null;
    },
    tapKey,

    /** Editors listen for the key. Text fields on macOS leave it to the menu, which never hears of a played one. */
    selectAll(): void {
      tapKey("A", [process.platform === "darwin" ? "meta" : "control"]);
      contents.selectAll();
    },

    close(): void {
      const hangs = !gone && misses > 0;
      end();
      if (contents.isDestroyed()) return;
      // A process that hangs might be given the site's next page as well.
      if (hangs) contents.forcefullyCrashRenderer();
      contents.close();
    },
  };
}
