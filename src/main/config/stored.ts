/*
 * Turns the parsed settings file into a complete, typed set of settings and back into text. The
 * table of rules is the one source for the keys, their standards, their order and the StoredConfig
 * type. A file passes through its rules first, is migrated if it is old, and is then repaired, as
 * the rules look at types while the repair looks at ranges and formats. Unknown keys travel beside
 * the settings and are written back.
 */
import { parseHexArgb } from "../../shared/argb.ts";
import type { JsonRecord } from "../../shared/json.ts";
import { normalizeLanguageCode } from "../../shared/languages.ts";
import { chatServices } from "./chatServices.ts";
import { clampRadius, snapHighlighterWidth, snapPenWidth } from "./values.ts";

/** Reads one value of the file; undefined stands for a missing key. */
type Rule<Value> = (value: unknown) => Value;

/**
 * JSON.parse makes Infinity of a number such as 1e999, so the type alone isn't enough.
 */
const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);

const flag =
  (standard: boolean): Rule<boolean> =>
  (value) =>
    typeof value === "boolean" ? value : standard;

const number =
  (standard: number): Rule<number> =>
  (value) =>
    isNumber(value) ? value : standard;

/**
 * A blank string counts as missing, but a kept one isn't trimmed: "EN " passes here and becomes
 * "en" in repair.
 */
const text =
  (standard: string): Rule<string> =>
  (value) =>
    typeof value === "string" && value.trim() ? value : standard;

/**
 * Null and the empty string are both kept; only a missing key or another type gives the standard.
 */
const optionalText =
  (standard: string | null): Rule<string | null> =>
  (value) =>
    value === null || typeof value === "string" ? value : standard;

/**
 * Case and outer spaces don't matter: " Laser" gives "laser". The others must be written in lower
 * case here, or they could never match.
 */
const choice =
  <Choice extends string>(standard: Choice, ...others: Choice[]): Rule<Choice> =>
  (value) => {
    const wanted = typeof value === "string" ? value.trim().toLowerCase() : "";
    return others.find((other) => other === wanted) ?? standard;
  };

/** Every key of the file in the order in which it is written. */
const rules = {
  // Gives a whole number from 1 up: 2.7 becomes 2, while 0.9 and "3" become 1.
  ConfigVersion: (value: unknown): number => (isNumber(value) ? Math.max(1, Math.trunc(value)) : 1),
  Language: text("zh"),
  RunAtStartup: flag(true),
  BloomStartupState: choice("classic", "bloom"),
  ToolbarMirrored: flag(false),
  AiAnswerModel: text("doubao"),
  AiAnswerPortalName: optionalText(null),
  AiAnswerPortalUrl: optionalText(chatServices.doubao.url),
  StartInMeeting: flag(false),
  ShareFolderPath: optionalText(null),
  ShareMode: text("cloud"),
  CloudShareBaseUrl: optionalText(""),
  BoardBackgroundColor: text("#FF1B3A2D"),
  BoardGridType: optionalText(null),
  MainPenWidth: number(2),
  MainPenColor: text("#FFFFFFFF"),
  AnnotationPenWidth: number(2),
  AnnotationPenColor: text("#FFE53935"),
  BoardDualPenEnabled: flag(true),
  LargePenWidth: number(2),
  LargePenColor: text("#FFE53935"),
  InkTool: choice("pen", "highlighter", "laser"),
  HighlighterWidth: number(16),
  HighlighterColor: text("#50FDD835"),
  LaserWidth: number(4),
  LaserColor: text("#FFE53935"),
  // Null must survive the reading here, which number(5) would turn into 5.
  LargePenContactDiameterThreshold: (value: unknown): number | null =>
    value === null || isNumber(value) ? value : 5,
  PenFlyoutFingerSubTool: choice("erase", "select", "page"),
  BoardFingerPenSelectionEnabled: flag(false),
  BoardRotateEraserEnabled: flag(false),
  BoardPressureEnabled: flag(false),
  SubBoardSinglePoint: flag(false),
  SubBoardAnnotation: flag(false),
  CloudBoardAnnotation: flag(true),
  EraserRadius: number(36),
  EraserThreshold: number(200),
  MainScreenEraserThreshold: number(25),
  Layout2CrossProject: flag(false),
};

