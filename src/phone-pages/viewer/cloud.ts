import type * as HubClient from "@microsoft/signalr";
import { pauseBefore } from "../../shared/phone.ts";
import { sessionId } from "../page.ts";
import { createViewer, type ViewerTexts } from "./viewer.ts";

declare const signalR: typeof HubClient;

function loadScript(src: string): Promise<unknown> {
  return new Promise((onload, onerror) => {
    document.head.append(Object.assign(document.createElement("script"), { src, onload, onerror }));
  });
}

export async function start(texts: ViewerTexts): Promise<void> {
  const viewer = createViewer(texts);
  const session = sessionId();
  if (!session) return viewer.missing();
  try {
    await loadScript("/lib/signalr.min.js");
  } catch {
    return viewer.end();
  }

  const hub = new signalR.HubConnectionBuilder()
    .withUrl("/hubs/stroke")
    // Without an end: a phone may have slept in a pocket.
    .withAutomaticReconnect({
      nextRetryDelayInMilliseconds: ({ previousRetryCount }) => pauseBefore(previousRetryCount),
    })
    .build();

  function end(): void {
    viewer.end();
    void hub.stop();
  }

  async function join(): Promise<void> {
    await hub.invoke("JoinViewer", session);
    viewer.connected();
    viewer.showStyle();
  }

  hub.on("payload", viewer.payload);
  hub.on("resetSession", viewer.reset);
  hub.on("meetingEnded", end);
  hub.onreconnecting(viewer.reconnecting);
  hub.onreconnected(() => join().catch(end));
  hub.onclose(viewer.end);
  await hub.start().then(join).catch(end);
}
