/*
 * Asks the frame for its dust reading and shows the verdict in a small dialog. One button both
 * asks and stops: `show` sets the result, the button's caption and the in-flight flag together,
 * and `onQuery` reads that flag to tell which press it was.
 */
import { api } from "../core/api.ts";
import { state } from "../core/state.ts";
import type { TextKey } from "../core/texts.ts";
import { button, label, setCaption } from "../ui/controls.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";
import "./dialogs.css";

async function askDust(): Promise<TextKey> {
  // A missing interface, a rejected request and a refused answer all end as the same failure text.
  const reply = await api.analysis?.get("dust").catch(() => undefined);
  if (!reply?.ok) return "vexilo.dust.fail";
  return reply.dust === 0 ? "vexilo.dust.normal" : "vexilo.dust.abnormal";
}

export function openDust(): void {
  const query = button("vexilo.dust.query", () => void onQuery(), { id: "dust-query" });
  const result = label({ fixed: "" }, { id: "dust-result", role: "status" });
  let inFlight = false;

  // The text alone decides the state: only "querying" turns the button into Stop. Without a text
  // the result is emptied.
  function show(text?: TextKey): void {
    inFlight = text === "vexilo.dust.querying";
    setCaption(query, inFlight ? "vexilo.common.stop" : "vexilo.dust.query");
    setCaption(result, text ?? { fixed: "" });
  }

  async function onQuery(): Promise<void> {
    // A question to the frame can't be taken back, so its answer still shows.
    if (inFlight) return show();
    if (!state.connected) return show("vexilo.dust.fail");
    show("vexilo.dust.querying");
    show(await askDust());
  }

  const ok = button("vexilo.dialog.ok", () => layer.close(), { class: "primary" });
  const layer = pushLayer({
    dialogClass: "dlg-dust",
    content: dialogParts("vexilo.dust.query", [query, result], [ok]),
  });
}
