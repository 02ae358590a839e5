import { createPad, type PadTexts } from "./pad.ts";

export function start(texts: PadTexts): void {
  // The host closes its port when the collection ends.
  createPad(texts, { collection: location.pathname, postTo: location.href, silence: "expired" });
}
