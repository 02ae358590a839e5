import { chatServices } from "../config/chatServices.ts";

type PageKind = "chatgpt" | "doubao" | "generic";

export const isWebAddress = (address: string): boolean => /^https?:\/\//i.test(address);

/** Empty for what is no address of a site. */
export const originOf = (address: string): string =>
  isWebAddress(address) ? (URL.parse(address)?.origin ?? "") : "";

export function pageKind(address: string): PageKind {
  const host = URL.parse(address)?.hostname;
  const serves = (kind: keyof typeof chatServices) =>
    chatServices[kind].origins.some((origin) => new URL(origin).hostname === host);
  if (serves("chatgpt")) return "chatgpt";
  return serves("doubao") ? "doubao" : "generic";
}

/** Nothing is pasted into a page elsewhere, such as one that asks for a password. */
export function reachedPortal(actual: string, target: string): boolean {
  const origin = originOf(actual);
  if (!origin) return false;
  if (origin === originOf(target)) return true;
  const kind = pageKind(actual);
  return origin.startsWith("https://") && kind !== "generic" && kind === pageKind(target);
}

/** Whatever lies below the address counts, so that an open conversation isn't loaded away. */
export function alreadyThere(current: string, target: string): boolean {
  const [here, there] = [URL.parse(current), URL.parse(target)];
  if (!here || !there || here.origin !== there.origin) return false;
  const folder = there.pathname.replace(/\/*$/, "/");
  return `${here.pathname}/`.startsWith(folder);
}
