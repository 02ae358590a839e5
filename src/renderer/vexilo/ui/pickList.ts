import { element } from "./dom.ts";
import "./pickList.css";

/** A scrolling table of texts. A click or an arrow key picks a row; whoever hears of that marks it. */
export function createPickList(heads: string[], rows: string[][], onPick: (row: number) => void) {
  const cells = (tag: "th" | "td", texts: string[]) =>
    texts.map((text) => element(tag, {}, element("bdi", {}, text)));
  const lines = rows.map((texts) => element("tr", {}, ...cells("td", texts)));
  const table = element(
    "table",
    {},
    element("thead", {}, element("tr", {}, ...cells("th", heads))),
    element("tbody", {}, ...lines),
  );
  /** From where the arrows go on; it stays while nothing is marked. */
  let current = 0;
  for (const [row, line] of lines.entries()) line.addEventListener("click", () => onPick(row));

  return {
    root: element("div", { class: "pick-list" }, table),
    lines,

    /** The same rows in another language. */
    translate(rows: string[][]): void {
      for (const [row, texts] of rows.entries()) lines[row]!.replaceChildren(...cells("td", texts));
    },

    /** -1 for none. */
    mark(row: number): void {
      if (lines[row]) current = row;
      for (const [index, line] of lines.entries()) line.ariaSelected = String(index === row);
      lines[row]?.scrollIntoView({ block: "nearest" });
    },

    /** For the whole dialog, so that the arrows work wherever its focus is. */
    onKeyDown(event: KeyboardEvent): void {
      if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
      event.preventDefault();
      const row = current + (event.key === "ArrowDown" ? 1 : -1);
      if (!lines[row]) return;
      current = row;
      onPick(row);
    },
  };
}
