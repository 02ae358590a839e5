/*
 * Gets the window connected to a frame, with a dialog when there is a choice to make. The rows
 * come from `listDevices` or from a given preview; one listed row is connected directly, while
 * several go to the picker. Whichever way a row is chosen, its path ends in `connectByPath`, which
 * also refreshes the shared state. At startup the query string decides between the sample rows, a
 * plain redetect and the normal course.
 */
import type { DeviceEntry } from "../../../shared/vexilo/device.ts";
import { button } from "../ui/controls.ts";
import { place } from "../ui/dom.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";
import { oneAtATime } from "../ui/oneAtATime.ts";
import { createPickList } from "../ui/pickList.ts";
import { connectByPath, listDevices, redetect } from "./session.ts";
import "./picker.css";

type Row = Pick<DeviceEntry, "name" | "path">;

const samplePath = (instance: string) =>
  `\\\\?\\HID#VID_1101&PID_0060&Col03#${instance}#{4d1e55b2-f16f-11cf-88cb-001111000030}`;
const sampleRows: Row[] = [
  { name: "Orvanta-65", path: samplePath("6&5d83a0&0&0002") },
  { name: "T7-VX65-32T", path: samplePath("9&321f3819&1&0002") },
];

function showPicker(rows: readonly Row[]): void {
  // An index into `rows`. The first row counts as picked from the start, so OK works without a
  // click.
  let picked = 0;

  function confirm(): void {
    layer.close();
    const path = rows[picked]?.path;
    // With an empty preview there is no row 0, so the dialog just closes.
    if (path) void connectByPath(path);
  }

  const texts = rows.map(({ name, path }, index) => [String(index), name, path]);
  // `confirm` reads `picked`, so it has to change together with the marked row.
  const list = createPickList(["NO.", "Name", "Path"], texts, (row) => {
    picked = row;
    list.mark(row);
  });
  list.root.classList.add("device-list");
  for (const line of list.lines) {
    line.addEventListener("dblclick", confirm);
    for (const cell of line.cells) cell.title = cell.textContent;
  }
  const ok = button("vexilo.dialog.ok", confirm, { class: "primary" });

  const layer = pushLayer({
    dialogClass: "dlg-devices",
    closeOnEscape: false,
    content: [
      ...dialogParts("vexilo.devices.title", []),
      place(list.root, "--dlg-dev-list-x", "--dlg-dev-list-y", "--dlg-dev-list-w", "--dlg-dev-list-h"),
      place(ok, "--dlg-dev-ok-x", "--dlg-dev-ok-y", "--dlg-dev-ok-w", "--dlg-dev-ok-h"),
    ],
  });
  // Listens on the whole layer, because focus starts on the OK button and not in the list.
  layer.root.addEventListener("keydown", list.onKeyDown);
  list.mark(picked);
  ok.focus({ focusVisible: false });
}

/** Connects the only frame at once, and asks when there are several. The tool also does so as it starts. */
export const openDevices = oneAtATime()(async ({ preview }: { preview?: readonly Row[] } = {}) => {
  const rows = preview ?? (await listDevices());
  // A preview opens the dialog even for one row. With no rows at all, nothing opens and nothing
  // connects.
  if (preview || rows.length > 1) showPicker(rows);
  else if (rows[0]) await connectByPath(rows[0].path);
});

const openCaptureDeviceList = (): Promise<void> => openDevices({ preview: sampleRows });

/**
 * A failed redetect or connection is logged and not passed on, so the caller's startup goes on
 * without a frame. The sample list returns before the `try`, so its errors do reach the caller.
 */
export async function chooseFirstDevice(query: URLSearchParams): Promise<void> {
  if (query.get("capture") === "devices") return openCaptureDeviceList();
  const uiTest = query.get("uiTest") === "1";
  try {
    await (uiTest ? redetect() : openDevices());
  } catch (error) {
    const step = uiTest ? "uitest auto-connect" : "startup device select";
    console.error(`[vexilo-hid] ${step} failed:`, error instanceof Error ? error.message : error);
  }
}
