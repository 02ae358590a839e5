interface MaskRow {
  x: number;
  y: number;
  width: number;
  height: 1;
}

/** A rectangle with round corners as rows one pixel high. */
export function roundedMask(width: number, height: number, radius: number): MaskRow[] {
  const corner = Math.max(0, Math.min(radius, Math.floor(Math.min(width, height) / 2)));
  const rows: MaskRow[] = [];
  for (let y = 0; y < height; y++) {
    const distance = Math.min(y, height - 1 - y, corner);
    // The circle is measured on the row's centre line; rows beyond the corner have no inset.
    const rise = Math.max(0, corner - distance - 0.5);
    const inset = Math.max(0, Math.round(corner - Math.sqrt(corner ** 2 - rise ** 2)));
    if (width > 2 * inset) rows.push({ x: inset, y, width: width - 2 * inset, height: 1 });
  }
  return rows;
}
