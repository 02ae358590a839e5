import { screen } from "electron";

/** A display may wake up with another size. A projector that takes a laptop's place only comes, as the other goes. */
const changes = ["display-metrics-changed", "display-added", "display-removed"];

/** Calls back whenever displays change, until the answer is called. */
export function onDisplayChange(changed: () => void): () => void {
  const displays: NodeJS.EventEmitter = screen;
  for (const change of changes) displays.on(change, changed);
  return () => {
    for (const change of changes) displays.off(change, changed);
  };
}
