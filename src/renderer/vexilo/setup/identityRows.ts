// The rows that change what the frame is to the computer. They are written by buttons, as the frame restarts then.

import type { DriveRepairResult } from "../../../shared/vexilo/setup.ts";
import { api } from "../core/api.ts";
import { type TextKey, t } from "../core/texts.ts";
import { button, label } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import { alertBox } from "../ui/layers.ts";
import { type Choice, inRow, radios, type Settled, type SetupRow, write } from "./row.ts";

const tell = (key: TextKey) => void alertBox(t(key));

/** Null for anything but four hexadecimal digits, and for FFFF, which is what empty memory holds. */
function usbId(text: string): number | null {
  const digits = text.trim().toUpperCase();
  return /^[0-9A-F]{4}$/.test(digits) && digits !== "FFFF" ? Number.parseInt(digits, 16) : null;
}

function repairText(result: DriveRepairResult | null): TextKey {
  if (result?.ok) return "vexilo.setup.repair_done";
  if (result?.unsupported) return "vexilo.setup.repair_unsupported_os";
  return result && !result.admin ? "vexilo.adv.connect_retry" : "vexilo.adv.need_admin";
}

function repairButton(): HTMLButtonElement {
  async function repair(): Promise<void> {
    if (!api.setup) return tell("vexilo.setup.repair_unsupported_env");
    tell(repairText(await api.setup.driveRepair().catch(() => null)));
  }
  return button("vexilo.adv.drive_repair", repair, { id: "drive-repair" });
}

export function usbIdRow(settled: Settled): SetupRow {
  const field = (id: string, value: string) =>
    element("input", {
      id,
      value,
      class: "field usb-id",
      maxlength: 4,
      spellcheck: "false",
      "aria-label": id,
    });
  const vidField = field("vid", "1FF7");
  const pidField = field("pid", "0001");
  /** What the frame has; unknown until it was read or written. */
  let applied: { vid: number | null; pid: number | null } | null = null;

  async function writeIds(): Promise<void> {
    await settled();
    const [vid, pid] = [usbId(vidField.value), usbId(pidField.value)];
    if (vid === null) return tell("vexilo.setup.vid_bad");
    if (pid === null) return tell("vexilo.setup.pid_bad");
    const hasThem = vid === applied?.vid && pid === applied.pid;
    if (!hasThem && !(await write("vexilo.setup.vid_write_fail", "vidPid", { vid, pid }))) return;
    applied = { vid, pid };
    tell("vexilo.setup.save_ok");
  }
  const writeButton = button("vexilo.setup.write_vid", writeIds, { id: "vid-ok" });

  return {
    title: "vexilo.setup.vid_pid",
    controls: [
      inRow(label({ fixed: "VID" }), "--su-c0", 28),
      inRow(vidField, "--su-vid-edit-x", "--su-edit-w"),
      inRow(label({ fixed: "PID" }), "--su-pid-lab-x", 28),
      inRow(pidField, "--su-pid-edit-x", "--su-edit-w"),
      place(writeButton, "--su-vid-ok-x", "--su-act1-y", "--su-act-w"),
      place(repairButton(), "--su-drive-x", "--su-act1-y", "--su-act-w"),
    ],
    apply({ vid, pid, showVidOk }, isEntered) {
      applied = { vid: usbId(vid), pid: usbId(pid) };
      if (!isEntered(vidField)) vidField.value = vid.toUpperCase();
      if (!isEntered(pidField)) pidField.value = pid.toUpperCase();
      writeButton.hidden = !showVidOk;
    },
  };
}

const positions: Choice[] = [
  ["normal", 0, "vexilo.setup.normal"],
  ["left", 1, "vexilo.setup.left"],
  ["right", 2, "vexilo.setup.right"],
  ["1to1", 3, { fixed: "1:1" }],
];

export function interconnectRow(settled: Settled): SetupRow {
  let chosen = 0;
  let applied = 0;
  const group = radios("internet", positions, (radio) => (chosen = radio));
  const [normal, left, right, oneToOne] = group.roots;
  group.show(chosen);

  async function writeLink(): Promise<void> {
    await settled();
    const radio = chosen;
    if (radio !== applied && (await write("vexilo.setup.link_fail", "internetBoard", { radio })))
      applied = radio;
  }

  return {
    title: "vexilo.setup.internet",
    controls: [
      inRow(normal!, "--su-c0"),
      inRow(left!, "--su-left-x"),
      inRow(right!, "--su-right-x"),
      inRow(oneToOne!, "--su-c3", "--su-1to1-w"),
      place(
        button("vexilo.setup.write_link", writeLink, { id: "net-ok" }),
        "--su-drive-x",
        "--su-act2-y",
        "--su-act-w",
      ),
    ],
    apply({ internetRadio }, isEntered) {
      applied = internetRadio;
      if (isEntered(...group.inputs)) return;
      chosen = internetRadio;
      group.show(chosen);
    },
  };
}
