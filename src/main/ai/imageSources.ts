import { maxReplyImages } from "../../shared/chatScripts.ts";
import { asList, asText, isRecord } from "../../shared/json.ts";

/** A picture of a reply before it is fetched. */
export interface ReplyImageSource {
  src: string;
  /** With the address of its full size, if there is one; the board drops links to either. */
  addresses: string[];
}

/** Reads a page script's list of addresses, or of records with `src` and `original`. */
export const imageEntries = (list: unknown): ReplyImageSource[] =>
  asList(list)
    .flatMap((item) => {
      const src = asText(isRecord(item) ? item.src : item).trim();
      const original = isRecord(item) ? asText(item.original).trim() : "";
      return src ? [{ src, addresses: original && original !== src ? [src, original] : [src] }] : [];
    })
    .slice(0, maxReplyImages);
