import { createJobQueue } from "../../../../shared/jobQueue.ts";
import { wait } from "../../../../shared/wait.ts";

const loud = 0.35;
/** A tone that begins or ends at once clicks. */
const fadeSeconds = 0.008;

let context: AudioContext | undefined;
const queue = createJobQueue();

function output(): AudioContext {
  context ??= new AudioContext();
  return context;
}

/** One after the other, so that the chime never overlaps a beep; what can't sound is dropped. */
function play(job: () => Promise<void> | void): void {
  queue(job).catch(() => {});
}

/** To be called in a click, which allows the page to sound. */
export function primeTimerAudio(): void {
  try {
    if (output().state === "suspended")
      output()
        .resume()
        .catch(() => {});
  } catch {
    // Without an audio output the timer runs silently.
  }
}

function tone(frequency: number, durationMs: number, amplitude: number): void {
  const audio = output();
  const start = audio.currentTime;
  const end = start + durationMs / 1000;
  const fade = Math.min(fadeSeconds, durationMs / 2000);
  const oscillator = new OscillatorNode(audio, { type: "sine", frequency });
  const volume = new GainNode(audio, { gain: 0 });
  volume.gain
    .setValueAtTime(0, start)
    .linearRampToValueAtTime(amplitude, start + fade)
    .setValueAtTime(amplitude, Math.max(start + fade, end - fade))
    .linearRampToValueAtTime(0, end);
  oscillator.connect(volume).connect(audio.destination);
  oscillator.start(start);
  oscillator.stop(end);
}

/** Wakes a sleeping sound device, which would swallow the first beep. */
export function warmTimerTone(): void {
  play(() => tone(40, 30, 0.0001));
}

/** A beep for each of the last five seconds, and a chime at zero. */
export function playTimerTone(remaining: number): void {
  if (remaining === 0) {
    play(async () => {
      tone(523, 160, loud);
      await wait(200);
      tone(784, 280, loud);
      await wait(280);
    });
  } else if (remaining >= 1 && remaining <= 5) {
    play(async () => {
      tone(880, 90, loud);
      await wait(90);
    });
  }
}
