/*
 * Adds the timer command and its panel to the classroom page; the command first closes the panels
 * named in `inTheWay`, then opens the timer.
 */
import type { ClassroomPage } from "../feature.ts";
import { createTimerPanel } from "./timerPanel.ts";

const inTheWay = ["moreMenu", "shapeDrag", "shapePicker", "instrumentPicker"] as const;

export function joinTimer(page: ClassroomPage): void {
  const timer = createTimerPanel();
  page.add({
    commands: {
      timer() {
        for (const name of inTheWay) page.panels.close(name);
        timer.open();
      },
    },
    panels: { timer },
    onLanguage: timer.apply,
  });
}
