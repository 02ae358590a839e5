/*
 * Builds the home tab: a status pill, four buttons, two pictures and a card with the data of the
 * connected frame. The card keeps no data of its own; its rows read the shared device state afresh
 * at each refresh. A change of connection is what triggers that refresh, along with the pill's
 * colour class and text. Double-clicking the pill flips a flag in the shared state that lets the
 * factory row appear.
 */
import type { DeviceInfo } from "../../../shared/vexilo/device.ts";
import computerPicture from "../assets/computer.svg";
import logoPicture from "../assets/logo.svg";
import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import { applyConnection, connectionText } from "../device/connection.ts";
import { openDevices } from "../device/picker.ts";
import { redetect } from "../device/session.ts";
import type { Feature } from "../shell/feature.ts";
import { button, type Caption, label, setCaption } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import "./home.css";

/**
 * The reader is kept and called again at each refresh, so a row follows along when state.device is
 * replaced by another object. Until the first refresh the value is blank.
 */
function infoRow(id: string, caption: Caption, read: (device: Partial<DeviceInfo>) => string | undefined) {
  // Isolated and fixed to left-to-right, so that versions and codes aren't reordered inside a
  // right-to-left language.
  const value = element("bdi", { id, dir: "ltr" });
  const root = element("div", { class: "info-row", id: `${id}-row` }, label(caption), value);
  function refresh(): void {
    // An empty string gets the dash just as a missing value does, while the tooltip then stays
    // empty instead of repeating the dash.
    value.textContent = read(state.device) || "—";
    value.title = read(state.device) ?? "";
  }
  return { root, refresh };
}

function createInfoCard() {
  // These three have names because their roots are changed outside the list; their place on the
  // card still comes from the order of `rows`.
  const boardY = infoRow("info-board-y", "vexilo.home.info_board", (device) => device.boardY);
  const factory = infoRow("info-factory", "vexilo.home.info_factory", (device) => device.factory);
  const serial = infoRow("info-sn", "vexilo.home.info_sn", (device) => device.sn);
  factory.root.classList.add("fac");
  serial.root.classList.add("fac-sn");
  // No frame tells its serial number yet.
  serial.root.hidden = true;
  const rows = [
    infoRow("info-model", "vexilo.home.info_model", (device) => device.model),
    infoRow("info-fw", "vexilo.home.info_version", (device) => device.fw),
    infoRow("info-sum", "vexilo.home.info_sum", (device) => device.sum),
    infoRow("info-points", "vexilo.home.info_points", (device) => device.points),
    infoRow("info-board", "vexilo.home.info_board", (device) => device.boardX || device.board),
    boardY,
    infoRow("info-vid", { fixed: "VID&PID" }, (device) => device.vid),
    infoRow("info-build", "vexilo.home.info_fw_date", (device) => device.build),
    factory,
    serial,
  ];
  const head = label("vexilo.home.info_device", { class: "info-head" });
  return {
    root: element("div", { id: "info-card" }, head, ...rows.map((row) => row.root)),
    refresh(): void {
      for (const row of rows) row.refresh();
      // The row goes away only when a connected frame has no such value. Without a frame it stays,
      // with a dash like its neighbours.
      boardY.root.hidden = state.connected && !state.device.boardY;
      // Needs both the flag and a connection, so the row disappears with the frame even though the
      // flag stays set.
      factory.root.hidden = !(state.connected && state.showFactory);
    },
  };
}

export function joinHome(): Feature {
  const card = createInfoCard();
  const status = label(connectionText(), { id: "status-text", role: "status" });
  const pill = element("div", { id: "status-pill", "data-title": "vexilo.home.factory_tip" }, status);
  pill.addEventListener("dblclick", () => {
    state.showFactory = !state.showFactory;
    // Flipping the flag changes nothing on the card by itself, as it is read only in the card's
    // refresh.
    applyConnection();
  });

  // They are placed below in two columns, row by row, so their order here matters: the fourth,
  // with i = 3, lands at x = 50 + 188 = 238 and y = 440 + 60 = 500.
  const buttons = [
    button("vexilo.home.pick_device", () => openDevices(), { id: "btn-pick-dev" }),
    button("vexilo.home.redetect", redetect, { id: "btn-redetect" }),
    button("vexilo.home.draw_test", () => hooks.call("openDraw"), { id: "btn-home-draw" }),
    button("vexilo.home.hw_test", () => hooks.call("testHardware"), {
      id: "btn-hw",
      class: "primary",
      "data-needs-device": true,
    }),
  ];
  // The pictures are decoration, so the empty alt keeps screen readers from announcing them.
  const picture = (src: string) => element("img", { src, alt: "", draggable: "false" });

  return {
    tab: {
      name: "home",
      content: [
        place(picture(logoPicture), 50, 30, 360, 56),
        place(picture(computerPicture), 50, 104, 360, 250),
        place(pill, 90, 372, 280, 40),
        ...buttons.map((each, i) => place(each, 50 + (i % 2) * 188, 440 + Math.floor(i / 2) * 60, 172, 46)),
        place(card.root, 460, 40, 520, 506),
      ],
    },
    onConnection(connected) {
      pill.classList.toggle("on", connected);
      // The caption is asked for again each time, because the one given at creation only describes
      // the connection at that moment.
      setCaption(status, connectionText());
      card.refresh();
    },
  };
}
