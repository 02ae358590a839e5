/*
 * Reads and writes the hot keys of a frame with the commands of group 0xab, and moves them to and
 * from an INI file. The small functions at the top send one command each; readKeys and writeKeys
 * string them together and give up on a frame that stays silent. The handlers at the end build on
 * these two, and what they show of the keys comes from loadHotKeyPage. Import depends on that page
 * too, because it tells whether action ids may be written.
 */
import { readFile } from "node:fs/promises";
import {
  HOT_KEY_NO,
  type HotKeyCounts,
  type HotKeyPage,
  type HotKeyRect,
  type HotkeyActions,
  type KeySlot,
  NO_ACTION,
} from "../../../shared/vexilo/hotkeys.ts";
import { replaceChosenFile } from "../../files/replaceFile.ts";
import { type Handlers, notConnected } from "./actions.ts";
import { command, le16, whole } from "./fields.ts";
import {
  emptyHotKey,
  formatHotKeyIni,
  type HotKey,
  type HotKeyIni,
  parseHotKeyIni,
  SLOTS,
} from "./hotkeyIni.ts";
import { type CommandLink, isAnswered } from "./link.ts";

/** For each of the two sides of a frame that tells nothing about its keys. */
const usualCount = 17;
/** After so many in a row the frame is silent, and waiting for the rest would hold up all other requests. */
const mostSilences = 3;

/**
 * The flag tells an id the frame reported from the NO_ACTION that is filled in when it has none.
 */
interface HotKeyInfo extends HotKey {
  actionIdSupported: boolean;
}

/**
 * Null means no reply. Coordinates have the low byte first, and the four slots follow as pairs
 * from byte 16: slot 3 has its index at byte 22 and its code at 23.
 */
async function getHotKeyInfo(link: CommandLink, index: number): Promise<HotKeyInfo | null> {
  const reply = await link.transact(command(0xab, 0x01, { 5: index }));
  if (!reply) return null;
  const actionIdSupported = reply[28] === 1;
  return {
    key: {
      enable: reply.readUInt8(7),
      topLeftX: reply.readUInt16LE(8),
      topLeftY: reply.readUInt16LE(10),
      bottomRightX: reply.readUInt16LE(12),
      bottomRightY: reply.readUInt16LE(14),
    },
    combo: SLOTS.map((slot) => ({
      index: reply.readUInt8(16 + 2 * slot),
      code: reply.readUInt8(17 + 2 * slot),
    })),
    actionIdSupported,
    actionId: actionIdSupported ? reply.readUInt8(29) : NO_ACTION,
  };
}

/** The only command that has the key's index at byte 6. */
const setHotKeyInfo = (link: CommandLink, index: number, key: Partial<HotKeyRect>) =>
  isAnswered(
    link,
    command(0xab, 0x00, {
      5: 1,
      6: index,
      7: Boolean(key.enable),
      8: le16(key.topLeftX),
      10: le16(key.topLeftY),
      12: le16(key.bottomRightX),
      14: le16(key.bottomRightY),
    }),
  );

/**
 * Byte 5 chooses between asking (0) and setting (1) under the same sub-command. On the wire down
 * comes before up, the reverse of their order in the INI file.
 */
async function getHotKeyNO(link: CommandLink): Promise<HotKeyCounts | null> {
  const reply = await link.transact(command(0xab, 0x0b, { 5: 0 }));
  return (
    reply && {
      left: reply.readUInt8(6),
      right: reply.readUInt8(7),
      down: reply.readUInt8(8),
      up: reply.readUInt8(9),
    }
  );
}

const setHotKeyNO = (link: CommandLink, { left, right, down, up }: HotKeyCounts) =>
  isAnswered(link, command(0xab, 0x0b, { 5: 1, 6: left, 7: right, 8: down, 9: up }));

/**
 * The pairs take bytes 7 to 14, index before code. A missing slot is sent as two zeros, so a short
 * combo also clears the slots it doesn't name.
 */
