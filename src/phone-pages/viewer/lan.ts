import { createViewer, type ViewerTexts } from "./viewer.ts";

/** More than two of the host's signs of life. */
const patienceMs = 35_000;

export function start(texts: ViewerTexts): void {
  const viewer = createViewer(texts);
  const page = location.pathname.replace(/\/$/, "");
  let events: EventSource;
  let patience = 0;

  function end(): void {
    clearTimeout(patience);
    events.close();
    viewer.end();
  }

  /** A connection that broke without a word looks like a board on which nobody writes. */
  function waitForMore(): void {
    clearTimeout(patience);
    patience = window.setTimeout(() => {
      events.close();
      viewer.reconnecting();
      connect();
    }, patienceMs);
  }

  /** The browser tries again by itself. It gives up when the host doesn't know the link, but some also without a network. */
  async function lose(): Promise<void> {
    viewer.reconnecting();
    if (events.readyState !== events.CLOSED) return;
    const answer = await fetch(page).catch(() => null);
    if (answer && !answer.ok) end();
  }

  function connect(): void {
    events = new EventSource(`${page}/events`);
    for (const heard of ["open", "reset", "payload", "alive"]) events.addEventListener(heard, waitForMore);
    events.addEventListener("open", viewer.connected);
    events.addEventListener("reset", viewer.reset);
    events.addEventListener("payload", ({ data }) => viewer.payload(data));
    events.addEventListener("ended", end);
    events.addEventListener("error", lose);
    waitForMore();
  }
  connect();
}
