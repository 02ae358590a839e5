// What the screens of the calibration window have in common.

import type { Outcome } from "../../../shared/vexilo/outcome.ts";
import { type TextKey, t } from "../core/texts.ts";
import { alertBox } from "../ui/layers.ts";
import { isCalibUiTest } from "./actions.ts";
import "./screens.css";

export interface Screen {
  element: HTMLElement;
  /** What its Exit button does. */
  exit(): unknown;
  dispose(): void;
}

/** Closes the window; `saved` only when the frame said that it has stored the data. */
export type Finish = (saved: boolean) => void;

let notice: Promise<void> | null = null;

/**
 * Whether the screen may go on as if the frame had obeyed. If not the person is told so, once for failures that come
 * together, and the answer comes when they have read it. A lost frame is told by the window.
 */
export async function obeyed(
  reply: Outcome<unknown, string>,
  failure: TextKey = "vexilo.adv.connect_retry",
): Promise<boolean> {
  if (reply.ok) return true;
  if (reply.error === "not-connected") return isCalibUiTest();
  notice ??= new Promise((read) => {
    alertBox(t(failure)).spec.onClose = () => {
      notice = null;
      read();
    };
  });
  await notice;
  return false;
}
