/** Version and checksum from a board's `idLine`; empty for a board that did not tell them. */
export function firmwareOf(idLine: string): string {
  const bar = idLine.indexOf("|");
  const [version, checksum] = idLine.slice(0, Math.max(0, bar)).trim().split("&");
  return [version, checksum === "0000" ? "" : checksum].filter(Boolean).join(" · ");
}
