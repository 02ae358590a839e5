import iconPicture from "../../../../resources/icon.svg";
import { VEXILO_ABOUT_PRODUCT, VEXILO_NAME } from "../core/product.ts";
import { button } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";
import "./dialogs.css";

export function openAbout(): void {
  const icon = element("img", { src: iconPicture, alt: "", draggable: "false" });
  const lines = element(
    "div",
    { class: "about-lines" },
    element("bdi", {}, VEXILO_ABOUT_PRODUCT),
    element("bdi", { "data-text": "vexilo.about.copyright" }),
    element("bdi", { lang: "en" }, "All rights reserved."),
  );
  const body = [
    place(icon, "--dlg-about-icon-x", "--dlg-about-icon-y", 32),
    place(lines, "--dlg-about-text-x", "--dlg-about-text-y"),
  ];
  // `layer` is declared further down, which works because the callback runs only on a click.
  const ok = button("vexilo.dialog.ok", () => layer.close(), { class: "primary" });
  place(ok, "--dlg-about-ok-x", "--dlg-about-ok-y", "--dlg-about-ok-w", "--dlg-about-ok-h");
  const layer = pushLayer({
    dialogClass: "dlg-about",
    content: [...dialogParts({ fixed: VEXILO_NAME }, body), ok],
  });
}
