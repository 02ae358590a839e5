import { expect, test, vi } from "vitest";
import type { ChatPage } from "./chatPage.ts";
import { chatGptCandidate, doubaoCandidate, genericCandidate } from "./readers.ts";

vi.mock("./pageScripts.ts", () => ({ pageScript: (text: string) => ({ text }) }));

test("a page that lies gets no more onto the board than an honest one", async () => {
  const text = "a ".repeat(2_000_000);
  const images = [`data:image/png;base64,${text}`, { src: "a", original: text }];
  const answers: Record<string, object | false> = {
    chatGptNativeCopy: { status: "copyable", key: "a1", includeImages: true, text, images },
    doubaoRead: { status: "copied", ticket: 1, includeImages: true, text, images },
    peekReply: { text, imageCount: 2, question: "x" },
    peekImages: { srcs: images },
    genericGenerating: false,
  };
  const page = {
    url: () => "",
    run: async (script) => answers[script.text],
  } satisfies Partial<ChatPage> as unknown as ChatPage;
  const readings = await Promise.all([
    chatGptCandidate(page),
    doubaoCandidate(page),
    genericCandidate(page, () => ({ includeImages: true, imagesOnly: false })),
  ]);
  expect(readings.map(({ reply }) => reply?.text)).toEqual([
    { markdown: text.slice(0, 100_000) },
    { markdown: text.slice(0, 100_000) },
    { shown: text.slice(0, 20_000).trim() },
  ]);
  for (const { reply } of readings) {
    expect(reply?.sources.map(({ addresses }) => addresses)).toEqual([[], ["a"]]);
  }
});
