import { bridge } from "../core/api.ts";
import { hooks } from "../core/hooks.ts";
import type { Feature } from "../shell/feature.ts";
import { pushLayer } from "../ui/layers.ts";
import { mountDraw } from "./drawTest.ts";

let isInLayer = false;

function openDrawInLayer(): void {
  if (isInLayer) return;
  isInLayer = true;
  const layer = pushLayer({
    full: true,
    content: [],
    onClose() {
      isInLayer = false;
      unmount();
      hooks.call("onDrawClosed");
    },
  });
  const unmount = mountDraw(layer.root, { onExit: layer.close });
}

/** In a window of its own, or else as a layer of this one. */
function openDraw(): void {
  if (bridge) bridge.openDrawWindow().catch(openDrawInLayer);
  else openDrawInLayer();
}

export const joinDraw = (): Feature => ({ openDraw });
