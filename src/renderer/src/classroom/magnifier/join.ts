/*
 * Adds the magnifier's command to the page: it does nothing while the lens is open, else closes
 * the curtain before opening it.
 */
import type { Curtain } from "../curtain/curtain.ts";
import type { ClassroomPage } from "../feature.ts";
import { createMagnifier } from "./magnifier.ts";

export function joinMagnifier(page: ClassroomPage, curtain: Curtain): void {
  const magnifier = createMagnifier();
  page.add({
    commands: {
      magnifier() {
        if (magnifier.isOpen()) return;
        curtain.close();
        magnifier.open();
      },
    },
    onLanguage: magnifier.apply,
  });
}
