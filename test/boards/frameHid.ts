import { serveControls } from "../support/controls.ts";
import { draw, type Movement } from "./hand.ts";
import type { Manner } from "./simulatedBoard.ts";
import { type FrameTraits, SimulatedFrame } from "./simulatedFrame.ts";
import { SimulatedHid } from "./simulatedHid.ts";

// Takes the place of the HID library in a tested program, with touch frames plugged in. Each control takes the
// frame's number first.

const traits: Partial<FrameTraits>[] = JSON.parse(process.env.SIMULATED_FRAMES ?? "[]");
const frames = traits.map(
  (own, index) => new SimulatedFrame({ path: `/dev/hidraw${index + 1}&col03`, ...own }),
);

export const { devicesAsync, HIDAsync } = new SimulatedHid(...frames);

const openHandles = () => frames.reduce((count, frame) => count + frame.handles.size, 0);

const controls = {
  draw: (frame: number, movement: Movement) => draw(frames[frame]!, movement),
  unplug: (frame: number) => frames[frame]!.unplug(),
  plug: (frame: number) => frames[frame]!.plug(),
  touchKey: (frame: number, index: number, status: number) => frames[frame]!.touchKey(index, status),
  print: (frame: number, text: string) => frames[frame]!.print(text),
  report: (frame: number, ...bytes: number[]) => frames[frame]!.report(...bytes),
  /** How it treats the commands that begin with these bytes, as "fda101"; all of them without. */
  behave(frame: number, manner: Manner, beginning = "") {
    frames[frame]!.manner = (command) => (command.toString("hex").startsWith(beginning) ? manner : "answer");
  },
  /** Where it is touched before calibration, from 0 to 4096; null for nowhere. */
  touchRaw(frame: number, point: { x: number; y: number } | null) {
    const { calibration } = frames[frame]!.model;
    calibration.touchMoves = false;
    Object.assign(calibration.touch, point, { valid: point !== null });
  },
  pullAtPacket(frame: number, packet: number) {
    frames[frame]!.pulledAtPacket = packet;
  },
  /** Every command that it has received, in hexadecimal digits. */
  commands: (frame: number) => frames[frame]!.commands.map((command) => command.toString("hex")),
  look(frame: number) {
    const { model, inBootloader, flashed } = frames[frame]!;
    return { ...model.state, calibration: model.calibration, inBootloader, flashed };
  },
  openHandles,
};
export type FrameControls = typeof controls;

serveControls(controls);
process.on("exit", () => {
  const states = frames.map(({ inBootloader, model }) => ({ inBootloader, touchEn: model.state.touchEn }));
  console.log(`frames at the exit: ${openHandles()} open, ${JSON.stringify(states)}`);
});
