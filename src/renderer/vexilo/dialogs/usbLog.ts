/*
 * Shows the firmware's printed lines from the shared state and lets people arm, search, clear and
 * save them. Reports add lines to `state.usb` and call `onLine`, which schedules a repaint; the
 * dialog itself holds only the search position. Each paint rebuilds the rows from the lines, so
 * marks on rows last only until the next one. The lines outlive the dialog and show again when it
 * is reopened.
 */
import { api } from "../core/api.ts";
import { FILTERS } from "../core/filters.ts";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import { button, label } from "../ui/controls.ts";
import { $$, element } from "../ui/dom.ts";
import { alertBox, dialogParts, pushLayer } from "../ui/layers.ts";
import "./dialogs.css";

/** What the frame's firmware prints; device/reports.ts collects it while the log is armed. */
export function openUsb(): void {
  const { usb } = state;
  const log = element("div", { id: "usb-log", dir: "ltr", role: "log", tabindex: 0 });
  const search = element("input", { id: "usb-search", class: "field", dir: "ltr", spellcheck: "false" });
  const start = button("vexilo.common.start", () => arm(true), { id: "usb-start" });
  /** Among the rows that hold the search text; -1 for none. */
  let currentHit = -1;
  // The id of the animation frame asked for, or 0 when none is waiting.
  let pendingPaint = 0;

  function arm(on: boolean): void {
    usb.running = on;
    start.classList.toggle("on", on);
  }

  function paint(): HTMLElement[] {
    // The match is case-sensitive, and an empty search marks no row.
    const wanted = search.value.trim();
    log.replaceChildren(
      ...usb.lines.map((line) =>
        element("div", wanted && line.includes(wanted) ? { class: "hit" } : {}, line),
      ),
    );
    return $$(".hit", log);
  }

  function paintToEnd(): void {
    paint();
    log.scrollTop = log.scrollHeight;
  }

  function goToHit(by: -1 | 1): void {
    const hits = paint();
    if (hits.length === 0) return;
    // Wraps at both ends. With 3 hits and none current, forward gives (-1 + 1 + 3) % 3 = 0 and
    // back gives (0 - 1 + 3) % 3 = 2, the last one. The remainder also brings the index back into
    // range when fewer hits are left than before.
    currentHit = (Math.max(currentHit, by < 0 ? 0 : -1) + by + hits.length) % hits.length;
    hits[currentHit]!.classList.add("current");
    hits[currentHit]!.scrollIntoView({ block: "nearest" });
  }

  function find(): void {
    currentHit = -1;
    goToHit(1);
  }

  function clear(): void {
    // Empties the array in place, because the reports push to the same one.
    usb.lines.length = 0;
    currentHit = -1;
    paint();
  }

  // Doesn't trim the log; the next firmware line that is taken cuts it back to the limit.
  function append(line: string): void {
    usb.lines.push(line);
    paintToEnd();
  }

  async function save(): Promise<void> {
    const options = { title: t("vexilo.usb.save_title"), defaultPath: "usb-log.txt", filters: FILTERS.log };
    const reply = await api.saveText(options, usb.lines.map((line) => `${line}\r\n`).join(""));
    // The note is added after the text was handed over, so it isn't in the saved file. Cancelling
    // stays silent.
    if (reply.ok) append(t("vexilo.usb.saved", reply.path));
    else if (reply.error !== "cancelled") alertBox(t("vexilo.an.create_fail"));
  }

  async function open(): Promise<void> {
    const path = await api.openFile({ title: t("vexilo.usb.open_title"), filters: FILTERS.log });
    if (path) append(t("vexilo.usb.opened", path));
  }

  // A frame may print many lines for each picture.
  usb.onLine = () => {
    // Lines that arrive before the next picture share one repaint.
    pendingPaint ||= requestAnimationFrame(() => {
      pendingPaint = 0;
      paintToEnd();
    });
  };
  search.addEventListener("keydown", (event) => {
    // An Enter that only ends the composing of a character must not start a search.
    if (event.key === "Enter" && !event.isComposing) find();
  });

  const commands = element(
    "div",
    { class: "usb-commands" },
    start,
    button("vexilo.common.stop", () => arm(false), { id: "usb-stop" }),
    button("vexilo.adv.empty", clear, { id: "usb-clear" }),
    button("vexilo.dialog.save", save, { id: "usb-save" }),
    button("vexilo.dialog.open", open, { id: "usb-open" }),
  );
  const searchRow = element(
    "div",
    { class: "usb-search" },
    element("label", { for: search.id }, label("vexilo.usb.find_label")),
    search,
    button("vexilo.usb.find", find, { id: "usb-find" }),
    button("vexilo.usb.prev", () => goToHit(-1), { id: "usb-prev" }),
    button("vexilo.usb.next", () => goToHit(1), { id: "usb-next" }),
  );
  pushLayer({
    dialogClass: "dlg-usb",
    content: dialogParts("vexilo.usb.title", [commands, searchRow, log]),
    // Disarming stops the collecting, and dropping `onLine` and the waiting frame keeps a closed
    // dialog from being painted.
    onClose() {
      arm(false);
      usb.onLine = null;
      cancelAnimationFrame(pendingPaint);
    },
  });
  paintToEnd();
}
