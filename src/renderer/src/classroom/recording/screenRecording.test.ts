/*
 * Runs a recording from the press to its closing message on fake browser objects and fake timers.
 * `Recorder` emits numbered slices, the mocked `api` collects their bytes in `file`, and the
 * mocked prompt keeps the messages, so a test can compare what was saved, what was told and
 * whether the devices were let go. Time moves through `pass`, which also lets waiting promises
 * settle. `beforeEach` renews the shared state, but `recorder` is set only when a recording builds
 * its encoder.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { type MessageKey, text } from "../../language.ts";
import { ask } from "../../ui/prompt.ts";
import { createRecording, type ScreenRecording } from "./screenRecording.ts";

vi.mock("../../ui/prompt.ts", () => ({ ask: vi.fn() }));

class Track extends EventTarget {
  readyState = "live";
  constructor(readonly kind: "video" | "audio") {
    super();
  }
  applyConstraints = async () => {};
  stop() {
    this.readyState = "ended";
  }
}

class Stream {
  constructor(readonly tracks: Track[]) {}
  getTracks = () => this.tracks;
  getVideoTracks = () => this.tracks.filter(({ kind }) => kind === "video");
  getAudioTracks = () => this.tracks.filter(({ kind }) => kind === "audio");
}

/** Its slices are "0", "1" and so on; the last one comes after the stop, as a real one's does. */
class Recorder extends EventTarget {
  /**
   * Refuses the MP4 rows, so the encoder falls through to the first WebM row: "vp8,opus" with a
   * microphone, "vp8" without.
   */
  static isTypeSupported = (type: string) => type.includes("webm");
  state = "inactive";
  #slices = 0;
  #clock: NodeJS.Timeout | undefined;
  constructor(_stream: Stream, options: { mimeType: string }) {
    super();
    recorder = Object.assign(this, options);
  }
  #slice() {
    // The byte is the slice's number, so `[0, 1, 2]` in `file` proves order and completeness at
    // once.
    const bytes = Uint8Array.of(this.#slices++).buffer;
    this.dispatchEvent(
      Object.assign(new Event("dataavailable"), { data: { size: 1, arrayBuffer: async () => bytes } }),
    );
  }
  start(sliceMs: number) {
    this.state = "recording";
    this.#clock = setInterval(() => this.#slice(), sliceMs);
    setTimeout(() => this.dispatchEvent(new Event("start")), 100);
  }
  stop() {
    this.state = "inactive";
    clearInterval(this.#clock);
    // The state is inactive 10 ms before the last slice; whoever closes the file without waiting
    // for "stop" loses that slice.
    setTimeout(() => {
      this.#slice();
      this.dispatchEvent(new Event("stop"));
    }, 10);
  }
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const path = "/share/lesson.webm";
const savedTo = () => text("message.record_complete_path", path);
const mediaDevices = { getDisplayMedia: vi.fn(), getUserMedia: vi.fn() };
const api = {
  recordingOpen: vi.fn(),
  recordingWrite: vi.fn(),
  recordingClose: vi.fn(),
  recordingIndicator: vi.fn(),
  holdExit: vi.fn(),
};
let recorder: Recorder & { mimeType: string };
let screen: Track;
let microphone: Track;
let file: number[] | undefined;
let marked: boolean;
let recording: ScreenRecording;
let answer: () => void;

const messages = () => vi.mocked(ask).mock.calls.map(([{ mark, body }]) => [mark, body]);
const released = () => screen.readyState === "ended" && microphone.readyState === "ended" && !marked;

/**
 * The recorder is already inactive when "ended" fires, so the encoder must not stop it again but
 * still has to wait for its last slice.
 */
function endScreen(): void {
  screen.stop();
  recorder.stop();
  screen.dispatchEvent(new Event("ended"));
}

beforeEach(() => {
  vi.useFakeTimers();
  // A normal start leaves its 15-second limit pending, which must not run into the next test.
  vi.clearAllTimers();
  vi.resetAllMocks();
  vi.stubGlobal("MediaStream", Stream);
  vi.stubGlobal("MediaRecorder", Recorder);
  vi.stubGlobal("navigator", { mediaDevices });
  [screen, microphone, file, marked] = [new Track("video"), new Track("audio"), undefined, false];
  mediaDevices.getDisplayMedia.mockResolvedValue(new Stream([screen]));
  mediaDevices.getUserMedia.mockResolvedValue(new Stream([microphone]));
  api.recordingIndicator.mockResolvedValue(undefined);
  api.recordingOpen.mockImplementation(async () => {
    file = [];
    return path;
  });
  api.recordingWrite.mockImplementation(async (bytes: Uint8Array) => file?.push(...bytes));
  api.recordingClose.mockImplementation(async (keep: boolean) => {
    // Like a host that deletes the file when it is not kept or holds nothing, and then answers
    // with an empty path.
    if (!keep || file?.length === 0) file = undefined;
    return file ? path : "";
  });
  vi.mocked(ask).mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = () => resolve("ok");
      }),
  );
  recording = createRecording({
    api,
    setActive(on) {
      marked = on;
    },
  });
});

