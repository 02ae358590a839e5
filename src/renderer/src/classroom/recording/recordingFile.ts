import type { BoardApi } from "../../../../shared/channels.ts";
import { createJobQueue } from "../../../../shared/jobQueue.ts";

export type RecordingApi = Pick<BoardApi, "recordingOpen" | "recordingWrite" | "recordingClose">;

/** The host's file of one recording. */
export interface RecordingFile {
  /** Each slice waits for the one before. After a failed one no more are written: what follows a hole doesn't play. */
  append(slice: Blob): void;
  isBroken(): boolean;
  /** After the waiting slices. The path is empty when nothing is left of the file. */
  keep(): Promise<{ path: string; whole: boolean }>;
  discard(): Promise<void>;
}

export async function openRecordingFile(
  api: RecordingApi,
  extension: ".mp4" | ".webm",
  onBroken: () => void,
): Promise<RecordingFile> {
  const path = await api.recordingOpen(extension);
  const queue = createJobQueue();
  let broken = false;
  let holdsBytes = false;

  async function write(slice: Blob): Promise<void> {
    if (broken || slice.size === 0) return;
    try {
      await api.recordingWrite(new Uint8Array(await slice.arrayBuffer()));
      holdsBytes = true;
    } catch {
      broken = true;
      onBroken();
    }
  }

  const closeWithoutKeeping = () => api.recordingClose(false).catch(() => "");

  return {
    append: (slice) => void queue(() => write(slice)),
    isBroken: () => broken,
    keep: () =>
      queue(async () => {
        try {
          return { path: await api.recordingClose(true), whole: !broken };
        } catch {
          return { path: holdsBytes ? path : await closeWithoutKeeping(), whole: false };
        }
      }),
    async discard() {
      await queue(closeWithoutKeeping);
    },
  };
}
