import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import { createJobQueue } from "../../shared/jobQueue.ts";
import type { UploadItem } from "../../shared/phone.ts";

/** While one thing is put on the board, the next is on its way there and decoded. */
const atOnce = 2;
/** A multiple of three, so that the parts' texts join up. */
const partBytes = 3 * 2 ** 17;
/** After each part the way to the page is left to the pens for a moment. */
const partPauseMs = 2;

/**
 * Brings the board's page what phones have sent, in the order of arrival and no faster than it puts it on the board; texts
 * don't wait for pictures. What waits here when the link is `over` never gets there, and its phone is told nothing.
 */
export function createBoardQueue(tell: (item: UploadItem) => void, over: AbortSignal) {
  const settled = new Map<string, (placed: boolean) => void>();

  function createLane() {
    const inOrder = createJobQueue();
    const underWay: Promise<boolean>[] = [];

    /** Whether it lies on the board; the page could not show it otherwise. */
    return async function bring(send: (id: string) => void | Promise<void>): Promise<boolean> {
      const { placed } = await inOrder(async () => {
        if (underWay.length === atOnce) await underWay.shift();
        const id = randomUUID();
        const placed = new Promise<boolean>((settle) => settled.set(id, settle));
        underWay.push(placed);
        if (!over.aborted) await send(id);
        // Not the promise itself, or the next one would wait for it.
        return { placed };
      });
      return placed;
    };
  }
  const [bringText, bringPicture] = [createLane(), createLane()];

  return {
    text: (text: string) => bringText((id) => tell({ kind: "text", id, text })),

    picture: (file: Buffer) =>
      bringPicture(async (id) => {
        for (let start = 0; start < file.length && !over.aborted; start += partBytes) {
          const end = start + partBytes;
          const base64 = file.toString("base64", start, end);
          tell(end < file.length ? { kind: "image-part", base64 } : { kind: "image", id, base64 });
          await pause(partPauseMs);
        }
      }),

    /** The page has put it on the board, or can't. */
    settle(id: string, placed: boolean): void {
      settled.get(id)?.(placed);
      settled.delete(id);
    },
  };
}
