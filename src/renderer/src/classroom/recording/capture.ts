import { wait } from "../../../../shared/wait.ts";
import { withTimeout } from "../../../../shared/withTimeout.ts";
import { text } from "../../language.ts";

const frameRate = 10;
const videoBitrate = 15_000_000;
const audioBitrate = 128_000;
const sampleRate = 48_000;
const sliceMs = 1000;
const startLimitMs = 15_000;
const stopLimitMs = 5000;
const mixerLimitMs = 3000;

/** In the order in which they are tried. */
const mediaTypes = [
  {
    withSound: "video/mp4;codecs=avc1.42E01E,mp4a.40.2",
    silent: "video/mp4;codecs=avc1.42E01E",
    extension: ".mp4",
  },
  { withSound: "video/mp4", silent: "video/mp4", extension: ".mp4" },
  { withSound: "video/webm;codecs=vp8,opus", silent: "video/webm;codecs=vp8", extension: ".webm" },
  { withSound: "video/webm", silent: "video/webm", extension: ".webm" },
] as const;

export const recordingFailed = () => new Error(text("message.record_fail"));

export interface Capture {
  stream: MediaStream;
  /** Lets go of the devices. */
  release(): void;
}

function direct(stream: MediaStream): Capture {
  return {
    stream,
    release() {
      for (const track of stream.getTracks()) track.stop();
    },
  };
}

/**
 * Sound that goes on as silence when the microphone is unplugged. An MP4 waits for the sound that belongs to its
 * pictures, so after the track's end the rest of the lesson would pile up in memory.
 */
async function unending(microphone: MediaStream): Promise<Capture> {
  const plain = direct(microphone);
  let mixer: AudioContext | undefined;
  const closeMixer = () => void mixer?.close().catch(() => {});
  try {
    // With a clock of its own: the loudspeaker may be the other half of the headset.
    const options = { sampleRate, sinkId: { type: "none" } };
    mixer = new AudioContext(options);
    const source = mixer.createMediaStreamSource(microphone);
    const output = mixer.createMediaStreamDestination();
    source.connect(output);
    await withTimeout(mixer.resume(), mixerLimitMs);
    return {
      stream: output.stream,
      release() {
        plain.release();
        source.disconnect();
        closeMixer();
      },
    };
  } catch {
    closeMixer();
    return plain;
  }
}

/** The screen, with the microphone where there is one. It asks before it first waits, since only a click may ask. */
export async function captureScreen(): Promise<Capture> {
  const { mediaDevices } = navigator;
  const asked = mediaDevices.getDisplayMedia({ video: { frameRate: { ideal: frameRate } }, audio: false });
  const microphone = mediaDevices.getUserMedia({ audio: true }).then(unending, () => undefined);
  const screen = await asked.catch((error) => {
    void microphone.then((sound) => sound?.release());
    throw error;
  });
  const video = screen.getVideoTracks();
  for (const track of video) track.applyConstraints({ frameRate }).catch(() => {});
  const sound = await microphone;
  const both = direct(new MediaStream([...video, ...(sound?.stream.getAudioTracks() ?? [])]));
  return {
    stream: both.stream,
    release() {
      both.release();
      sound?.release();
    },
  };
}

/** Turns a stream into the slices of a video file. */
export interface Encoder {
  extension: ".mp4" | ".webm";
  start(): Promise<void>;
  /** Ends after the last slice was handed over; never fails. */
  halt(): Promise<void>;
}

export function createEncoder(stream: MediaStream, on: { slice(slice: Blob): void; error(): void }): Encoder {
  const column = stream.getAudioTracks().length > 0 ? "withSound" : "silent";
  const type = mediaTypes.find((row) => MediaRecorder.isTypeSupported(row[column]));
  if (!type) throw recordingFailed();
  const options = {
    mimeType: type[column],
    videoBitsPerSecond: videoBitrate,
    ...(column === "withSound" && { audioBitsPerSecond: audioBitrate }),
    // An MP4 is cut only at key frames; with few of them the recording would pile up in memory.
    videoKeyFrameIntervalDuration: sliceMs,
  };
  const recorder = new MediaRecorder(stream, options);
  recorder.addEventListener("dataavailable", ({ data }) => on.slice(data));
  recorder.addEventListener("error", on.error);
  // A recorder that ends by itself is inactive before its last slice arrives.
  const stopped = new Promise((resolve) => recorder.addEventListener("stop", resolve));
  let running = false;

  return {
    extension: type.extension,

    start: () =>
      new Promise((resolve, reject) => {
        const fail = () => reject(recordingFailed());
        recorder.addEventListener("start", () => resolve());
        recorder.addEventListener("error", fail);
        recorder.start(sliceMs);
        running = true;
        setTimeout(fail, startLimitMs);
      }),

    async halt() {
      if (!running) return;
      try {
        if (recorder.state !== "inactive") recorder.stop();
      } catch {
        return;
      }
      await Promise.race([stopped, wait(stopLimitMs)]);
    },
  };
}
