import { expect, test } from "vitest";
import { createPacketHistory } from "./packetHistory.ts";

test("the history is bounded, and a clear leaves only the style", () => {
  const history = createPacketHistory<string>();
  const remember = (t: string) => history.remember(JSON.stringify({ t }), t);
  for (const kind of ["snapBegin", "style", ...Array(19_999).fill("stroke")]) remember(kind);
  expect(history.replay().slice(0, 3)).toEqual(["style", "snapBegin", "stroke"]);
  remember("snapEnd");
  expect(history.replay().slice(0, 2)).toEqual(["style", "stroke"]);
  for (const kind of ["clear", "other", "hidf"]) remember(kind);
  expect(history.replay()).toEqual(["style", "hidf"]);
});
