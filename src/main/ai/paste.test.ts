import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatPage } from "./chatPage.ts";
import { pastePictures } from "./paste.ts";

const copied = vi.hoisted(() => ({ text: "" }));

vi.mock("electron", () => ({
  nativeImage: {},
  ClipboardItem: class {},
  clipboard: {
    write: async () => {
      copied.text = "";
    },
    readText: async () => copied.text || Promise.reject(new Error("The clipboard holds no text")),
  },
}));
beforeEach(() => {
  vi.useFakeTimers();
  copied.text = "";
});
afterEach(() => void vi.useRealTimers());

test.each([
  ["no other program copies anything", 0, true],
  ["one copies a text while the page takes in the first", 1, false],
  ["one does so at the second", 2, false],
  ["one does so at the last, for which nobody waits yet", 3, true],
])("pictures are told as ours where %s", async (_name, disturbed, ours) => {
  let pasted = 0;
  const page = {
    pastePicture() {
      pasted += 1;
      if (pasted === disturbed) copied.text = "My password";
    },
    runPatiently: async () => true,
  } satisfies Partial<ChatPage> as unknown as ChatPage;
  const picture = Buffer.from("picture");
  const told = pastePictures(page, [picture, picture, picture], new AbortController().signal);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await told).toBe(ours);
  expect(pasted).toBe(3);
});
