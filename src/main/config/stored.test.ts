/*
 * Checks how a parsed settings file becomes a full set of settings. The cases go from reading
 * single values, through the migration of files without a usable version, to the repair of values
 * that have the right type but can't be used. Expected results build on standardConfig, so each
 * case names only what differs from it.
 */
import { expect, test } from "vitest";
import { readConfig, readConfigFile, type StoredConfig, standardConfig } from "./stored.ts";

const current = { ConfigVersion: 1 };

test("an empty file means every standard setting and is rewritten", () => {
  const { config, repaired } = readConfigFile({});
  expect(config).toEqual(standardConfig());
  expect(Object.keys(config)).toHaveLength(38);
  expect(config.ConfigVersion).toBe(1);
  // No value differs from what was read; the missing version alone asks for the rewrite.
  expect(repaired).toBe(true);
});

test("values of the wrong type fall back to the standard", () => {
  const config = readConfig({
    Language: "  ",
    RunAtStartup: "false",
    InkTool: " Laser",
    PenFlyoutFingerSubTool: "wipe",
    AiAnswerPortalUrl: 7,
    ShareFolderPath: "",
    BoardGridType: null,
    EraserThreshold: "300",
    LargePenContactDiameterThreshold: null,
  });
  // An empty path and a null threshold are values of their own and stay, although their standards
  // are null and 5.
  expect(config).toEqual({
    ...standardConfig(),
    InkTool: "laser",
    ShareFolderPath: "",
    LargePenContactDiameterThreshold: null,
  });
});

const old = {
  MainPenColor: "#1A1A1A",
  EraserRadius: 22,
  MainScreenEraserThreshold: 779,
  LargePenContactDiameterThreshold: 64,
  PenFlyoutFingerSubTool: "page",
  SubBoardAnnotation: true,
};

test("only files without a version of their own are migrated", () => {
  const migrated: Partial<StoredConfig> = {
    ConfigVersion: 1,
    MainPenColor: "#FFFFFFFF",
    EraserRadius: 36,
    MainScreenEraserThreshold: 40,
    LargePenContactDiameterThreshold: 5,
    PenFlyoutFingerSubTool: "erase",
    SubBoardAnnotation: false,
  };
  // No version, 0.9, which truncates to 0, and "3", which is no number, all count as old.
  for (const source of [old, { ...old, ConfigVersion: 0.9 }, { ...old, ConfigVersion: "3" }]) {
    expect(readConfigFile(source).config).toMatchObject(migrated);
  }
  const kept = readConfigFile({ ...old, ConfigVersion: 2 });
  expect(kept.config).toMatchObject({ ...old, ConfigVersion: 2 });
  expect(kept.repaired).toBe(false);
});

test.each<[Partial<StoredConfig>, Partial<StoredConfig>]>([
  [{ Language: "EN " }, { Language: "en" }],
  [{ Language: "en-US" }, { Language: "zh" }],
  [{ EraserRadius: 500 }, { EraserRadius: 120 }],
  [{ EraserRadius: 5 }, { EraserRadius: 10 }],
  [{ MainPenWidth: 3.5 }, { MainPenWidth: 4 }],
  [{ HighlighterWidth: 13.9 }, { HighlighterWidth: 12 }],
  [{ HighlighterWidth: 18 }, { HighlighterWidth: 20 }],
  [{ MainPenColor: "white" }, { MainPenColor: "#FFFFFFFF" }],
  [{ LaserColor: "#12345" }, { LaserColor: "#FFE53935" }],
])("%o is repaired to %o", (stored, expected) => {
  // The version in current rules out migration, so repaired can only come from the changed value.
  const { config, repaired } = readConfigFile({ ...current, ...stored });
  expect(config).toEqual({ ...standardConfig(), ...expected });
  expect(repaired).toBe(true);
});
