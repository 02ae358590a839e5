/*
 * The browser leaves :hover where a finger has tapped, as if a mouse rested there. Styles for the mouse begin with
 * :where(:root:not(.touched)), which adds nothing to their weight.
 */
const note = ({ pointerType }: PointerEvent) =>
  document.documentElement.classList.toggle("touched", pointerType === "touch");

window.addEventListener("pointerover", note, true);
window.addEventListener("pointerdown", note, true);
