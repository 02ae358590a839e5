/*
 * Builds the firmware page and runs an update on it. Start and Stop send a request to the host
 * through one follower, which keeps asking for the status until the update rests. Each status it
 * brings back is merged into the step lines, moves the progress bar and decides whether the
 * buttons can be used. The lines, the last status and the memory of a connected frame live in the
 * closure of the page, while the chosen path and the progress are in the shared state.
 */
import { clamp } from "../../../shared/clamp.ts";
import { type FirmwareStatus, PHASE } from "../../../shared/vexilo/firmware.ts";
import type { AdvancedPage } from "../advanced/join.ts";
import { api } from "../core/api.ts";
import { state } from "../core/state.ts";
import { showAdv, showTab } from "../shell/navigation.ts";
import { button, label } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import { createFollower } from "./follow.ts";
import { createImageChoice } from "./imageChoice.ts";
import { lineText, STEPS, type StepLines, stepLines } from "./steps.ts";
import "./firmware.css";

function createProgress() {
  const fill = element("div", { class: "fill" });
  const percent = element("span");
  const bar = element("div", { id: "firm-progress", class: "idle", role: "progressbar" }, fill, percent);

  function setProgress(progress: number): void {
    // A NaN progress counts as 0, and 0 is also what makes the bar idle and its text empty.
    const value = clamp(progress || 0, 0, 100);
    state.firm.progress = value;
    bar.classList.toggle("idle", value === 0);
    bar.ariaValueNow = String(Math.round(value));
    fill.style.width = `${value}%`;
    percent.textContent = value > 0 ? `${Math.round(value)}%` : "";
  }
  return { bar, setProgress };
}

function rules(): HTMLElement[] {
  // Both ends are given as positions, and the width is worked out as end minus start.
  const rule = (x: string, y: string, end: string) =>
    place(element("div", { class: "rule" }), x, y, `calc(var(${end}) - var(${x}))`);
  return [
    place(element("div", { class: "rule" }), 0, "--fw-h0", "100%"),
    place(element("div", { class: "rule upright" }), "--fw-vdiv", "--fw-h0"),
    ...[0, 1, 2, 3, 4, 5].map((index) => rule("--fw-line-x", `--fw-line-${index}`, "--fw-line-r")),
    rule("--fw-side-hl", "--fw-side-h1", "--fw-side-hr"),
  ];
}

export function joinFirmware(): AdvancedPage {
  const { firm } = api;
  const image = createImageChoice();
  const { bar, setProgress } = createProgress();
  const steps = STEPS.map((step) => ({
    step,
    line: label({ fixed: "" }, { id: `step-${step}`, class: "step" }),
  }));
  // Undefined when the host has no firmware part, which is why the follower is called with `?.`
  // further down.
  const follower = firm && createFollower(firm.status, applyStatus);
  const start = button("vexilo.common.start", () => void startFirm(), { id: "firm-start", class: "primary" });
  const stop = button("vexilo.common.stop", stopFirm, { id: "firm-stop" });
  const browse = button("vexilo.adv.browse", image.browse, { id: "firm-browse" });
  let lines: StepLines = {};
  let last: FirmwareStatus | null = null;
  let hadFrame = false;

  function paint(): void {
    for (const { step, line } of steps) {
      const said = lines[step];
      const text = said ? lineText(said) : "";
      // While an update runs a status arrives about every 50 ms, so the text is touched only when
      // it differs.
      if (line.textContent !== text) line.textContent = text;
      line.classList.toggle("go", Boolean(said));
      line.classList.toggle("err", Boolean(said?.failed));
    }
    // A frame in its bootloader is never connected, and an update may have left it there since the last listing.
    const hasFrame =
      state.connected || last !== null || state.devices.some(({ kind }) => kind === "bootloader");
    // Without any status yet nothing is busy. Afterwards both buttons are locked while the host
    // writes or as long as it keeps them disabled.
    const isBusy = last !== null && (last.writing || !last.buttonsEnabled);
    start.disabled = stop.disabled = !hasFrame || isBusy;
  }

  function clear(): void {
    lines = {};
    setProgress(0);
  }

  function applyStatus(status: FirmwareStatus): void {
    last = status;
    // A step missing from the new status keeps its earlier line: one that only tells of sending
    // replaces `send` and leaves `detect` as it was. Only the idle phase wipes them all.
    lines = status.phase === PHASE.IDLE ? {} : { ...lines, ...stepLines(status) };
    setProgress(status.progress);
    paint();
  }

  async function startFirm(): Promise<void> {
    if (!firm) return;
    // The lines of the run before must go before the first answer comes, because applyStatus
    // merges into whatever is there.
    clear();
    paint();
    await follower?.follow(() => firm.start(state.firm.path));
  }

  function stopFirm(): void {
    // Stop goes through the follower too, so that answers still due to Start are dropped and the
    // asking goes on from the answer to Stop.
    if (firm) void follower?.follow(firm.stop);
  }

  // Brings the page to the front before the action runs, so its effect is seen even when it was
  // set off from another tab.
  const onThisPage = (action: () => unknown) => () => {
    showTab("advanced");
    showAdv("firmware");
    return action();
  };
  firm?.onCloseHeld(onThisPage(paint));

  /** The page before may have crashed in the middle of an update. */
  void firm?.status().then(({ phase }) => {
    // Anything but the idle phase is followed from here as if it had been started on this page.
    if (phase !== PHASE.IDLE) onThisPage(() => follower?.follow(firm.status))();
  });

  const root = element(
    "div",
    { class: "firmware" },
    ...rules(),
    place(label("vexilo.firm.title", { class: "title" }), "--fw-title-x", "--fw-title-y"),
    place(image.line, "--fw-name-x", "--fw-name-y", "--fw-name-w", "--fw-name-h"),
    ...steps.map(({ line }, index) =>
      place(line, "--fw-step-x", `--fw-step-y${index}`, "--fw-step-w", "--fw-step-h"),
    ),
    place(bar, "--fw-prog-x", "--fw-prog-y", "--fw-prog-w", "--fw-prog-h"),
    place(browse, "--fw-btn-x", "--fw-browse-y"),
    place(start, "--fw-btn-x", "--fw-start-y"),
    place(stop, "--fw-btn-x", "--fw-stop-y"),
  );
  root.addEventListener("drop", (event) => void image.takeDrop(event));

  return {
    page: { name: "firmware", content: [root] },
    shortcuts: { Z: onThisPage(() => browse.click()), X: onThisPage(startFirm) },
    onResize: image.repaint,
    onLanguage: image.repaint,
    onConnection: paint,
    onFrameChanged(connected) {
      // The update itself disconnects the frame, and its result must outlast that and the frame's return.
      const hasLeft = hadFrame && !follower?.isFollowing();
      // Stored only after hasLeft has read the old value. When an update disconnects the frame,
      // the follower is still busy and the result stays; at the frame's return the stored value is
      // false, so it stays again. A later change, with nothing followed, clears it.
      hadFrame = connected;
      if (!hasLeft) return;
      last = null;
      clear();
    },
  };
}
