import type { ClassroomPage } from "../feature.ts";
import { createTimerPanel } from "./timerPanel.ts";

export function joinTimer(page: ClassroomPage): void {
  const timer = createTimerPanel();
  page.add({
    commands: {
      timer() {
        for (const name of ["moreMenu", "shapePicker", "instrumentPicker"] as const) page.panels.close(name);
        timer.open();
      },
    },
    panels: { timer },
    onLanguage: timer.apply,
  });
}
