import { longestCopiedText, maxReplyImages } from "../../shared/chatScripts.ts";
import { asList, asText, isRecord } from "../../shared/json.ts";

/** A picture of a reply before it is fetched. */
export interface ReplyImageSource {
  src: string;
  /** With that of its full size, if there is one: what a text may name it by, and the board drops there. */
  addresses: string[];
}

/** Reads a page script's list of addresses, or of records with `src` and `original`. */
export const imageEntries = (list: unknown): ReplyImageSource[] =>
  asList(list)
    .flatMap((item) => {
      const src = asText(isRecord(item) ? item.src : item).trim();
      const original = isRecord(item) ? asText(item.original).trim() : "";
      // A picture that is its own address can be longer than any text.
      const fits = (address: string) => address !== "" && address.length <= longestCopiedText;
      return src ? [{ src, addresses: [...new Set([src, original])].filter(fits) }] : [];
    })
    .slice(0, maxReplyImages);
