import type { BoardApi } from "../../../shared/channels.ts";
import type { TextPart } from "../../../shared/files.ts";
import { createJobQueue } from "../../../shared/jobQueue.ts";
import type { Size } from "../../../shared/size.ts";
import type { BoardDocument } from "../document/document.ts";
import { sameValue } from "../document/pages.ts";
import { fileParts } from "./boardFile/index.ts";

/** The board's text as the host has it. */
interface HandedText {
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

/** So many characters are made and sent between two frames without a trace; of a million everybody notices. */
const messageLength = 100_000;

export function createHandover(api: Pick<BoardApi, "boardParts">): Handover {
  const inTurn = createJobQueue();
  /** What the parts are made of that the host has. */
  const handedOver = new Map<string, readonly unknown[]>();
  let version = 0;

  return async (work, { width, height }, use, stop = () => false) => {
    const used = await inTurn(async () => {
      // All at once, since people write on meanwhile.
      const { pageIndex } = work;
      const parts = [...fileParts(work, width, height)];
      const changed = parts.filter(({ key, of }) => !sameValue(handedOver.get(key), of));
      while (changed.length > 0) {
        if (stop()) return undefined;
        const texts: TextPart[] = [];
        for (let length = 0; length < messageLength && texts.length < changed.length; ) {
          const { key, text } = changed[texts.length]!;
          const made = text();
          handedOver.delete(key);
          texts.push([key, made]);
          length += made.length;
        }
        version++;
        await api.boardParts(texts);
        for (const { key, of } of changed.splice(0, texts.length)) handedOver.set(key, of);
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
