/*
 * Turns the hot keys of a frame into INI text and back. The writer puts out a LOCK section, the
 * counts under KEYNO and one section for each key, filling gaps with empty keys. The reader first
 * splits the text into maps by section, then checks that nothing needed is absent, and only then
 * converts to numbers. The names it insists on are taken from the writer's own list, so a value
 * added there is demanded of files as well.
 */
import { twoDigits } from "../../../shared/twoDigits.ts";
import {
  HOT_KEY_NO,
  type HotKeyCounts,
  type HotKeyRect,
  type KeySlot,
  NO_ACTION,
} from "../../../shared/vexilo/hotkeys.ts";

/** All that a frame keeps of one key. */
export interface HotKey {
  key: HotKeyRect;
  combo: KeySlot[];
  actionId: number;
}

export interface HotKeyIni {
  counts: HotKeyCounts;
  keys: HotKey[];
}

export const SLOTS = [0, 1, 2, 3];

/**
 * Built anew at each call, so changing one empty key can't alter another.
 */
export const emptyHotKey = (): HotKey => ({
  key: { enable: 0, topLeftX: 0, topLeftY: 0, bottomRightX: 0, bottomRightY: 0 },
  combo: SLOTS.map(() => ({ index: 0, code: 0 })),
  actionId: NO_ACTION,
});

const keySections = Array.from({ length: HOT_KEY_NO }, (_, index) => `NO.${twoDigits(index)}`);

/**
 * The text ends with a line break, so joining sections with another one leaves a blank line
 * between them.
 */
const section = (name: string, values: [string, number][]) =>
  `[${name}]\n${values.map(([key, value]) => `${key}=${value}\n`).join("")}`;

/**
 * Slots count from 0 but their names from 1: slot 0 is written as Key1_index and Key1_code.
 */
const keyValues = ({ key, combo, actionId }: HotKey): [string, number][] => [
  ["Enable", key.enable ? 1 : 0],
  ["TopLeftX", key.topLeftX],
  ["TopLeftY", key.topLeftY],
  ["BottomRightX", key.bottomRightX],
  ["BottomRightY", key.bottomRightY],
  ...SLOTS.flatMap((slot): [string, number][] => [
    [`Key${slot + 1}_index`, combo[slot]?.index ?? 0],
    [`Key${slot + 1}_code`, combo[slot]?.code ?? 0],
  ]),
  ["ActionId", actionId],
];

export const formatHotKeyIni = ({ counts, keys }: HotKeyIni): string =>
  [
    section("LOCK", [["LOCK", 0]]),
    section("KEYNO", [
      ["LeftNo", counts.left],
      ["RightNo", counts.right],
      ["UpNo", counts.up],
      ["DownNo", counts.down],
    ]),
    ...keySections.map((name, index) => section(name, keyValues(keys[index] ?? emptyHotKey()))),
  ].join("\n");

function parseIni(text: string): Map<string, Map<string, string>> {
  const sections = new Map<string, Map<string, string>>();
  let open: Map<string, string> | undefined;
  // Trimming also removes the carriage return of files with Windows line ends.
  for (const line of text.split("\n").map((each) => each.trim())) {
    if (line.startsWith(";") || line.startsWith("#")) continue;
    const name = /^\[(.+)\]$/s.exec(line)?.[1];
    const equals = line.indexOf("=");
    if (name) {
      // A section that occurs twice is continued, and the later of two equal names wins.
      open = sections.get(name) ?? new Map();
      sections.set(name, open);
    } else if (equals >= 0) {
      // Only the first equals sign divides, so "a=b=c" gives "b=c" for a. Pairs ahead of the first
      // section are dropped.
      open?.set(line.slice(0, equals).trim(), line.slice(equals + 1).trim());
    }
  }
  return sections;
}

/** Frames without actions were exported without their ids. */
const neededValues = keyValues(emptyHotKey()).flatMap(([name]) => (name === "ActionId" ? [] : name));

/** Null unless the file is whole: what it lacks would read as empty keys, and wipe those of the frame. */
export function parseHotKeyIni(text: string): HotKeyIni | null {
  const sections = parseIni(text);
  const numbersOf =
    (name: string) =>
    (key: string, absent = 0) => {
      const value = Number.parseInt(sections.get(name)?.get(key) ?? "", 10);
      return Number.isNaN(value) ? absent : value;
    };
  // An absent count must not read as 0, which is a valid count; -1 fails the range check below.
  const count = (name: string) => numbersOf("KEYNO")(name, -1);
  const counts = {
    left: count("LeftNo"),
    right: count("RightNo"),
    up: count("UpNo"),
    down: count("DownNo"),
  };
  const isWhole =
    Object.values(counts).every((keys) => keys >= 0 && keys <= HOT_KEY_NO) &&
    keySections.every((name) => neededValues.every((value) => sections.get(name)?.has(value)));
  if (!isWhole) return null;
  // Each section name becomes a reader for that section's values, so the keys keep the order of
  // their sections. An action id is cut to its lowest byte: 300 would become 44.
  return {
    counts,
    keys: keySections.map(numbersOf).map((value) => ({
      key: {
        enable: value("Enable"),
        topLeftX: value("TopLeftX"),
        topLeftY: value("TopLeftY"),
        bottomRightX: value("BottomRightX"),
        bottomRightY: value("BottomRightY"),
      },
      combo: SLOTS.map((slot) => ({
        index: value(`Key${slot + 1}_index`),
        code: value(`Key${slot + 1}_code`),
      })),
      actionId: value("ActionId", NO_ACTION) & 0xff,
    })),
  };
}
