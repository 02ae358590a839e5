import { expect, test } from "vitest";
import { setLanguage } from "../../renderer/src/language.ts";
import { uploadCopy } from "../../renderer/src/phones/pageCopies.ts";
import { type Outcome, sendImages } from "./batch.ts";

async function send(files: File[], outcomes: Outcome[] = []) {
  await setLanguage("en");
  const types: (string | undefined)[] = [];
  const said: string[] = [];
  async function post(_body: unknown, headers: Record<string, string>): Promise<Outcome> {
    types.push(headers["Content-Type"]);
    return outcomes.shift() ?? { is: "sent" };
  }
  await sendImages({ copy: uploadCopy(), post, tell: (text) => said.push(text) }, files);
  return { types, said };
}

test("photos without a type are known by their names, and one too large isn't sent", async () => {
  const names = ["a.HEIC", "b.webp", "c.txt"];
  expect((await send(names.map((name) => new File(["x"], name)))).types).toEqual([
    "image/jpeg",
    "image/webp",
  ]);
  expect(await send([new File([new Uint8Array(8 * 2 ** 20 + 1)], "a.png")])).toEqual({
    types: [],
    said: ["Uploading 1/1…", "Image too large (max 8MB each)"],
  });
});

test("a cut batch says so first, and a lost network ends it", async () => {
  const { said } = await send(Array(12).fill(new File(["x"], "a.png")), [
    { is: "sent" },
    { is: "unanswered" },
  ]);
  expect(said).toEqual([
    "Up to 10 images; using the first 10 Uploading 1/10…",
    "Uploading 2/10…",
    "Upload failed. Stay on the same LAN.",
  ]);
});
