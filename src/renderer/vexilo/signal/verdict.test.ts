import { expect, test, vi } from "vitest";
import { NO_VERDICT } from "../core/columnState.ts";
import { errorLampText } from "./verdict.ts";

vi.mock("../core/texts.ts", async () => {
  const { en } = await import("../../strings/en.ts");
  const { fillText } = await import("../../../shared/textLookup.ts");
  return { t: (key: keyof typeof en, ...args: string[]) => fillText(en[key], args, "en") };
});

test.each([
  [{ bError: 1, iLedAtt: 1, iLedStart: 70, iLedEnd: 70 }, "X_R  board 2 (lamp 7)"],
  [{ bError: 1, iLedStart: 63, iLedEnd: 63 }, "X_S  board 1 (lamp 64)"],
  [{ bError: 1, iDir: 1, iLedStart: 40, iLedEnd: 44 }, "Y_S  board 2 (lamps 5-9)"],
  [{ bError: 3, iDir: 1 }, "Y-axis signal blocked"],
  [{ bError: 2 }, ""],
])("%j reads %s", (verdict, text) => {
  expect(errorLampText({ ...NO_VERDICT, ...verdict }, { boardsX: [64, 64], boardsY: [36, 36] })).toBe(text);
});
