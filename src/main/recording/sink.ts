import { type FileHandle, open } from "node:fs/promises";
import { dirname, join } from "node:path";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { minuteStamp } from "../../shared/localTime.ts";
import { twoDigits } from "../../shared/twoDigits.ts";
import { removeWhenFree } from "../files/whenFree.ts";
import { whileMoving } from "../files/whileMoving.ts";

/** Writes the slices of a screen recording into a file of the share folder, one file at a time. */
export interface RecordingSink {
  /** Answers the path. That the file can't be made shows at the first write. */
  openFile(extension: string): Promise<string>;
  writeChunk(chunk: unknown): Promise<void>;
  /** Answers the path, or "" when the file was not wanted or empty, and is gone. */
  closeFile(keep: boolean): Promise<string>;
}

interface Output {
  path: string;
  handle: Promise<FileHandle>;
  queue: ReturnType<typeof createJobQueue>;
  written: number;
}

/** A drive that hangs must not hold up a quit. */
const closeLimitMs = 3000;

/** Takes the first free name. A link has its name too, even if it leads nowhere, and must not be written through. */
async function create(folder: string, extension: string): Promise<Pick<Output, "path" | "handle">> {
  const now = new Date();
  const minute = minuteStamp(now);
  const second = `${minute}-${twoDigits(now.getSeconds())}`;
  for (let number = 0; ; number++) {
    const name = [minute, second][number] ?? `${second}-${now.getMilliseconds() + number - 2}`;
    const path = join(folder, name + extension);
    const handle = open(path, "wx");
    const taken = await handle.then(
      () => false,
      ({ code }: NodeJS.ErrnoException) => code === "EEXIST",
    );
    if (!taken) return { path, handle };
  }
}

function bytesOf(chunk: unknown): Uint8Array {
  if (ArrayBuffer.isView(chunk)) return new Uint8Array(chunk.buffer, chunk.byteOffset, chunk.byteLength);
  if (chunk instanceof ArrayBuffer) return new Uint8Array(chunk);
  return Uint8Array.from(Array.isArray(chunk) ? chunk : []);
}

/** All of the bytes or none: players refuse a whole file that ends in the middle of a slice. */
async function appendWhole(handle: FileHandle, bytes: Uint8Array, end: number): Promise<void> {
  try {
    for (let done = 0; done < bytes.length; ) {
      done += (await handle.write(bytes, done, bytes.length - done, end + done)).bytesWritten;
    }
  } catch (error) {
    await handle.truncate(end).catch(() => {});
    throw error;
  }
}

export function createRecordingSink(shareDirectory: () => Promise<string>): RecordingSink {
  const inTurn = createJobQueue();
  let output: Output | undefined;

  async function close(keep: boolean): Promise<string> {
    const closing = output;
    output = undefined;
    if (!closing) return "";
    await new Promise((resolve) => {
      setTimeout(resolve, closeLimitMs).unref();
      closing.queue(async () => (await closing.handle).close()).then(resolve, resolve);
    });
    if (keep && closing.written > 0) return closing.path;
    await removeWhenFree(closing.path).catch(() => {});
    return "";
  }

  return {
    openFile: (extension) =>
      inTurn(async () => {
        // A file is still open when its page has crashed; the lesson in it is worth keeping.
        await close(true);
        const made = await create(await shareDirectory(), extension === ".webm" ? ".webm" : ".mp4");
        output = { ...made, queue: createJobQueue(), written: 0 };
        return made.path;
      }),

    async writeChunk(chunk) {
      const file = output;
      if (!file) throw new Error("recording");
      const bytes = bytesOf(chunk);
      if (bytes.length === 0) return;
      await file.queue(() =>
        whileMoving(dirname(file.path), async () => {
          await appendWhole(await file.handle, bytes, file.written);
          file.written += bytes.length;
        }),
      );
    },

    closeFile: (keep) => inTurn(() => close(keep === true)),
  };
}
