import type { BoardApi } from "../../../shared/channels.ts";
import { createJobQueue } from "../../../shared/jobQueue.ts";
import type { Size } from "../../../shared/size.ts";
import type { BoardDocument } from "../document/document.ts";
import { sameValue } from "../document/pages.ts";
import { fileParts } from "./boardFile/index.ts";

/** The board's text as the host has it. */
export interface HandedText {
  /** Of the parts that make it up. */
  keys: readonly string[];
  /** Another one whenever a part has changed. */
  version: number;
  /** The page that was in view. */
  pageIndex: number;
}

/**
 * Brings the board's text to the host in parts that people don't notice while they write, and of those only the ones
 * that have changed since the last time. `use` has to send its request for the text at once, since the next one takes
 * over the parts. It is left out, and the answer is undefined, when `stop` says so on the way.
 */
export type Handover = <Result>(
  work: BoardDocument,
  board: Size,
  use: (text: HandedText) => Promise<Result>,
  stop?: () => boolean,
) => Promise<Result | undefined>;

export function createHandover(api: Pick<BoardApi, "boardPart">): Handover {
  const inTurn = createJobQueue();
  /** What the parts are made of that the host has. */
  const handedOver = new Map<string, readonly unknown[]>();
  let version = 0;

  return async (work, { width, height }, use, stop = () => false) => {
    const used = await inTurn(async () => {
      // All at once, since people write on meanwhile.
      const { pageIndex } = work;
      const parts = [...fileParts(work, width, height)];
      for (const { key, of, text } of parts) {
        if (sameValue(handedOver.get(key), of)) continue;
        if (stop()) return undefined;
        version++;
        handedOver.delete(key);
        await api.boardPart(key, text());
        handedOver.set(key, of);
      }
      if (stop()) return undefined;
      const keys = new Set(parts.map(({ key }) => key));
      // The host forgets the others too, which may be a whole lesson.
      for (const key of handedOver.keys()) if (!keys.has(key)) handedOver.delete(key);
      // In a record, or the next one would wait until the file is written.
      return { answer: use({ keys: [...keys], version, pageIndex }) };
    });
    return used?.answer;
  };
}
