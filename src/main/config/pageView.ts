/*
 * Translates settings between the stored form and the one pages use. On the way out every field is
 * built anew, with unreadable colours and grids replaced by defaults. On the way in each known
 * field of a patch passes through its own rule, which yields either a small piece of stored
 * settings or nothing, and the pieces are laid over a copy. Nothing here keeps state or writes to
 * disk, so the caller has to store the result.
 */
import { argbToCss, parseHexArgb } from "../../shared/argb.ts";
import type { AppConfig, GridKind } from "../../shared/config.ts";
import type { JsonRecord } from "../../shared/json.ts";
import { normalizeLanguageCode } from "../../shared/languages.ts";
import type { StoredConfig } from "./stored.ts";
import {
  argbToHex,
  clampInt,
  clampRadius,
  highlighterHex,
  opaqueCss,
  parseCss,
  snapHighlighterWidth,
  snapPenWidth,
} from "./values.ts";

/**
 * Keys are the names pages use, values the stored spelling; no grid is stored as null.
 */
const storedGrids: Record<GridKind, string | null> = {
  none: null,
  ruled: "Ruled",
  grid: "Grid",
  dot: "Dot",
  diagonal: "Diagonal",
};

/**
 * Looks at own keys only, since "constructor" in storedGrids would be true and let a wrong name
 * through.
 */
const isGrid = (name: string): name is GridKind => Object.hasOwn(storedGrids, name);

/**
 * Stored names are read leniently: " Ruled" gives "ruled", while null or an unknown name gives
 * "none".
 */
function gridOf(stored: string | null): GridKind {
  const name = stored?.trim().toLowerCase() ?? "";
  return isGrid(name) ? name : "none";
}

/**
 * Keeps transparency, unlike opaqueCss: "#80FFFFFF" becomes "rgba(255,255,255,0.502)". Unreadable
 * text such as "red" gives white.
 */
function colorToCss(stored: string): string {
  const color = parseHexArgb(stored);
  return color === null ? "#ffffff" : argbToCss(color);
}

/** Where shared files go and come from, as it holds on this computer now. */
type SharePlaces = Pick<AppConfig, "shareFolder" | "cloudShareBaseUrl">;

/** The settings in the form that pages draw with. */
export const toPageConfig = (config: StoredConfig, places: SharePlaces): AppConfig => ({
  language: normalizeLanguageCode(config.Language),
  eraserRadius: clampRadius(config.EraserRadius),
  eraserThreshold: config.EraserThreshold,
  mainScreenEraserThreshold: config.MainScreenEraserThreshold,
  largePenContactDiameterThreshold: config.LargePenContactDiameterThreshold,
  penColor: colorToCss(config.MainPenColor),
  penSize: snapPenWidth(config.MainPenWidth),
  largePenColor: colorToCss(config.LargePenColor),
  largePenWidth: snapPenWidth(config.LargePenWidth),
  pressureEnabled: config.BoardPressureEnabled,
  dualPenEnabled: config.BoardDualPenEnabled,
  fingerSelectEnabled: config.BoardFingerPenSelectionEnabled,
  rotateEraserEnabled: config.BoardRotateEraserEnabled,
  inkTool: config.InkTool,
  highlighterColor: opaqueCss(config.HighlighterColor, "#fdd835"),
  highlighterSize: snapHighlighterWidth(config.HighlighterWidth),
  laserColor: opaqueCss(config.LaserColor, "#e53935"),
  laserSize: snapPenWidth(config.LaserWidth),
  boardColor: opaqueCss(config.BoardBackgroundColor, "#1b3a2d"),
  boardGrid: gridOf(config.BoardGridType),
  toolbarMirrored: config.ToolbarMirrored,
  bloomStartup: config.BloomStartupState,
  shareMode: config.ShareMode.trim().toLowerCase() === "lan" ? "lan" : "cloud",
  shareFolder: places.shareFolder,
  cloudShareBaseUrl: places.cloudShareBaseUrl,
  runAtStartup: config.RunAtStartup,
  subBoardSinglePoint: config.SubBoardSinglePoint,
  layout2CrossProject: config.Layout2CrossProject,
});

/** What one field of a patch changes; nothing when its value doesn't fit. */
type PatchRule = (value: unknown) => Partial<StoredConfig>;

/**
 * Patch values come from a page unchecked, so these three wrappers test the type before a rule
 * sees the value. A field missing from the patch arrives as undefined and is dropped the same way.
 */
const text =
  (change: (value: string) => Partial<StoredConfig>): PatchRule =>
  (value) =>
    typeof value === "string" ? change(value) : {};

