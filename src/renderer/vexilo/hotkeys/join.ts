import { api } from "../core/api.ts";
import { state } from "../core/state.ts";
import type { TextKey } from "../core/texts.ts";
import { createReading } from "../device/reading.ts";
import type { Feature } from "../shell/feature.ts";
import { button } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import { oneAtATime } from "../ui/oneAtATime.ts";
import { openCombo, openFunc } from "./configDialog.ts";
import { createCountFields } from "./countFields.ts";
import { exportKeys, importKeys } from "./files.ts";
import { openHotkeyCal } from "./guide.ts";
import { createKeycaps } from "./keycaps.ts";
import { applyHotkeyPage, ensureKeyMaps } from "./keyMaps.ts";
import { bySide } from "./keyOrder.ts";
import { write } from "./request.ts";
import "./hotkeys.css";

export function joinHotkeys(): Feature {
  /** Where the counts in the fields come from. A guess is never written to the frame unasked. */
  let counts: "guessed" | "read" | "edited" = "guessed";
  const alone = oneAtATime();

  const fields = createCountFields(() => (counts = "edited"));
  const keycaps = createKeycaps((singleIndex) => openHotkeyCal({ singleIndex }));

  function renderKeys(): void {
    keycaps.renderKeys();
    fields.offerModes(state.hk.showModes);
    actionButton.hidden = !state.hk.actionIdSupported;
  }

  const reading = createReading(async (isEntered) => {
    const page = await api.hotkey?.get().catch((error) => console.warn("[hotkey] refresh failed", error));
    if (page?.ok) {
      applyHotkeyPage(page);
      const areEdited = fields.fill(isEntered);
      if (!areEdited) counts = page.countsRead ? "read" : "guessed";
    }
    renderKeys();
  });

  /** False when the frame didn't take them. */
  async function applyCounts(asked: boolean): Promise<boolean> {
    fields.take();
    ensureKeyMaps();
    renderKeys();
    if (counts === "guessed" && !asked) return true;
    return write(
      "apply",
      bySide((side) => state.hk[side]),
    );
  }

  const withCounts = (next: () => unknown) => async () => (await applyCounts(false)) && next();

  /** Its work waits for what is being read, and the other commands rest meanwhile. */
  function command(name: string, caption: TextKey, work: () => Promise<unknown>): HTMLButtonElement {
    const run = () => reading.done().then(work);
    const made = button(caption, alone(run), { id: `hk-${name}`, "data-needs-device": true });
    return place(made, "--hk-btn-x", `--hk-${name}-y`, "--hk-btn-w", "--hk-btn-h");
  }

  const actionButton = command("func", "vexilo.hk.func", withCounts(openFunc));
  const rule = (y: string) =>
    place(element("div", { class: "rule" }), 10, y, "calc(var(--hk-hdiv-r) - 10px * var(--sx))");
  const panel = element(
    "div",
    { class: "hk-panel" },
    ...fields.controls,
    command("apply", "vexilo.common.apply", () => applyCounts(true)),
    command("cal", "vexilo.common.calibrate", withCounts(openHotkeyCal)),
    rule("--hk-hdiv-1"),
    command("import", "vexilo.common.import", async () => (await importKeys()) && reading.start()),
    command("export", "vexilo.common.export", withCounts(exportKeys)),
    rule("--hk-hdiv-2"),
    command("combo", "vexilo.hk.combo", withCounts(openCombo)),
    actionButton,
  );

  return {
    tab: { name: "hotkey", content: [panel, keycaps.root] },
    onStart: renderKeys,
    onResize: renderKeys,
    onHotkey: keycaps.highlight,
    onTabShown(tab) {
      if (tab === "hotkey") reading.start();
    },
    onFrameChanged(connected) {
      // What was read or entered was meant for another frame.
      counts = "guessed";
      if (connected && state.tab === "hotkey") reading.start();
    },
  };
}
