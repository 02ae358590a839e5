import penDown from "../assets/pendown.svg";
import penUp from "../assets/penup.svg";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import type { Feature } from "../shell/feature.ts";
import { showTab } from "../shell/navigation.ts";
import { $, element, place } from "../ui/dom.ts";

const perRow = 4;

function togglePenTab(): void {
  state.showPen = !state.showPen;
  $("[data-tab=pen]")?.toggleAttribute("hidden", !state.showPen);
  if (state.showPen) showTab("pen");
  else if (state.tab === "pen") showTab("home");
}

export function joinPen(): Feature {
  const slots = state.pens.map((_, slot) => {
    const picture = element("img", { alt: "", draggable: "false", width: "100%" });
    const root = element("button", { type: "button" }, picture);
    root.addEventListener("click", () => {
      state.pens[slot] = !state.pens[slot];
      renderPens();
    });
    place(root, `--pen-x${slot % perRow}`, `--pen-y${Math.floor(slot / perRow)}`, "--pen-img", "--pen-img");
    return { root, picture };
  });

  function renderPens(): void {
    for (const [slot, { root, picture }] of slots.entries()) {
      root.title = `${t("vexilo.adv.pen")} ${slot + 1}`;
      root.setAttribute("aria-pressed", String(state.pens[slot]));
      picture.src = state.pens[slot] ? penDown : penUp;
    }
  }

  const divider = place(element("div", { class: "rule" }), 20, "--pen-div-y", 984);
  const pens = element("div", { id: "pens" }, ...slots.map(({ root }) => root));
  return {
    tab: { name: "pen", content: [divider, pens] },
    shortcuts: { P: togglePenTab },
    onStart: renderPens,
    onLanguage: renderPens,
  };
}
