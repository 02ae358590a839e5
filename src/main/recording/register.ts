import { desktopCapturer, type Streams, screen, session } from "electron";
import { channels } from "../../shared/channels.ts";
import { answer } from "../channels.ts";
import { asksBeforeCapture } from "../displayServer.ts";
import type { Host } from "../service.ts";
import { createIndicator } from "./indicator.ts";
import { createRecordingSink } from "./sink.ts";

/** Always the primary display, without a question; nothing refuses the request. */
async function grantCapture(): Promise<Streams | null> {
  // There the capture itself brings the system's question, and a list would bring one more.
  if (asksBeforeCapture(process)) return { video: { id: "screen:0:0", name: "" } };
  try {
    const screens = await desktopCapturer.getSources({
      types: ["screen"],
      thumbnailSize: { width: 0, height: 0 },
    });
    const primary = String(screen.getPrimaryDisplay().id);
    const video = screens.find(({ display_id }) => display_id === primary) ?? screens[0];
    return video ? { video } : null;
  } catch {
    return null;
  }
}

/** The host's side of a screen recording: the screen to capture, the file and the indicator. */
export function registerRecording(host: Host): void {
  const sink = createRecordingSink(host.config.shareDirectory);
  const indicator = createIndicator(host.board.loadedWindow);

  session.defaultSession.setDisplayMediaRequestHandler((_request, reply) => void grantCapture().then(reply));
  answer(channels.recordingOpen, sink.openFile);
  answer(channels.recordingWrite, sink.writeChunk);
  answer(channels.recordingClose, sink.closeFile);
  answer(channels.recordingIndicator, (show) =>
    show === true && !host.quitting() ? indicator.show() : indicator.hide(),
  );
  host.add({
    onBoardPageGone() {
      indicator.hide();
      void sink.closeFile(true);
    },
    stop: indicator.release,
  });
}
