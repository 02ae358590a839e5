// Searches that go into shadow roots and frames. Elements of a frame have classes of their own: no instanceof here.

import { all } from "../elements.ts";

export const isElement = (node: Node): node is Element => node.nodeType === Node.ELEMENT_NODE;

export const classText = (element: Element): string => element.getAttribute("class") ?? "";

/** A root and the open shadow roots below it. */
export const withShadows = (root: ParentNode): ParentNode[] => [
  root,
  ...all(root, "*").flatMap(({ shadowRoot }) => (shadowRoot ? withShadows(shadowRoot) : [])),
];

/** Every root of the page that can be reached, in the order in which they are searched. */
export function pageRoots(page: Document = document): ParentNode[] {
  const frames = all<HTMLIFrameElement>(page, "iframe,frame");
  return [
    ...withShadows(page),
    ...frames.flatMap(({ contentDocument }) => (contentDocument ? pageRoots(contentDocument) : [])),
  ];
}

export const search = (roots: ParentNode[], selector: string): HTMLElement[] =>
  roots.flatMap((root) => all(root, selector));

/** An element, the host or frame that it lies in, the one that this lies in, and so on. */
function* withHolders(element: Element): Generator<Element> {
  let holder: Element | null = element;
  while (holder) {
    yield holder;
    const root: Node = holder.getRootNode();
    holder =
      "host" in root ? (root.host as Element) : (holder.ownerDocument.defaultView?.frameElement ?? null);
  }
}

/** Whether an element begins after another has ended, also when they lie in different roots. */
export function follows(element: Element, other: Element): boolean {
  for (const later of withHolders(element)) {
    for (const earlier of withHolders(other)) {
      if (later.getRootNode() !== earlier.getRootNode()) continue;
      const position = earlier.compareDocumentPosition(later);
      return (position & Node.DOCUMENT_POSITION_FOLLOWING) !== 0 && !earlier.contains(later);
    }
  }
  return false;
}

/** By the element's own style only. */
export function shown(element: Element): boolean {
  const { display, visibility, opacity } = getComputedStyle(element);
  return display !== "none" && visibility !== "hidden" && opacity !== "0";
}

/** Those that hold no other of the list. */
export function leaves(elements: HTMLElement[]): HTMLElement[] {
  const holders = new Set<Element>();
  for (const element of elements) {
    for (let up = element.parentElement; up && !holders.has(up); up = up.parentElement) holders.add(up);
  }
  return elements.filter((element) => !holders.has(element));
}
