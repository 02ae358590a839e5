/*
 * Launches the program with node-hid swapped for the hid.ts beside this code and passes the
 * boards' traits to it as JSON in the environment, then returns the controls through which a test
 * acts on those boards.
 */
import { join } from "node:path";
import { type ProgramOptions, startProgram } from "../support/program.ts";
import type { BoardControls } from "./hid.ts";
import type { BoardTraits } from "./simulatedBoard.ts";

/** Starts the program with writing boards plugged in. */
export async function startWithBoards(traits: Partial<BoardTraits>[], options: ProgramOptions = {}) {
  // What is set here comes after the caller's options: its libraries are replaced whole, its env
  // is merged.
  const program = await startProgram({
    ...options,
    libraries: { "node-hid": join(import.meta.dirname, "hid.ts") },
    env: { ...options.env, HID_LISTING: "library", SIMULATED_BOARDS: JSON.stringify(traits) },
  });
  return { program, boards: program.controls<BoardControls>() };
}
