const letters = /\p{L}/gu;
const lettersFromRight = /(?=\p{L})[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/gu;

/** Whether most letters of a text belong to a script that runs from the right. A text without any goes with the others. */
export function runsFromRight(text: string, others = false): boolean {
  const count = (kind: RegExp) => text.match(kind)?.length ?? 0;
  return count(letters) > 0 ? 2 * count(lettersFromRight) > count(letters) : others;
}