function setHotKeyCode(link: CommandLink, index: number, combo: readonly KeySlot[] | undefined) {
  const pairs = SLOTS.flatMap((slot) => [whole(combo?.[slot]?.index), whole(combo?.[slot]?.code)]);
  return isAnswered(link, command(0xab, 0x09, { 5: index, 7: pairs }));
}

const setHotKeyActionId = (link: CommandLink, index: number, actionId: number) =>
  isAnswered(link, command(0xab, 0x0c, { 5: index, 6: whole(actionId) }));

const setHotKeyEnable = (link: CommandLink, on: boolean) => isAnswered(link, command(0xab, 0x03, { 5: on }));
/**
 * Exported for the held link, which notes a debt when this is switched on and switches it off
 * again before the frame is left.
 */
export const setHotKeyCal = (link: CommandLink, on: boolean) =>
  isAnswered(link, command(0xab, 0x04, { 5: on }));
const setHotKeyLock = (link: CommandLink, on: boolean) => isAnswered(link, command(0xab, 0x06, { 5: on }));

/** Null stands for a key that wasn't answered. The keys in use come first, so a page needs no more than those. */
async function readKeys(link: CommandLink, which: "all" | "in use"): Promise<(HotKeyInfo | null)[]> {
  const keys: (HotKeyInfo | null)[] = [];
  // The length of the list is also the index of the next key, so an unanswered key must be pushed
  // as well. The list is shorter than HOT_KEY_NO if the frame fell silent or the keys in use
  // ended.
  for (let silences = 0; keys.length < HOT_KEY_NO && silences < mostSilences; ) {
    const info = await getHotKeyInfo(link, keys.length);
    silences = info ? 0 : silences + 1;
    keys.push(info);
    // The first disabled key is still in the list: with keys 0 and 1 enabled, three entries come
    // back. A key without an answer doesn't end the search, since it may be in use.
    if (which === "in use" && info && !info.key.enable) break;
  }
  return keys;
}

/** With `keyZeroRead` false it is unknown whether the frame has action ids. */
async function loadHotKeyPage(link: CommandLink, firmwareNum: number) {
  const read = await readKeys(link, "in use");
  const told = await getHotKeyNO(link);
  // Keys that weren't read appear as empty ones, so the page has its full number of entries in any
  // case.
  const all = Array.from({ length: HOT_KEY_NO }, (_, index) => read[index] ?? emptyHotKey());
  const enabledCount = all.filter(({ key }) => key.enable).length;
  // Four zeros count as not told, just like no reply.
  const countsRead = told !== null && Object.values(told).some(Boolean);
  // The enabled keys are split evenly over left and right: 11 give 5 for each. With none or one
  // the half is 0, and the usual count steps in.
  const guess = Math.floor(enabledCount / 2) || usualCount;
  const page: HotKeyPage = {
    ok: true,
    ...(countsRead ? told : { left: guess, right: guess, down: 0, up: 0 }),
    countsRead,
    actionIdSupported: read[0]?.actionIdSupported ?? false,
    showModes: firmwareNum >= 4204 || firmwareNum === 4114,
    keys: all.map(({ key }) => key),
    combos: all.map(({ combo }) => combo),
    actionIds: all.map(({ actionId }) => actionId),
    enabledCount,
  };
  // A silent key 0 leaves actionIdSupported false, which looks the same as a frame that has no
  // ids; this flag keeps the two apart.
  return { page, keyZeroRead: read[0] !== null };
}

/** What was read of a frame that went away meanwhile is not its keys. */
export async function getHotKeyPage(link: CommandLink, firmwareNum: number) {
  const { page } = await loadHotKeyPage(link, firmwareNum);
  return link.isOpen() ? page : notConnected;
}

/** One unanswered write doesn't hold back the others; the keys are switched on after them in any case. */
async function writeKeys(link: CommandLink, writes: (() => Promise<boolean>)[]): Promise<boolean> {
  let ok = true;
  let silences = 0;
  for (const write of writes) {
    if (silences === mostSilences) break;
    const isAnswered = await write();
    silences = isAnswered ? 0 : silences + 1;
    // One failure makes the result false for good, though later writes are still sent.
    ok &&= isAnswered;
  }
  // The switch must stand before the &&; the other way round, a failed write would keep it from
  // being sent.
  return (await setHotKeyEnable(link, true)) && ok;
}

