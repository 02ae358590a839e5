import type { BoardApi } from "../../../shared/channels.ts";
import type { TextPart } from "../../../shared/files.ts";
import { createJobQueue } from "../../../shared/jobQueue.ts";
import type { Size } from "../../../shared/size.ts";
import type { BoardDocument } from "../document/document.ts";
import { sameValue } from "../document/pages.ts";
import { type FilePart, fileParts } from "./boardFile/index.ts";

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

/** A part that the host has. */
interface HandedPart {
  of: FilePart["of"];
  /** The host's own parts, which make it up. */
  keys: readonly string[];
}

/** What goes to the host at a time, and the parts that are whole then. */
interface Message {
  texts: TextPart[];
  whole: [key: string, part: HandedPart][];
}

function* messagesOf(parts: readonly FilePart[]): Generator<Message> {
  let message: Message = { texts: [], whole: [] };
  let length = 0;
  for (const { key, of, texts } of parts) {
    const keys: string[] = [];
    let text = "";
    function add(): void {
      const next = `${key}/${keys.length}`;
      keys.push(next);
      message.texts.push([next, text]);
      text = "";
    }
    for (const stretch of texts()) {
      text += stretch;
      length += stretch.length;
      if (length < messageLength) continue;
      add();
      yield message;
      message = { texts: [], whole: [] };
      length = 0;
    }
    if (text !== "") add();
    message.whole.push([key, { of, keys }]);
  }
  yield message;
}

export function createHandover(api: Pick<BoardApi, "boardParts">): Handover {
  const inTurn = createJobQueue();
  const handedOver = new Map<string, HandedPart>();
  let version = 0;

  return async (work, { width, height }, use, stop = () => false) => {
    const used = await inTurn(async () => {
      // All at once, since people write on meanwhile.
      const { pageIndex } = work;
      const parts = [...fileParts(work, width, height)];
      const changed = parts.filter(({ key, of }) => !sameValue(handedOver.get(key)?.of, of));
      for (const { key } of changed) handedOver.delete(key);
      for (const { texts, whole } of changed.length > 0 ? messagesOf(changed) : []) {
        if (stop()) return undefined;
        version++;
        await api.boardParts(texts);
        for (const [key, part] of whole) handedOver.set(key, part);
      }
      if (stop()) return undefined;
      const keys = new Set(parts.map(({ key }) => key));
      // The host forgets the others too, which may be a whole lesson.
      for (const key of handedOver.keys()) if (!keys.has(key)) handedOver.delete(key);
      const handedKeys = parts.flatMap(({ key }) => handedOver.get(key)?.keys ?? []);
      // In a record, or the next one would wait until the file is written.
      return { answer: use({ keys: handedKeys, version, pageIndex }) };
    });
    return used?.answer;
  };
}