/** The settings as "config.json" holds them; colours are "#AARRGGBB". */
export type StoredConfig = { [Key in keyof typeof rules]: ReturnType<(typeof rules)[Key]> };

export function readConfig(source: JsonRecord): StoredConfig {
  // Goes through the rules and not through the source, so every key gets a value and unknown keys
  // drop out.
  const values = Object.entries(rules).map(([key, read]) => [key, read(source[key])]);
  return Object.fromEntries(values) as StoredConfig;
}

/**
 * Builds a new object on each call, so a caller that changes its copy doesn't touch the standards
 * of others.
 */
export const standardConfig = (): StoredConfig => readConfig({});

/** Files from before versions were counted carry standards that have changed since. */
function migrate(old: StoredConfig): StoredConfig {
  const config = { ...old };
  // Compares the parsed number, as one colour has several spellings: "#1A1A1A" without alpha
  // matches too.
  if (parseHexArgb(old.MainPenColor) === 0xff1a1a1a) config.MainPenColor = "#FFFFFFFF";
  if (old.EraserRadius === 22) config.EraserRadius = 36;
  // An old standard becomes 40 here, while a file that lacks the key gets 25 from the rules.
  if ([779, 1000].includes(old.MainScreenEraserThreshold)) config.MainScreenEraserThreshold = 40;
  if (old.LargePenContactDiameterThreshold === 70 || old.LargePenContactDiameterThreshold === 64) {
    config.LargePenContactDiameterThreshold = 5;
  }
  // "page" is still a valid choice and stays in a file with a version of 1 or more, so this must
  // not run on such files.
  if (old.PenFlyoutFingerSubTool === "page") config.PenFlyoutFingerSubTool = "erase";
  // Set whatever the old file held, unlike the steps above, which replace only particular values.
  config.SubBoardAnnotation = false;
  return config;
}

/**
 * A readable colour keeps its spelling, so it doesn't count as a change in readConfigFile.
 */
const readableColor = (color: string, standard: string) => (parseHexArgb(color) === null ? standard : color);

const repair = (config: StoredConfig): StoredConfig => ({
  ...config,
  Language: normalizeLanguageCode(config.Language),
  EraserRadius: clampRadius(config.EraserRadius),
  MainPenColor: readableColor(config.MainPenColor, "#FFFFFFFF"),
  MainPenWidth: snapPenWidth(config.MainPenWidth),
  HighlighterColor: readableColor(config.HighlighterColor, "#50FDD835"),
  HighlighterWidth: snapHighlighterWidth(config.HighlighterWidth),
  LaserColor: readableColor(config.LaserColor, "#FFE53935"),
  LaserWidth: snapPenWidth(config.LaserWidth),
});

export interface ConfigFile {
  config: StoredConfig;
  /** Keys of the file that this version doesn't know; they are written back after its own. */
  extra: JsonRecord;
}

/** The settings that a parsed file means, and whether the file has to be rewritten for them. */
export function readConfigFile(source: JsonRecord): ConfigFile & { repaired: boolean } {
  const read = readConfig(source);
  // Reading gives a missing version its number, so the age shows only in the file itself.
  const old = !isNumber(source.ConfigVersion) || Math.trunc(source.ConfigVersion) < 1;
  // Reading has already made the version at least 1, so once this result is written, the file
  // isn't migrated again.
  const config = repair(old ? migrate(read) : read);
  const keys = Object.keys(rules) as (keyof StoredConfig)[];
  // Repair shows as a difference from the values as read: a radius of 500 is read as 500 and
  // clamped to 120, which sets repaired.
  return {
    config,
    extra: Object.fromEntries(Object.entries(source).filter(([key]) => !Object.hasOwn(rules, key))),
    repaired: old || keys.some((key) => config[key] !== read[key]),
  };
}

/**
 * Extra is spread last and would win over a setting of the same name, so it must hold no key of
 * the rules, as readConfigFile ensures.
 */
export const writeConfigFile = ({ config, extra }: ConfigFile): string =>
  JSON.stringify({ ...config, ...extra }, null, 2);