// Recording is live from 100 ms. The press at 1500 ms comes after 1400 ms, under the minimum of
// 2000, and is ignored; the one at 2500 ms stops it. Slices 0 and 1 came at 1000 and 2000 ms,
// slice 2 after the stop.
test("a recording asks in the click itself, overlooks a hasty second press, and keeps its last slice", async () => {
  mediaDevices.getUserMedia.mockRejectedValue(new DOMException("", "NotFoundError"));
  recording.toggle();
  expect(mediaDevices.getDisplayMedia).toHaveBeenCalled();
  await pass(1500);
  recording.toggle();
  await pass(1000);
  expect([marked, file, recorder.mimeType]).toEqual([true, [0, 1], "video/webm;codecs=vp8"]);
  recording.toggle();
  await pass(100);
  expect([file, messages()]).toEqual([[0, 1, 2], [["success", savedTo()]]]);
});

// Slices 0 and 1 are written by 2500 ms. In the write case slice 2 fails at 3000 ms, which stops
// the recording, and slice 3 is skipped, as nothing may follow a hole. The mark is "error" where a
// write or the close failed, but the message still names the path.
test.each<[string, () => unknown, number[], string]>([
  ["the system ends the capture", endScreen, [0, 1, 2], "success"],
  ["the encoder fails", () => recorder.dispatchEvent(new Event("error")), [0, 1, 2], "success"],
  ["one write fails", () => api.recordingWrite.mockRejectedValueOnce(new Error("ENOSPC")), [0, 1], "error"],
  [
    "closing fails",
    () => {
      api.recordingClose.mockRejectedValueOnce(new Error("EIO"));
      recording.toggle();
    },
    [0, 1, 2],
    "error",
  ],
])("when %s, what was recorded stays", async (_name, happen, slices, mark) => {
  recording.toggle();
  await pass(2500);
  happen();
  await pass(3000);
  expect([file, messages(), released()]).toEqual([slices, [[mark, savedTo()]], true]);
});

test.each<[string, () => unknown, MessageKey]>([
  [
    "the screen is refused",
    () => {
      // This screen is never handed out, so nothing else would end its track for `released`.
      screen.stop();
      mediaDevices.getDisplayMedia.mockRejectedValue(new DOMException("denied", "NotAllowedError"));
    },
    "message.record_fail_permission",
  ],
  [
    "no file opens",
    () => api.recordingOpen.mockRejectedValue(new Error("x")),
    "message.screen_capture_failed",
  ],
  [
    "nothing is written",
    () => api.recordingWrite.mockRejectedValue(new Error("x")),
    "message.screen_capture_failed",
  ],
  ["the screen ends during the start", () => setTimeout(endScreen, 50), "message.screen_capture_failed"],
  [
    "the encoder never starts",
    () => vi.spyOn(Recorder.prototype, "start").mockImplementationOnce(() => {}),
    "message.record_fail",
  ],
])("when %s, one message tells so and nothing is left", async (_name, prepare, body) => {
  prepare();
  recording.toggle();
  // Long enough for the slowest case: 15 seconds until the start gives up, then 5 more waiting for
  // a "stop" that never comes.
  await pass(25_100);
  expect([file, messages(), released()]).toEqual([undefined, [["error", text(body)]], true]);
});

test("the next recording takes the message about the last one away", async () => {
  const gone = vi.fn();
  // Never answered, so only the next start can close it, through the function given to `bind`.
  vi.mocked(ask).mockImplementation(({ bind }) => new Promise(() => bind?.(gone)));
  mediaDevices.getDisplayMedia.mockRejectedValueOnce(new DOMException("", "AbortError"));
  recording.toggle();
  await pass(100);
  expect([messages().length, gone.mock.calls.length]).toEqual([1, 0]);
  recording.toggle();
  await pass(1500);
  expect([marked, gone.mock.calls.length]).toEqual([true, 1]);
});

// The exit comes during the start, waits until the recording is live and stops it before the first
// slice is due at 1000 ms, so `file` holds only the one that follows the stop. Closing takes until
// 50 seconds, and no limit cuts that wait short.
test("a quit ends the recording and waits for a slow drive, and for its message to be answered", async () => {
  const quit = vi.fn();
  api.recordingClose.mockReturnValue(new Promise((resolve) => setTimeout(resolve, 50_000, path)));
  recording.toggle();
  void recording.finishForExit().then(quit);
  await pass(60_000);
  expect([file, messages(), quit.mock.calls.length]).toEqual([[0], [["success", savedTo()]], 0]);
  expect(api.holdExit).toHaveBeenLastCalledWith(true);
  // What began now would be cut off.
  recording.toggle();
  expect(mediaDevices.getDisplayMedia).toHaveBeenCalledOnce();
  answer();
  await pass(100);
  expect(quit).toHaveBeenCalled();
});

// The exit gives up after 8000 ms for the start and 2000 for the abort, so it is through by
// 10,100. The screen arrives at 11,000, finds the start aborted and is released without a file or
// a message.
test("a quit doesn't wait for a screen that never comes, and lets go of one that comes late", async () => {
  const quit = vi.fn();
  mediaDevices.getDisplayMedia.mockReturnValue(
    new Promise((resolve) => setTimeout(resolve, 11_000, new Stream([screen]))),
  );
  recording.toggle();
  void recording.finishForExit().then(quit);
  await pass(10_100);
  expect(quit).toHaveBeenCalled();
  await pass(2000);
  expect([file, messages(), released()]).toEqual([undefined, [], true]);
});
