const settleMs = 500;
const margin = 8;

/**
 * Linux shows the window before it covers the display, and what lies at its lower edge would jump. Until the window
 * has grown, the given elements keep their distance from the display's edge instead.
 */
export function createDock(elements: readonly HTMLElement[]): () => void {
  let settle: ReturnType<typeof setTimeout> | undefined;
  const place = (bottom: string) => {
    for (const { style } of elements) style.bottom = bottom;
  };

  return () => {
    if (!navigator.userAgent.includes("Linux")) return;
    clearTimeout(settle);
    const gap = window.screen.height - window.innerHeight;
    if (gap <= 4) return place("");
    place(`${margin - gap}px`);
    settle = setTimeout(place, settleMs, "");
  };
}