/**
 * NaN and the infinities are of type number too, and clamping would not make a usable setting of
 * NaN.
 */
const number =
  (change: (value: number) => Partial<StoredConfig>): PatchRule =>
  (value) =>
    typeof value === "number" && Number.isFinite(value) ? change(value) : {};

const flag =
  (change: (value: boolean) => Partial<StoredConfig>): PatchRule =>
  (value) =>
    typeof value === "boolean" ? change(value) : {};

/**
 * A colour that can't be read is stored as opaque white, not refused: "red" becomes "#FFFFFFFF".
 */
const colorHex = (color: string) => argbToHex(parseCss(color) ?? 0xffffffff);

/**
 * Stands apart because the rule for this field has to let null through first, which number would
 * refuse.
 */
const largePenThreshold = number((value) => ({ LargePenContactDiameterThreshold: clampInt(value, 1, 200) }));

/**
 * The type demands a rule for every field of AppConfig but cloudShareBaseUrl, so a new field
 * doesn't compile until it has one. Each rule sets a stored field of its own, so their order has
 * no effect.
 */
const patchRules: { [Field in Exclude<keyof AppConfig, "cloudShareBaseUrl">]: PatchRule } = {
  language: text((value) => ({ Language: normalizeLanguageCode(value) })),
  eraserRadius: number((value) => ({ EraserRadius: clampRadius(value) })),
  eraserThreshold: number((value) => ({ EraserThreshold: clampInt(value, 100, 1000) })),
  mainScreenEraserThreshold: number((value) => ({ MainScreenEraserThreshold: clampInt(value, 1, 200) })),
  // Null is a value of its own here and is stored, whereas undefined means the patch leaves the
  // field alone.
  largePenContactDiameterThreshold: (value) =>
    value === null ? { LargePenContactDiameterThreshold: null } : largePenThreshold(value),
  penColor: text((value) => ({ MainPenColor: colorHex(value) })),
  penSize: number((value) => ({ MainPenWidth: snapPenWidth(value) })),
  largePenColor: text((value) => ({ LargePenColor: colorHex(value) })),
  largePenWidth: number((value) => ({ LargePenWidth: snapPenWidth(value) })),
  pressureEnabled: flag((value) => ({ BoardPressureEnabled: value })),
  dualPenEnabled: flag((value) => ({ BoardDualPenEnabled: value })),
  fingerSelectEnabled: flag((value) => ({ BoardFingerPenSelectionEnabled: value })),
  rotateEraserEnabled: flag((value) => ({ BoardRotateEraserEnabled: value })),
  inkTool: (value) =>
    value === "pen" || value === "highlighter" || value === "laser" ? { InkTool: value } : {},
  highlighterColor: text((value) => ({ HighlighterColor: highlighterHex(value) })),
  highlighterSize: number((value) => ({ HighlighterWidth: snapHighlighterWidth(value) })),
  laserColor: text((value) => ({ LaserColor: colorHex(value) })),
  laserSize: number((value) => ({ LaserWidth: snapPenWidth(value) })),
  boardColor: text((value) => {
    // Unlike the pens, an unreadable colour keeps the board as it is.
    const color = parseCss(value);
    return color === null ? {} : { BoardBackgroundColor: argbToHex(color) };
  }),
  boardGrid: text((value) => (isGrid(value) ? { BoardGridType: storedGrids[value] } : {})),
  toolbarMirrored: flag((value) => ({ ToolbarMirrored: value })),
  bloomStartup: (value) => (value === "classic" || value === "bloom" ? { BloomStartupState: value } : {}),
  shareMode: (value) => (value === "cloud" || value === "lan" ? { ShareMode: value } : {}),
  shareFolder: text((value) => ({ ShareFolderPath: value.trim() || null })),
  runAtStartup: flag((value) => ({ RunAtStartup: value })),
  subBoardSinglePoint: flag((value) => ({ SubBoardSinglePoint: value })),
  layout2CrossProject: flag((value) => ({ Layout2CrossProject: value })),
};

/** Takes over every field of a page's patch that fits and leaves the rest as it was. */
export function applyPatch(config: StoredConfig, patch: JsonRecord): StoredConfig {
  // Goes through the rules, not through the patch, so fields without a rule, such as
  // ConfigVersion, are never looked at.
  const changes = Object.entries(patchRules).map(([field, change]) => change(patch[field]));
  // The copy keeps the caller's settings unchanged.
  return Object.assign({ ...config }, ...changes);
}
