/*
 * Takes a firmware image from the open dialog or from a drop, keeps its path in the shared state
 * and shows it shortened on one line. Both ways end in the same setter, which accepts only paths
 * ending in .bin, in either case, and leaves the earlier choice alone otherwise. The line is
 * painted again whenever its size changes, because the width decides how much of the path fits.
 */
import { api } from "../core/api.ts";
import { FILTERS } from "../core/filters.ts";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import { element } from "../ui/dom.ts";
import { compactPathText } from "./compactPath.ts";

/** The firmware file: chosen in a dialog or dropped, and named on a line. */
export function createImageChoice() {
  const line = element("div", { id: "firm-name", class: "field" });

  // Measures by writing the trial text into the real line, so a search leaves its last trial
  // standing there and the caller must set the final text afterwards.
  function pathTextFits(text: string): boolean {
    line.textContent = text;
    return line.scrollWidth <= line.clientWidth + 1;
  }

  function repaint(): void {
    const { path } = state.firm;
    line.textContent = path && compactPathText(path, pathTextFits);
    if (path) line.title = path;
  }
  new ResizeObserver(repaint).observe(line);

  function setFirmPath(path: string | null): void {
    if (!path?.toLowerCase().endsWith(".bin")) return;
    state.firm.path = path;
    repaint();
  }

  return {
    line,
    repaint,

    async browse(): Promise<void> {
      setFirmPath(await api.openFile({ title: t("vexilo.adv.select_fw"), filters: FILTERS.firmBin }));
    },

    async takeDrop({ dataTransfer }: DragEvent): Promise<void> {
      const file = dataTransfer?.files[0];
      if (file) setFirmPath((await api.pathForFile?.(file)) || file.name);
    },
  };
}
