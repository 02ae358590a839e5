// How all scripts look at a page.

export const all = <Found extends Element = HTMLElement>(root: ParentNode, selector: string): Found[] => [
  ...root.querySelectorAll<Found>(selector),
];

/**
 * Gives undefined for several matches as well as for none, so a caller such as buttonFor doesn't
 * pick one of two candidates by chance.
 */
export const only = <Item>(items: readonly Item[]): Item | undefined =>
  items.length === 1 ? items[0] : undefined;

export const last = <Item>(items: readonly Item[]): Item | undefined => items[items.length - 1];

/**
 * What has display "none" has no client rects. What visibility hides still has them, so the style
 * is asked as well.
 */
export const laidOut = (element: Element): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility === "visible";

/**
 * closest begins with the element itself, so the mark may be on it or on anything round it.
 */
export const visible = (element: Element): boolean =>
  laidOut(element) && !element.closest('[hidden],[aria-hidden="true"]');

/** Visible, and within a person's reach. */
export const reachable = (element: Element): boolean => visible(element) && !element.closest("[inert]");

/**
 * Both sides have to reach it: for 24, a box of 300 by 20 fails.
 */
export function boxAtLeast(element: Element, side: number): boolean {
  const { width, height } = element.getBoundingClientRect();
  return width >= side && height >= side;
}

/** Smaller pictures are a page's furniture. */
export const smallestPicture = 72;

/**
 * Line breaks and no-break spaces count as blanks too: "a\n b " becomes "a b".
 */
export const normalized = (text: string): string => text.replace(/\s+/g, " ").trim();

// biome-ignore lint/performance/useDomNodeTextContent: what a person sees, with its line breaks
export const renderedText = (element: HTMLElement): string => element.innerText;

export const inputText = (input: HTMLElement): string =>
  normalized(
    input instanceof HTMLTextAreaElement || input instanceof HTMLInputElement
      ? input.value
      : renderedText(input),
  );

/** In lower case. */
export const labelOf = (control: HTMLElement): string =>
  (control.getAttribute("aria-label") || control.title || control.textContent || "").trim().toLowerCase();

/**
 * currentSrc is empty until the browser has chosen a source.
 */
export const sourceOf = (image: HTMLImageElement): string => image.currentSrc || image.src;

export const onOrigin = (origins: readonly string[]): boolean => origins.includes(location.origin);
