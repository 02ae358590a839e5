/*
 * Opens the draw test for the home window, through `coverWith` if that succeeds and otherwise as a
 * full layer here. Closing the layer unmounts the sheet and calls `onDrawClosed`.
 */
import { api } from "../core/api.ts";
import { hooks } from "../core/hooks.ts";
import type { Feature } from "../shell/feature.ts";
import { coverWith } from "../ui/cover.ts";
import { pushLayer } from "../ui/layers.ts";
import { mountDraw } from "./drawTest.ts";

/**
 * Keeps a second request from stacking another sheet on the open one.
 */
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
async function openDraw(): Promise<void> {
  if (!(await coverWith(api.openDrawWindow, api.onDrawClosed))) openDrawInLayer();
}

export const joinDraw = (): Feature => ({ openDraw: () => void openDraw() });
