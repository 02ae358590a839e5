import type { BoardApi } from "../../../../shared/channels.ts";
import { wait } from "../../../../shared/wait.ts";
import { text } from "../../language.ts";
import { ask } from "../../ui/prompt.ts";
import { type Capture, captureScreen, createEncoder, type Encoder, recordingFailed } from "./capture.ts";
import { openRecordingFile, type RecordingApi, type RecordingFile } from "./recordingFile.ts";

interface ScreenRecordingHost {
  api: RecordingApi & Pick<BoardApi, "recordingIndicator" | "holdExit">;
  setActive(on: boolean): void;
}

export interface ScreenRecording {
  toggle(): void;
  /** Ends a recording and waits until its message is answered. Tells whether there was one; never fails. */
  finishForExit(): Promise<boolean>;
}

/** While an exit waits for somebody to read the last message, "ending": what began then would be cut off. */
type Phase = "idle" | "starting" | "live" | "stopping" | "ending";

/** A second press this soon is taken for a slip. */
const minDurationMs = 2000;

/** How long a quit waits for a start and for its abort. A stop takes as long as the drive needs for the file. */
const exitLimitsMs = { start: 8000, abort: 2000 };
const exitPollMs = 50;

const captureFailed = () => new Error(text("message.screen_capture_failed"));

function failBody(error: unknown): string {
  const { name, message } = error instanceof Error ? error : { name: "", message: "" };
  if (name === "NotAllowedError") return text("message.record_fail_permission");
  const noCapture = ["AbortError", "NotFoundError", "NotSupportedError"].includes(name);
  return noCapture || !message ? captureFailed().message : message;
}

export function createRecording({ api, setActive }: ScreenRecordingHost): ScreenRecording {
  let phase: Phase = "idle";
  let aborted = false;
  let live: { since: number; finish(): Promise<void> } | undefined;
  /** The message about the last recording, until it is answered or the next one starts. */
  let message: { answered: Promise<void>; close(): void } | undefined;

  function showLive(on: boolean): void {
    setActive(on);
    api.recordingIndicator(on).catch(() => {});
  }

  function tell(mark: "success" | "error", body: string): void {
    const title = text(mark === "success" ? "message.record_complete" : "message.record_fail");
    const choices = [{ id: "ok", label: text("common.ok") }];
    const shown = { answered: Promise.resolve(), close() {} };
    message = shown;
    const answered = ask({
      title,
      body,
      mark,
      choices,
      // It comes when the drive has the file, and people write by then.
      beside: "works",
      bind(finish) {
        shown.close = () => finish("ok");
      },
    });
    shown.answered = answered.then(() => {
      if (message === shown) message = undefined;
    });
  }

  async function stop(): Promise<void> {
    if (!live) return;
    const { finish } = live;
    live = undefined;
    phase = "stopping";
    showLive(false);
    await finish();
    phase = "idle";
  }

  async function start(): Promise<void> {
    phase = "starting";
    aborted = false;
    message?.close();
    let capture: Capture | undefined;
    let encoder: Encoder | undefined;
    let file: RecordingFile | undefined;
    let encoderFailed = false;

    function checkAbort(): void {
      if (aborted) throw new Error("aborted");
    }

    async function release(): Promise<void> {
      await encoder?.halt();
      capture?.release();
    }

    async function finish(opened: RecordingFile): Promise<void> {
      await release();
      const { path, whole } = await opened.keep();
      if (path) tell(whole ? "success" : "error", text("message.record_complete_path", path));
      else tell("error", failBody(encoderFailed ? recordingFailed() : captureFailed()));
    }

    try {
      capture = await captureScreen();
      checkAbort();
      const { stream } = capture;
      const screen = stream.getVideoTracks()[0];
      screen?.addEventListener("ended", stop);
      encoder = createEncoder(stream, {
        slice: (slice) => file?.append(slice),
        error() {
          encoderFailed = true;
          void stop();
        },
      });
      const opened = await openRecordingFile(api, encoder.extension, stop).catch(() => {
        throw captureFailed();
      });
      file = opened;
      checkAbort();
      const hasEnded = () => screen?.readyState !== "live";
      if (!hasEnded()) await encoder.start();
      if (encoderFailed) throw recordingFailed();
      if (hasEnded() || file.isBroken()) throw captureFailed();
      checkAbort();
      live = { since: performance.now(), finish: () => finish(opened) };
      phase = "live";
      showLive(true);
    } catch (error) {
      await release();
      await file?.discard();
      showLive(false);
      phase = "idle";
      if (!aborted) tell("error", failBody(error));
    }
  }

  async function waitWhile(waiting: Phase, limitMs = Number.POSITIVE_INFINITY): Promise<void> {
    const until = performance.now() + limitMs;
    while (phase === waiting && performance.now() < until) {
      await wait(exitPollMs);
    }
  }

  return {
    toggle() {
      if (phase === "idle") void start();
      else if (live && performance.now() - live.since >= minDurationMs) void stop();
    },

    async finishForExit() {
      // One that was aborted may still wait for its screen.
      if (aborted || (phase === "idle" && !message)) return false;
      await waitWhile("starting", exitLimitsMs.start);
      aborted = phase === "starting";
      await waitWhile("starting", exitLimitsMs.abort);
      void stop();
      await waitWhile("stopping");
      if (!message) return true;
      phase = "ending";
      // The host must not end the program before the message is read and the board stored.
      api.holdExit(true);
      await message.answered;
      api.holdExit(false);
      phase = "idle";
      return true;
    },
  };
}