/**
 * The steps are functions, so nothing is sent until writeKeys calls them one by one. Counts and
 * lock go first, then rectangle, codes and, where supported, action id of each key in turn.
 */
const importHotKeys = (link: CommandLink, { counts, keys }: HotKeyIni, withActionIds: boolean) =>
  writeKeys(link, [
    () => setHotKeyNO(link, counts),
    () => setHotKeyLock(link, false),
    ...keys.flatMap(({ key, combo, actionId }, index) => [
      () => setHotKeyInfo(link, index, key),
      () => setHotKeyCode(link, index, combo),
      ...(withActionIds ? [() => setHotKeyActionId(link, index, actionId)] : []),
    ]),
  ]);

const countsOf = ({ left, right, down, up }: Partial<HotKeyCounts>): HotKeyCounts => ({
  left: whole(left),
  right: whole(right),
  down: whole(down),
  up: whole(up),
});

/**
 * Anything but an array counts as empty; writeKeys then sends nothing but the command that
 * switches the keys on.
 */
const listOf = <Item>(list: readonly Item[] | undefined): readonly Item[] =>
  Array.isArray(list) ? list : [];

export const hotkeyActions: Handlers<HotkeyActions> = {
  // The counts go back as they were sent, after conversion to whole numbers, whether or not the
  // frame answered.
  async apply(link, payload) {
    const counts = countsOf(payload);
    return { ok: await setHotKeyNO(link, counts), ...counts };
  },
  // The position in the list is the index of the key, so a page has to send the combos from key 0
  // on without gaps.
  async setCodes(link, { combos }) {
    const writes = listOf(combos).map((combo, index) => () => setHotKeyCode(link, index, combo));
    return { ok: await writeKeys(link, writes) };
  },
  async setActions(link, { actionIds }) {
    const writes = listOf(actionIds).map((id, index) => () => setHotKeyActionId(link, index, id));
    return { ok: await writeKeys(link, writes) };
  },
  setCal: async (link, { value }) => ({ ok: await setHotKeyCal(link, Boolean(value)) }),
  setInfo: async (link, { index, key }) => ({ ok: await setHotKeyInfo(link, whole(index), key ?? {}) }),
  // The keys are read from the frame, but the counts are those the page sent along. Disabled keys
  // are wanted too, hence "all".
  async export(link, { path, ...counts }) {
    if (!path) return { ok: false, error: "no-path" };
    const read = await readKeys(link, "all");
    // Zeros must not take the place of a good file.
    if (!link.isOpen()) return notConnected;
    // A short list means that readKeys gave up, and the chosen file is left as it is.
    if (read.length < HOT_KEY_NO) return { ok: false };
    const keys = read.map((key) => key ?? emptyHotKey());
    await replaceChosenFile(path, formatHotKeyIni({ counts: countsOf(counts), keys }));
    return { ok: true };
  },
  async import(link, { path }, { firmwareNum }) {
    if (!path) return { ok: false, error: "no-path" };
    const { page, keyZeroRead } = await loadHotKeyPage(link, firmwareNum);
    const file = parseHotKeyIni(await readFile(path, "utf8"));
    // The file is judged before the first write, so a bad one changes nothing on the frame.
    if (!file) return { ok: false, error: "bad-file" };
    const written = await importHotKeys(link, file, page.actionIdSupported);
    // Read anew, so that the page shows what the frame holds now, also after an import that went
    // through only in part.
    const after = await getHotKeyPage(link, firmwareNum);
    // The page is handed over in either case, but ok turns false if a write went unanswered, or if
    // key 0 was silent and the ids were therefore left out without knowing whether the frame has
    // them.
    return after.ok && !(written && keyZeroRead) ? { ...after, ok: false } : after;
  },
  reload: (link, _payload, { firmwareNum }) => getHotKeyPage(link, firmwareNum),
};
