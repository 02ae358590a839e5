/*
 * Tests both directions between stored settings and the form pages use: patches going in, whole
 * configs coming out. Everything runs on plain objects made from the standard settings.
 */
import { expect, test } from "vitest";
import type { AppConfig } from "../../shared/config.ts";
import { applyPatch, toPageConfig } from "./pageView.ts";
import { type StoredConfig, standardConfig } from "./stored.ts";

const places = { shareFolder: "/share", cloudShareBaseUrl: "" };

// The left side is what a page sends, the right side the only stored fields that may differ
// afterwards. Numbers are moved into range, as 50 to 100, or to a permitted width, as 5 to 6.
test.each<[Partial<AppConfig>, Partial<StoredConfig>]>([
  [{ language: "en" }, { Language: "en" }],
  [{ eraserRadius: 5 }, { EraserRadius: 10 }],
  [{ eraserThreshold: 50 }, { EraserThreshold: 100 }],
  [{ eraserThreshold: 250.5 }, { EraserThreshold: 251 }],
  [{ mainScreenEraserThreshold: 0 }, { MainScreenEraserThreshold: 1 }],
  [{ largePenContactDiameterThreshold: null }, { LargePenContactDiameterThreshold: null }],
  [{ penColor: "#ff0000" }, { MainPenColor: "#FFFF0000" }],
  [{ penColor: "#80ff0000" }, { MainPenColor: "#80FF0000" }],
  [{ laserColor: "rgba(1, 2, 3, 0.5)" }, { LaserColor: "#80010203" }],
  [{ largePenColor: "red" }, { LargePenColor: "#FFFFFFFF" }],
  [{ highlighterColor: "#00ff00" }, { HighlighterColor: "#5000FF00" }],
  [{ highlighterColor: "green" }, { HighlighterColor: "#50FDD835" }],
  [{ boardColor: "#102030" }, { BoardBackgroundColor: "#FF102030" }],
  [{ boardGrid: "dot" }, { BoardGridType: "Dot" }],
  [{ shareFolder: "  " }, { ShareFolderPath: null }],
  [
    { runAtStartup: false, penSize: 5 },
    { RunAtStartup: false, MainPenWidth: 6 },
  ],
])("the patch %o stores %o and nothing else", (patch, stored) => {
  // Comparing the whole object also catches a rule that touches a second field.
  expect(applyPatch(standardConfig(), patch)).toEqual({ ...standardConfig(), ...stored });
});

test("fields that don't fit, or that pages may not set, change nothing", () => {
  // Names count exactly here: "Grid" is the stored spelling, and pages must send "grid". The last
  // two fields have no rule at all.
  const patch = {
    penSize: "4",
    eraserRadius: Number.NaN,
    boardColor: "green",
    boardGrid: "Grid",
    bloomStartup: "Bloom",
    inkTool: "Pen",
    shareMode: "LAN",
    pressureEnabled: 1,
    cloudShareBaseUrl: "https://example.org",
    ConfigVersion: 9,
  };
  expect(applyPatch(standardConfig(), patch)).toEqual(standardConfig());
});

test("pages get every value in the form they draw with", () => {
  const config = toPageConfig(
    {
      ...standardConfig(),
      Language: "EN",
      MainPenColor: "#80FFFFFF",
      LargePenColor: "red",
      HighlighterColor: "#50FDD835",
      BoardBackgroundColor: "green",
      BoardGridType: " Ruled",
      LaserWidth: 100,
      ShareMode: "Lan",
    },
    places,
  );
  expect(config).toMatchObject({
    language: "en",
    penColor: "rgba(255,255,255,0.502)",
    largePenColor: "#ffffff",
    highlighterColor: "#fdd835",
    boardColor: "#1b3a2d",
    boardGrid: "ruled",
    laserSize: 6,
    shareMode: "lan",
    shareFolder: "/share",
  });
  // The match above ignores further fields, so this count notices one that is added or lost.
  expect(Object.keys(config)).toHaveLength(28);
});
