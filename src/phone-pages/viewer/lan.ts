import { createViewer, type ViewerTexts } from "./viewer.ts";

export function start(texts: ViewerTexts): void {
  const viewer = createViewer(texts);
  const events = new EventSource(`${location.pathname.replace(/\/$/, "")}/events`);
  function end(): void {
    viewer.end();
    events.close();
  }
  events.addEventListener("open", viewer.connected);
  events.addEventListener("reset", viewer.reset);
  events.addEventListener("payload", ({ data }) => viewer.payload(data));
  events.addEventListener("ended", end);
  // The browser tries again by itself, unless the host has answered that it doesn't know the link.
  events.addEventListener("error", () =>
    events.readyState === events.CLOSED ? end() : viewer.reconnecting(),
  );
}
