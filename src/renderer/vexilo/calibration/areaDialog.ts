/*
 * Asks for the size and offset of the touch area in a dialog and hands the four numbers to onSave,
 * which isn't called on Cancel.
 */
import type { CalArea } from "../../../shared/vexilo/calibration.ts";
import { button } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";

/** The dialog is made for the factory, and is in its language whatever the tool's is. */
export function openArea(onSave: (area: CalArea) => void, initial: CalArea | null): void {
  const rows: HTMLElement[] = [];

  // Adds a row and returns a reader for its box, so rows follow the order of the calls. A known
  // value of 1889.6 is shown as 1890; a missing one gives the standard.
  function field(name: keyof CalArea, caption: string, standard: number): () => number {
    const value = Math.round(initial?.[name] ?? standard);
    const input = element("input", {
      id: `area-${name}`,
      class: "field",
      type: "number",
      step: "any",
      value,
    });
    rows.push(element("label", { lang: "zh-CN" }, element("span", {}, caption), input));
    return () => Number(input.value);
  }

  const width = field("width", "显示区长度 X", 1890);
  const height = field("height", "显示区长度 Y", 1062);
  const shiftX = field("shiftX", "左上角距离 X", 20);
  const shiftY = field("shiftY", "左上角距离 Y", 20);

  // The readers hold the inputs themselves, so they still work after the layer has closed.
  function save(): void {
    layer.close();
    onSave({ width: width(), height: height(), shiftX: shiftX(), shiftY: shiftY() });
  }

  const layer = pushLayer({
    dialogClass: "dlg-area",
    content: dialogParts({ fixed: "设置触控区域（单位mm）" }, rows, [
      button({ fixed: "确定" }, save, { id: "area-ok", class: "primary" }),
      button({ fixed: "取消" }, () => layer.close()),
    ]),
  });
  layer.root.dir = "ltr";
}
