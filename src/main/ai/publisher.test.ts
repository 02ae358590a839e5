import { afterEach, expect, test, vi } from "vitest";
import type { AiReply } from "../../shared/ai.ts";
import { createPublisher } from "./publisher.ts";
import type { ReplyCandidate } from "./readers.ts";

const source = { src: "a", addresses: ["a"] };
const image = { data: "data:", addresses: ["a"] };

function publish(candidate: Partial<ReplyCandidate>, pictures = 0) {
  const sent: AiReply[] = [];
  const publisher = createPublisher((reply) => sent.push(reply) > 0);
  const whole = {
    onlyImages: false,
    includeImages: true,
    text: { markdown: "Four" },
    sources: [],
    current: async () => true,
  };
  return {
    publisher,
    sent,
    code: publisher.publish({ ...whole, ...candidate }, Array(pictures).fill(image)),
  };
}

afterEach(() => void vi.useRealTimers());

test.each([
  [{ text: { shown: "[[start]]\n[[end]]" } }, "empty-text"],
  [{ text: { markdown: "**Write the explanation here**" } }, "empty-text"],
  [{ text: { markdown: "" }, onlyImages: true }, "empty-images"],
  [{ text: { markdown: "" }, sources: [source] }, "empty-images"],
])("%j doesn't go to the board", async (candidate, expected) => {
  const { code, sent } = publish(candidate);
  expect([await code, sent]).toEqual([expected, []]);
});

test.each([
  [{ text: true, images: 2 }, "done"],
  [{ text: true, images: 1 }, "partial"],
  [{ text: false, images: 0 }, "empty-images"],
])("of a reply with two pictures the board places %j", async (result, expected) => {
  const { code, publisher } = publish({ sources: [source, source] }, 2);
  publisher.placed(2, { text: false, images: 0 });
  expect([await publisher.isCurrent(2), await publisher.isCurrent(1)]).toEqual([false, true]);
  publisher.placed(1, result);
  expect(await code).toBe(expected);
});

test("a reply that has been replaced, or that the board never places, is unconfirmed", async () => {
  vi.useFakeTimers();
  const replaced = publish({ current: async () => false });
  expect([await replaced.publisher.isCurrent(1), await replaced.code]).toEqual([false, "unconfirmed"]);
  const forgotten = publish({});
  await vi.advanceTimersByTimeAsync(10_000);
  expect([await forgotten.code, await forgotten.publisher.isCurrent(1)]).toEqual(["unconfirmed", false]);
});
