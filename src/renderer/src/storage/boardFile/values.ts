/** Reads values out of parsed JSON that may hold anything. */

import type { JsonRecord } from "../../../../shared/json.ts";

/**
 * No board reaches this far, in dip. The wider a line, the more corners has its outline, without end for what a
 * file may claim, so a larger number counts as missing.
 */
const farthest = 1e6;

/** The member of that key, else the first one that is spelled like it in any letter case. */
export function pick(record: JsonRecord, key: string): unknown {
  const exact = record[key];
  if (exact !== undefined) return exact;
  for (const name in record) {
    if (name.length === key.length && name.toLowerCase() === key.toLowerCase()) return record[name];
  }
  return undefined;
}

export function pickNumber(record: JsonRecord, key: string): number | undefined {
  const value = pick(record, key);
  return typeof value === "number" && Number.isFinite(value) ? value : undefined;
}

export function asLength(value: unknown): number | undefined {
  return typeof value === "number" && Math.abs(value) <= farthest ? value : undefined;
}

export function pickLength(record: JsonRecord, key: string): number | undefined {
  return asLength(pick(record, key));
}

export function pickText(record: JsonRecord, key: string): string {
  const value = pick(record, key);
  return typeof value === "string" ? value : "";
}

export function pickFlag(record: JsonRecord, key: string): boolean {
  return pick(record, key) === true;
}

export function pickList(record: JsonRecord, key: string): unknown[] {
  const value = pick(record, key);
  return Array.isArray(value) ? value : [];
}
