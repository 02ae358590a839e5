/*
 * Times formatBoardText on replies of about 100,000 characters, mostly markup that is opened and
 * never closed, and turns each median into a figure limited to 100 ms.
 */
import { formatBoardText } from "../src/shared/boardText/index.ts";
import { type Figure, median } from "./document.ts";

const length = 100_000;
/**
 * repeat drops a fraction, so a piece of 3 characters is repeated 33,333 times and gives 99,999.
 */
export const filled = (piece: string) => piece.repeat(length / piece.length);

const replies = {
  "headings, lists, links and formulas": filled(
    "## Step\n- **So** $\\frac{x^2}{2} \\le 1$, see [this](a.png)\n",
  ),
  'unclosed "$"': filled("$1 "),
  'unclosed "["': filled("["),
  'unclosed "\\frac{" in a formula': `$$${filled("\\frac{")}$$`,
  'unclosed "*"': filled("*a "),
};

export const replyFigure = (name: string, read: () => void): Figure => ({
  name: `100,000 characters of ${name}`,
  value: median(read),
  unit: "ms",
  atMost: 100,
});

export const replyFigures = (): Figure[] =>
  Object.entries(replies).map(([name, reply]) =>
    replyFigure(name, () => formatBoardText({ markdown: reply })),
  );
