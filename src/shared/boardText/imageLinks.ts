import { chatGptPictureHost, type ReplyText } from "../ai.ts";
import { replaceAddresses, replaceLinkTokens, type Token } from "./tokens.ts";

const htmlDecode = (value: string): string =>
  value
    .replace(/&nbsp;/gi, " ")
    .replace(/&quot;/gi, '"')
    .replace(/&#39;|&apos;/gi, "'")
    .replace(/&lt;/gi, "<")
    .replace(/&gt;/gi, ">")
    .replace(/&#x([\da-f]+);/gi, (_whole, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    .replace(/&#(\d+);/g, (_whole, code: string) => String.fromCharCode(Number(code)))
    .replace(/&amp;/gi, "&");

/** The form in which two spellings of one address are equal. */
function normalizeAddress(address: string): string {
  const decoded = htmlDecode(address.trim().replace(/^<|>$/g, "")).replace(/\\([()])/g, "$1");
  return (/^https?:/i.test(decoded) && URL.parse(decoded)?.href) || decoded;
}

/** ChatGPT's gallery gives one picture several addresses, which differ in their query. */
function galleryAsset(address: string): string | null {
  const url = URL.parse(address);
  const inGallery =
    url?.origin === `https://${chatGptPictureHost}` && /^\/static-rsc-[^/]*\/./.test(url.pathname);
  return inGallery ? url.pathname : null;
}

/** What may end the sentence rather than the address. */
const trailing = ".,;!:?，。；！？、）】”’)]";
const longestTrail = 8;

/** So that a picture which is on the board doesn't stand in the text as an address too. */
export function removeInsertedImageLinks(text: ReplyText, insertedAddresses: readonly string[]): ReplyText {
  if (insertedAddresses.length === 0) return text;
  const addresses = new Set(insertedAddresses.map(normalizeAddress));
  const gallery = new Set([...addresses].map(galleryAsset).filter(Boolean));
  const galleryHit = (address: string) => gallery.has(galleryAsset(address));
  const inserted = (address: string) => addresses.has(address) || galleryHit(address);

  function withoutBareAddress(written: string): string {
    for (let end = written.length; end >= written.length - longestTrail; end--) {
      if (inserted(normalizeAddress(written.slice(0, end)))) return written.slice(end);
      if (!trailing.includes(written[end - 1]!)) break;
    }
    return written;
  }

  function without(token: Token, written: string): string {
    if (token.kind === "bare") return withoutBareAddress(written);
    if (!("address" in token)) return written;
    const address = normalizeAddress(token.address);
    // A link with words of its own says more than where the picture is.
    const worded = token.kind === "link" && !token.picture && normalizeAddress(token.label) !== address;
    return (worded ? galleryHit(address) : inserted(address)) ? "" : written;
  }

  return "shown" in text
    ? { shown: replaceAddresses(text.shown, without).trim() }
    : { markdown: replaceLinkTokens(text.markdown, without).trim() };
}
