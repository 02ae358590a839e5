/*
 * Plays one failing save on a fake clock: the first patch goes out at 200 ms and is rejected at
 * 1200, while penSize 6, added at 500, waits and then takes the unsaved language along.
 */
import { expect, it, vi } from "vitest";
import { createSaveQueue } from "./saveQueue.ts";

it("sends a change that was not saved with the next one, but never over a newer value", async () => {
  vi.useFakeTimers();
  const save = vi.fn(async () => {});
  save.mockImplementationOnce(() => new Promise((_, reject) => setTimeout(reject, 1000)));
  const { persist } = createSaveQueue(save);
  persist({ penSize: 4, language: "en" });
  await vi.advanceTimersByTimeAsync(500);
  persist({ penSize: 6 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(save.mock.calls).toEqual([[{ penSize: 4, language: "en" }], [{ penSize: 6, language: "en" }]]);
});
