/** In the order in which they follow each other, each with the value that the boards' lamps show for it. */
const penColors = [
  { color: "#000000", lamp: 0 },
  { color: "#B71C1C", lamp: 1 },
  { color: "#0D47A1", lamp: 4 },
] as const;

/** The one colour that all pens of the meeting write in. Every start begins with black. */
export function createPenColor() {
  let index = 0;
  return {
    color: (): string => penColors[index]!.color,
    lamp: (): number => penColors[index]!.lamp,
    cycle(): void {
      index = (index + 1) % penColors.length;
    },
  };
}
