import { clamp } from "../../../../shared/clamp.ts";
import type { BoardPage } from "../../document/document.ts";
import type { SlotRect } from "../../writingBoards/layout.ts";

/** The geometry of the signature band at the foot of a page, in canvas dip: a rule, and rows of slots under it. */
export interface SignBand {
  ruleLeft: number;
  ruleTop: number;
  ruleWidth: number;
  /** Between these the slots lie. */
  left: number;
  right: number;
  bottomRowY: number;
  columns: number;
}

export interface MoveRegion {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const ruleHeight = 36;
const ruleGap = 8;
const slotWidth = 220;
const slotHeight = 72;
const slotGap = 12;
const slotMargin = 16;
const edge = 28;
/** Room for a QR card. */
const cornerReserve = 208;
const underSlots = 28;
const underFallback = 122;
const maxRows = 8;
const leastCanvas = 200;
const [columnStep, rowStep] = [slotWidth + slotGap, slotHeight + slotGap];

/** In the order of their first strokes, which is the order of their slots. */
export function signersOf(page: BoardPage): string[] {
  const signers = new Set<string>();
  for (const { signClientId } of page.strokes) if (signClientId) signers.add(signClientId);
  return [...signers];
}

export function measureSignBand(
  width: number,
  height: number,
  clients: number,
  reserveCorner: boolean,
): SignBand | undefined {
  if (width < leastCanvas || height < leastCanvas) return undefined;
  const margin = edge + (reserveCorner ? cornerReserve : 0);
  const cramped = width - 2 * margin < slotWidth;
  const left = cramped ? Math.max(edge, (width - slotWidth) / 2) : margin;
  const ruleWidth = cramped ? slotWidth : width - 2 * margin;
  const bottomRowY = height - underSlots - slotHeight;
  const columns = Math.floor((ruleWidth + slotGap) / columnStep);
  const rows = clamp(Math.ceil(clients / columns), 1, maxRows);
  const ruleTop = Math.max(8, bottomRowY - (rows - 1) * rowStep - ruleGap - ruleHeight);
  return {
    ruleLeft: left,
    ruleTop,
    ruleWidth,
    left,
    right: left + ruleWidth,
    bottomRowY,
    columns,
  };
}

function fallbackSignSlot(canvasW: number, canvasH: number): SlotRect {
  return {
    x: Math.max(slotMargin, (canvasW - slotWidth) / 2),
    y: Math.max(slotMargin, canvasH - underFallback - slotHeight),
    w: slotWidth,
    h: slotHeight,
  };
}

/** One slot for each signer, every row centred. Those for whom the rows do not suffice share the last slot. */
export function signatureSlots(
  count: number,
  band: SignBand | undefined,
  canvasW: number,
  canvasH: number,
): SlotRect[] {
  if (!band) return Array.from({ length: count }, () => fallbackSignSlot(canvasW, canvasH));
  const { columns, left, right, bottomRowY } = band;
  const laid = Math.min(count, columns * maxRows);
  const top = Math.max(slotMargin, bottomRowY - (Math.ceil(laid / columns) - 1) * rowStep);
  return Array.from({ length: count }, (_, signer) => {
    const slot = Math.min(signer, laid - 1);
    const row = Math.floor(slot / columns);
    const rowWidth = Math.min(columns, laid - row * columns) * columnStep - slotGap;
    const x = (left + right - rowWidth) / 2 + (slot % columns) * columnStep;
    return { x, y: top + row * rowStep, w: slotWidth, h: slotHeight };
  });
}

/** Where signatures may be dragged. */
export function signatureMoveRegion({ left, right, ruleTop, bottomRowY }: SignBand): MoveRegion {
  return { left, top: ruleTop + ruleHeight + ruleGap, right, bottom: bottomRowY + slotHeight };
}
