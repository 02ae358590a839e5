import { type AdvName, state } from "../core/state.ts";
import type { TextKey } from "../core/texts.ts";
import type { Feature } from "../shell/feature.ts";
import { showAdv } from "../shell/navigation.ts";
import { button } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import "./advanced.css";

/** A feature with a page behind the rail. Its content lies in a positioned box of 846 by 596 design units. */
export interface AdvancedPage extends Feature {
  page: { name: AdvName; content: readonly Node[] };
}

const captions: Record<AdvName, TextKey> = {
  firmware: "vexilo.adv.fw_update",
  calib: "vexilo.adv.device_cal",
  setup: "vexilo.adv.func_setup",
  analysis: "vexilo.adv.analysis",
};

/** The tab, followed by its pages in the rail's order. */
export function joinAdvanced(...features: AdvancedPage[]): Feature[] {
  const rail = element("nav", { class: "adv-rail", role: "tablist", "aria-orientation": "vertical" });
  const body = element("div", { class: "adv-body" });
  for (const { name, content } of features.map(({ page }) => page)) {
    rail.append(button(captions[name], () => showAdv(name), { role: "tab", "data-adv": name }));
    body.append(element("section", { id: `adv-${name}`, class: "adv-page" }, ...content));
  }
  return [
    { tab: { name: "advanced", content: [rail, body] }, onStart: () => showAdv(state.adv) },
    ...features,
  ];
}
