/*
 * Builds the analysis page and runs a capture through the host. Reading starts the capture and
 * opens the drawing screen, and the closing of that screen stops it, so the two ends meet only
 * through hooks. Saving first asks the host what it holds and then where to put it.
 */
import type { AnalysisSession } from "../../../shared/vexilo/analysis.ts";
import type { AdvancedPage } from "../advanced/join.ts";
import { api } from "../core/api.ts";
import { FILTERS } from "../core/filters.ts";
import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import { type TextKey, t } from "../core/texts.ts";
import { button, label, setCaption } from "../ui/controls.ts";
import { fileBase, place } from "../ui/dom.ts";
import { alertBox } from "../ui/layers.ts";
import "./analysis.css";

const refusals: Partial<Record<string, TextKey>> = { mismatch: "vexilo.an.mismatch", busy: "vexilo.an.busy" };

/** Records what the frame sends while somebody draws in the draw test. The capture itself is the host's. */
export function joinAnalysis(): AdvancedPage {
  const frames = label({ fixed: "" }, { id: "an-frames", class: "field an-line" });
  const file = label({ fixed: "" }, { id: "an-file", class: "field an-line" });
  let capturing = false;

  function showFile(caption: TextKey | { fixed: string }, failed = false): void {
    setCaption(file, caption);
    file.classList.toggle("error", failed);
  }

  // Shows only what the session has: a total of 0 or an empty name leaves the label as it was.
  function paintSession({ frameTotal, fileName }: AnalysisSession): void {
    if (frameTotal > 0) frames.textContent = String(frameTotal);
    if (fileName) showFile({ fixed: fileName });
  }

  async function read(): Promise<void> {
    if (!state.connected) return void alertBox(t("vexilo.common.please_connect"));
    if (!api.analysis) return;
    frames.textContent = "";
    showFile("vexilo.an.reading");
    const answer = await api.analysis.set("start").catch(() => null);
    // No answer and an error without an entry in refusals both end as "open_fail"; "busy" and
    // "mismatch" have their own texts.
    if (!answer?.ok) return showFile(refusals[answer?.error ?? ""] ?? "vexilo.an.open_fail", true);
    paintSession(answer.session);
    // Set before the drawing screen opens, because stop does nothing without it.
    capturing = true;
    hooks.call("openDraw");
  }

  async function stop(): Promise<void> {
    if (!capturing || !api.analysis) return;
    // Cleared before the wait, so that a second closing sends no second "stop".
    capturing = false;
    paintSession((await api.analysis.set("stop")).session);
  }

  async function save(): Promise<void> {
    if (!api.analysis) return;
    const { session } = await api.analysis.get("session");
    // A missing session and a cfgLen of 0 both count as no data, and no file dialog opens.
    if (!session?.cfgLen) return void alertBox(t("vexilo.an.no_data"));
    const path = await api.saveFile({
      title: t("vexilo.an.save_data"),
      defaultPath: session.fileName || "signal.dat",
      filters: FILTERS.dat,
    });
    if (!path) return;
    const answer = await api.analysis.set("save", { path }).catch(() => null);
    // The label takes the name chosen in the dialog instead of the session's own.
    if (answer?.ok) paintSession({ ...answer.session, fileName: fileBase(path) });
    else showFile("vexilo.an.create_fail", true);
  }

  const needsDevice = { "data-needs-device": true };
  const content = [
    place(button("vexilo.adv.reading", read, { id: "an-read", ...needsDevice }), "--an-x0", "--an-y-read"),
    place(frames, "--an-meta-x", "--an-y-read", "--an-meta-w", "--an-btn-h"),
    place(button("vexilo.an.save_data", save, { id: "an-save", ...needsDevice }), "--an-x0", "--an-y-save"),
    place(file, "--an-meta-x", "--an-y-save", "--an-meta-w", "--an-btn-h"),
    place(
      button("vexilo.an.usb_log", () => hooks.call("openUsb"), { id: "an-usb" }),
      "--an-x0",
      "--an-y-usb",
    ),
    place(
      button("vexilo.dust.query", () => hooks.call("openDust"), { id: "an-dust", ...needsDevice }),
      "--an-x2",
      "--an-y-show",
      "--an-bottom-w",
    ),
  ];

  return {
    page: { name: "analysis", content },
    // Also called when the drawing screen was opened without a capture; stop then returns at once.
    onDrawClosed: () => void stop(),
    onFrameChanged() {
      frames.textContent = "";
      showFile({ fixed: "" });
    },
  };
}
