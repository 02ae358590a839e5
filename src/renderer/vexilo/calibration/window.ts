// The calibration window: one screen, chosen by its address, and the window goes when that ends.

import { api } from "../core/api.ts";
import { applyTexts } from "../core/texts.ts";
import { createStage, stageButtons } from "../stage/stage.ts";
import { button } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { layers } from "../ui/layers.ts";
import { startPage, titlePage } from "../ui/startPage.ts";
import { isCalibUiTest } from "./actions.ts";
import { openCal2, openCalMulti } from "./pointMethods.ts";
import { createPressureScreen } from "./pressureScreen.ts";
import type { Screen } from "./screen.ts";
import { createTrimScreen } from "./trimScreen.ts";

/** The window lies above everything, so it must go even when the host doesn't close it. */
const closeAnywayMs = 400;

/**
 * Undefined until the first `show`; leaving the page before that closes the window directly.
 */
let shown: Screen | undefined;

/**
 * The `finish` of the screens. The screen is disposed of first, and a refusal by the host is
 * swallowed so that the timer is still set.
 */
async function closeOverlay(saved: boolean): Promise<void> {
  shown?.dispose();
  await api.closeCalibOverlayWindow({ saved }).catch(() => {});
  setTimeout(() => window.close(), closeAnywayMs);
}

function createNoFrameScreen(): Screen {
  const exit = () => closeOverlay(false);
  const stage = createStage(
    { paint() {} },
    element("p", {
      class: "cal-tip error",
      role: "alert",
      dir: "auto",
      "data-text": "vexilo.common.please_connect",
    }),
    stageButtons(button("vexilo.common.exit", exit, { id: "cal-exit" })),
  );
  return { element: stage.element, exit, dispose: stage.dispose };
}

/**
 * A missing or unknown mode falls through to the 2-point screen. Only "1" counts as a yes for
 * `win10`.
 */
function createScreen(query: URLSearchParams): Screen {
  const mode = query.get("mode");
  if (mode === "pressure") return createPressureScreen(closeOverlay);
  if (mode === "trim") return createTrimScreen(closeOverlay);
  if (mode === "4" || mode === "9") return openCalMulti(mode, query.get("win10") === "1", closeOverlay);
  return openCal2(closeOverlay);
}

/**
 * Swaps screens: the old one is disposed of and removed, and open layers are closed with it. The
 * list of layers is copied because closing may change it during the loop. Texts are filled in once
 * the new element is in the page.
 */
function show(screen: Screen): void {
  shown?.dispose();
  shown?.element.remove();
  for (const layer of [...layers]) layer.close();
  shown = screen;
  document.body.prepend(screen.element);
  applyTexts();
}

await startPage(() => (shown ? shown.exit() : closeOverlay(false)));
titlePage("vexilo.adv.device_cal");

/**
 * Only an explicit `false` counts. Without a host, or when the state can't be read, there is no
 * device to ask and the chosen screen opens.
 */
const lacksFrame = (device?: { connected: boolean }) => device?.connected === false && !isCalibUiTest();
// Listens before the first state is awaited. A frame that comes back doesn't restore the earlier
// screen, since only a loss is acted on.
api.device?.onChanged((device) => {
  if (lacksFrame(device)) show(createNoFrameScreen());
});
const device = await api.device?.getState().catch(() => undefined);
show(lacksFrame(device) ? createNoFrameScreen() : createScreen(new URLSearchParams(location.search)));
