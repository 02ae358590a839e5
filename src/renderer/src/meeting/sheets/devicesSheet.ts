/*
 * Shows the connected interactive boards as cards and lets the user choose where each one
 * projects. A press on a card opens the picker, whose choice goes through `apply` to
 * `applyProjection`; the cards are painted again from the roster afterwards and whenever it
 * notifies. The `busy` state ties the steps together: it disables the refresh button, keeps the
 * picker from opening, and holds back painting during a scan. Opening the sheet paints what is
 * known and then starts a scan.
 */
import type { BoardCard } from "../../../../shared/boards.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import { type MessageKey, text } from "../../language.ts";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { contentRect } from "../../writingBoards/layout.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import { firmwareOf } from "./firmware.ts";
import { applyProjection, projectionFull, projectionLeft, projectionRight } from "./projection.ts";
import { createSheetFrame, type SheetContent } from "./sheet.ts";

const positionNames = new Map<number, MessageKey>([
  [projectionFull, "meeting.device.projection_full"],
  [projectionLeft, "meeting.device.projection_thumb_left"],
  [projectionRight, "meeting.device.projection_thumb_right"],
]);

/** The screen, at most this large in px, with the board's place on it. */
function projectionPicture(
  board: BoardCard,
  position: number,
  maxWidth: number,
  maxHeight: number,
): HTMLElement {
  // A screen that reports no size is drawn as 16:9.
  const aspect = screen.width > 0 && screen.height > 0 ? screen.width / screen.height : 16 / 9;
  // The tighter of the two limits decides. For 250 by 140 at 16:9 the height allows 248.9, which
  // is less than 250, so the picture becomes 249 by 140.
  const fitted = Math.min(maxWidth, maxHeight * aspect);
  const [width, height] = [Math.round(fitted), Math.round(fitted / aspect)];
  const frame = element("span", {
    class: "projection-frame",
    style: `width: ${width}px; height: ${height}px`,
  });
  // A board without a known physical size is drawn as 4:3.
  const [across, down] = board.widthMm > 0 && board.heightMm > 0 ? [board.widthMm, board.heightMm] : [4, 3];
  // A position outside the three known ones gives `false`, and the frame stays empty.
  const rect = positionNames.has(position) && contentRect(position, across, down, width, height);
  if (rect) {
    const { x, y, w, h } = rect;
    frame.append(element("i", { style: `left: ${x}px; top: ${y}px; width: ${w}px; height: ${h}px` }));
  }
  return frame;
}

function projectionButton(picture: HTMLElement, caption: string, press: () => void): HTMLButtonElement {
  const button = element("button", { type: "button", class: "projection" }, picture, caption);
  button.addEventListener("click", press);
  return button;
}

/**
 * Shared by every devices sheet, so a sheet has to close it when it goes away itself.
 */
const picker = createSheetFrame("projection-picker");

export function devicesSheet(api: Pick<BoardApi, "setBoardPosition">, roster: BoardRoster): SheetContent {
  const status = element("p", { id: "devices-status" });
  const list = element("div", { id: "devices-list" });
  const refresh = textButton("settings.refresh_devices", scan);
  let busy: "scan" | "change" | undefined;

  const listed = () =>
    roster.current().boards.filter(({ connected, interactive }) => connected && interactive);

  function say(message: string): void {
    status.textContent = message;
    status.hidden = message === "";
  }

  // Also paints, so leaving a scan brings the list up to date. Because painting sets the status
  // line, a message meant to last has to be said after this call.
  function setBusy(next: typeof busy): void {
    busy = next;
    refresh.disabled = busy !== undefined;
    refresh.dataset.text = busy === "scan" ? "settings.refreshing_devices" : "settings.refresh_devices";
    refresh.textContent = text(refresh.dataset.text as MessageKey);
    paint();
  }

  async function apply(board: BoardCard, position: number): Promise<void> {
    picker.close();
    // Choosing the present position only closes the picker; nothing is sent to the board.
    if (position === board.position) return;
    setBusy("change");
    await applyProjection(api, roster, { path: board.path, position });
    setBusy(undefined);
  }

  function pick(board: BoardCard): void {
    // While a scan or a change is running a press does nothing, so no second change can start from
    // a card.
    if (busy) return;
    picker.open({
      title: "meeting.device.projection_group",
      kind: "picker",
      body: [...positionNames].map(([position, name]) => {
        const choice = projectionButton(projectionPicture(board, position, 72, 40), text(name), () =>
          apply(board, position),
        );
        // Marks the board's present position among the choices; none is marked when it has another
        // one.
        choice.ariaPressed = String(position === board.position);
        return choice;
      }),
      actions: [textButton("dialog.close", picker.close)],
    });
  }

  function card(board: BoardCard, index: number): HTMLElement {
    const place = text(positionNames.get(board.position) ?? "meeting.device.projection_none");
    const caption = text("meeting.device.projection_line_fmt", place);
    const firmware = firmwareOf(board.idLine);
    return element(
      "article",
      { class: "device-card" },
      element(
        "h4",
        { dir: "auto" },
        `#${index + 1}  ${board.name.trim() || text("settings.unknown_device")}`,
      ),
      projectionButton(projectionPicture(board, board.position, 250, 140), caption, () => pick(board)),
      ...(firmware ? [element("p", {}, text("meeting.device.firmware_fmt", firmware))] : []),
    );
  }

  function paint(): void {
    // During a scan the old cards and the scanning message stay, even when the roster notifies. A
    // change does not hold painting back, so new positions can show at once.
    if (busy === "scan") return;
    const cards = listed().map(card);
    say(cards.length > 0 ? "" : text("meeting.device.none_connected"));
    list.replaceChildren(
      ...(cards.length > 0 ? cards : [element("p", {}, text("meeting.device.none_connected_usb"))]),
    );
  }

  async function scan(): Promise<void> {
    setBusy("scan");
    // Said only when no cards are listed; otherwise they stay in view without a message.
    if (listed().length === 0) say(text("settings.scanning_devices"));
    // The outcome becomes a string, empty on success, so a rejected refresh still reaches the line
    // that ends the busy state.
    const failure = await roster.refresh().then(
      () => "",
      (error: unknown) =>
        text("settings.scan_error", (error instanceof Error && error.message.trim()) || "…"),
    );
    setBusy(undefined);
    // Has to follow `setBusy`, whose painting would overwrite the message.
    if (failure) say(failure);
  }

  const unsubscribe = roster.subscribe(paint);
  paint();
  void scan();

  return {
    title: "meeting.edge.device_config",
    kind: "devices",
    body: [status, list],
    actions: [refresh],
    // Without unsubscribing, the roster would go on painting a list that is no longer shown.
    closed() {
      unsubscribe();
      picker.close();
    },
  };
}
