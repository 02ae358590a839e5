// The boxes of the design are fixed, and words are not: a text that doesn't fit wraps and then shrinks.

const smallest = 0.5;
const step = 0.05;

function overflows(box: HTMLElement, text: Range): boolean {
  const style = getComputedStyle(box);
  const { width, height } = text.getBoundingClientRect();
  const room = box.clientWidth - parseFloat(style.paddingLeft) - parseFloat(style.paddingRight);
  // A font's own box is higher than its line, and mostly empty there.
  const spare = parseFloat(style.fontSize) * 0.35;
  return width > room + 1 || height - spare > box.clientHeight - 2 * parseFloat(style.paddingTop);
}

function shrinkToBox(box: HTMLElement): void {
  if (!box.clientWidth) return;
  const text = document.createRange();
  text.selectNodeContents(box);
  box.style.removeProperty("--fit");
  for (let scale = 1 - step; scale > smallest - step / 2 && overflows(box, text); scale -= step) {
    box.style.setProperty("--fit", scale.toFixed(2));
  }
}

let watchers: { sizes: ResizeObserver; texts: MutationObserver } | undefined;

/** Keeps the text of a box within it from now on. The box needs a width and a height that don't follow its text. */
export function fitted<Box extends HTMLElement>(box: Box): Box {
  watchers ??= {
    sizes: new ResizeObserver((changes) => {
      for (const { target } of changes) shrinkToBox(target as HTMLElement);
    }),
    texts: new MutationObserver((changes) => {
      for (const target of new Set(changes.map((change) => change.target)))
        shrinkToBox(target as HTMLElement);
    }),
  };
  box.classList.add("fit");
  watchers.sizes.observe(box);
  watchers.texts.observe(box, { childList: true });
  return box;
}
