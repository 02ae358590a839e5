import { asText, isRecord } from "../../shared/json.ts";

// Reads what comes from outside. The relay writes its keys in camel case or in Pascal case.

export function field(source: unknown, key: string): unknown {
  if (!isRecord(source)) return undefined;
  return source[key] ?? source[key.charAt(0).toUpperCase() + key.slice(1)];
}

export const textField = (source: unknown, key: string): string => asText(field(source, key)).trim();

export function listField(source: unknown, key: string): unknown[] {
  const value = field(source, key);
  return Array.isArray(value) ? value : [];
}
