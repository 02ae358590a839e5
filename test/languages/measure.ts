// Runs in the page, so it uses nothing from outside its function.

export interface Measured {
  /** All that can be read there, with tooltips, placeholders and the entries of lists. */
  texts: string[];
  misfits: string[];
}

/**
 * Finds the labels below root that are cut off, leave their box, lie on something else or are too small to read, and
 * controls without a label.
 */
export async function measure(root: Element): Promise<Measured> {
  type Box = Record<"left" | "right" | "top" | "bottom", number>;
  const slack = 1;
  /** Between a line and the next label's, where lines of one label are farther apart. */
  const leading = 3;
  const smallestFont = 11;

  // Captions shrink to their boxes after the layout of a frame.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  for (const animation of document.getAnimations()) {
    if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
  }

  const isSeen = (one: Element) => one.checkVisibility({ visibilityProperty: true, opacityProperty: true });
  const seen = <Found extends Element>(selector: string) =>
    [...root.querySelectorAll<Found>(selector)].filter(isSeen);
  const leavesSideways = (a: Box, b: Box) => a.left < b.left - slack || a.right > b.right + slack;
  const leavesUpright = (a: Box, b: Box) => a.top < b.top - slack || a.bottom > b.bottom + slack;
  const meet = (a: Box, b: Box) =>
    Math.min(a.right, b.right) - Math.max(a.left, b.left) > slack &&
    Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > slack;

  const ruler = new OffscreenCanvas(1, 1).getContext("2d")!;
  function metrics(text: string, { fontWeight, fontSize, fontFamily }: CSSStyleDeclaration): TextMetrics {
    ruler.font = `${fontWeight} ${fontSize} ${fontFamily}`;
    return ruler.measureText(text);
  }

  /**
   * A font's own box is mostly empty above and below, while Thai and Hindi marks may reach beyond it. A line of letters has
   * room for high and low ones, also where there are none.
   */
  function inkOf(node: Text, style: CSSStyleDeclaration): Box[] {
    const range = document.createRange();
    range.selectNodeContents(node);
    const ink = metrics(/\p{L}/u.test(node.data) ? `${node.data}dp` : node.data, style);
    return [...range.getClientRects()]
      .filter(({ width }) => width > 0)
      .map(({ left, right, top }) => {
        const baseline = top + ink.fontBoundingBoxAscent;
        const [above, below] = [ink.actualBoundingBoxAscent, ink.actualBoundingBoxDescent];
        return { left, right, top: baseline - above, bottom: baseline + below };
      });
  }

  /** What is wrong between the lines and the boxes around them, and the lines that are not scrolled away. */
  function within(owner: Element, lines: Box[]): { fault?: string; lines: Box[] } {
    let shown = lines;
    let scrolls = false;
    const leave = (box: Box) =>
      lines.some((line) => leavesSideways(line, box) || (!scrolls && leavesUpright(line, box)));
    for (let around = owner; around !== document.body; around = around.parentElement!) {
      const style = getComputedStyle(around);
      const box = around.getBoundingClientRect();
      if (/auto|scroll/.test(style.overflowY)) {
        scrolls = true;
        const halved = lines.some((line) => leavesUpright(line, box) && meet(line, box));
        if (halved) return { fault: "is cut by the edge of what scrolls", lines: [] };
        shown = shown.filter((line) => !leavesUpright(line, box));
      }
      if (style.overflowX !== "visible") {
        const upright = style.overflowY !== "visible" && leave(box);
        if (upright || lines.some((line) => leavesSideways(line, box)))
          return { fault: "is cut off", lines: [] };
      }
      const isBox = around.matches("button, .fit") || style.backgroundColor !== "rgba(0, 0, 0, 0)";
      if (isBox && leave(box)) return { fault: "leaves its box", lines: shown };
      if (style.position === "fixed") break;
    }
    const off = leave({ left: 0, top: 0, right: innerWidth, bottom: innerHeight });
    return off ? { fault: "leaves the window", lines: shown } : { lines: shown };
  }

  const misfits: string[] = [];
  const labels: { text: string; owner: Element; lines: Box[] }[] = [];
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    const [owner, text] = [node.parentElement!, node.data.trim()];
    if (!text || !isSeen(owner)) continue;
    const style = getComputedStyle(owner);
    const { fault, lines } = within(owner, inkOf(node, style));
    if (fault) misfits.push(`"${text}" ${fault}`);
    if (parseFloat(style.fontSize) < smallestFont) misfits.push(`"${text}" has only ${style.fontSize}`);
    labels.push({ text, owner, lines });
  }

  const controls = seen("button, input, select, textarea, button svg");
  for (const [index, { text, owner, lines }] of labels.entries()) {
    const touches = (box: Box) => lines.some((line) => meet(line, box));
    const crowds = (box: Box) => touches({ ...box, top: box.top - leading, bottom: box.bottom + leading });
    const label = labels.slice(index + 1).find((other) => other.lines.some(crowds));
    const control = controls.find((one) => !one.contains(owner) && touches(one.getBoundingClientRect()));
    if (label) misfits.push(`"${text}" lies on "${label.text}"`);
    else if (control) misfits.push(`"${text}" lies on <${control.localName}>`);
  }

  // Their texts are no nodes of the page.
  const fields = [
    ...seen<HTMLSelectElement>("select").flatMap((field) =>
      [...field.options].map(({ text }) => ({ field, text })),
    ),
    ...seen<HTMLInputElement>("input[placeholder]").map((field) => ({ field, text: field.placeholder })),
  ];
  for (const { field, text } of fields) {
    const style = getComputedStyle(field);
    const room = field.clientWidth - parseFloat(style.paddingLeft) - parseFloat(style.paddingRight);
    if (metrics(text, style).width > room + slack) misfits.push(`"${text}" is cut off in its field`);
  }

  for (const one of seen<HTMLInputElement>("button, input, select, textarea, [role=button]")) {
    const labels = [...(one.ariaLabelledByElements ?? []), ...(one.labels ?? []), one] as HTMLElement[];
    // biome-ignore lint/performance/useDomNodeTextContent: a hidden label names nothing
    const names = [one.ariaLabel, one.title, one.placeholder, ...labels.map(({ innerText }) => innerText)];
    const [tag = ""] = one.outerHTML.split(">");
    if (!names.some((name) => name?.trim())) misfits.push(`${tag}> has no name for a screen reader`);
  }

  const tips = seen<HTMLElement>("[title]").map(({ title }) => title);
  return { texts: [...[...labels, ...fields].map(({ text }) => text), ...tips], misfits };
}
