import type { Net } from "electron";
import type { Part } from "./part.ts";

export const net = {
  /** "--offline" plays a computer without a network. */
  isOnline: () => !process.argv.includes("--offline"),
  fetch: (input, options) => fetch(input, options),
} satisfies Part<Net>;
