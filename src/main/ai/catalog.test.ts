/*
 * Runs the catalog against a real file in a temporary folder and a selection that lives in memory,
 * so both places can be inspected after each call. The tests cover entries written by hand, a
 * selection that follows its model, and files that are missing, damaged or can't be read.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { type AiPortal, chooseAiPortal, readAiPortal } from "../config/aiPortal.ts";
import { standardConfig } from "../config/stored.ts";
import { createCatalog } from "./catalog.ts";

const mine = { id: "m1", name: "Mine", url: "https://chat.example.org/" };
const other = { name: "Other", url: "http://other.example.org" };

/** "m1" is chosen. */
function setUp(content?: string) {
  const folder = mkdtempSync(join(tmpdir(), "models-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, "ai-models.json");
  if (content !== undefined) writeFileSync(file, content);
  // The selection holds its own copy of the model's name and address, even when the file lacks the
  // model. The tests of damaged and unreadable files rely on that.
  let config = chooseAiPortal(standardConfig(), { ...mine, key: mine.id });
  const selection = {
    aiPortal: () => readAiPortal(config),
    async chooseAiPortal(portal: AiPortal) {
      config = chooseAiPortal(config, portal);
    },
  };
  return { folder, file, selection, catalog: createCatalog(file, selection) };
}

test("a file written by hand is read as far as it makes sense", async () => {
  // A bare list with keys in lower case is accepted too, though a save writes "Items" with "Id",
  // "Name" and "Url". Only the first entry survives, with its id trimmed and its address
  // completed.
  const entries = [
    { id: " m1 ", name: "𝒜".repeat(12), url: "chat.example.org" },
    { id: "Doubao_App", ...other },
    { Id: 4, id: "m2", ...other },
    { id: "m3", name: "Files", url: "ftp://x" },
  ];
  // Each of these letters takes two UTF-16 units, so the limit of ten must count whole characters:
  // cutting by units would leave five.
  expect(await setUp(JSON.stringify(entries)).catalog.list()).toEqual({
    selected: "m1",
    custom: [{ id: "m1", name: "𝒜".repeat(10), url: "https://chat.example.org" }],
  });
});

test("the selection follows its model when that is edited or deleted", async () => {
  const { catalog, selection, file } = setUp(JSON.stringify([mine]));
  // Unlike an address in the file, one that is saved gets no scheme added, and the call is refused
  // before anything is written.
  expect(await catalog.save({ name: "No scheme", url: "example.org" })).toEqual({ ok: false });
  // An id that the list doesn't have is not kept: the model is appended under a new UUID, as the
  // pattern below expects.
  await catalog.save({ id: "unknown", ...other });
  await catalog.save({ id: "m1", name: " New ", url: "https://new.example.org" });
  expect(selection.aiPortal()).toEqual({ key: "m1", name: "New", url: "https://new.example.org" });
  expect(JSON.parse(readFileSync(file, "utf8")).Items).toEqual([
    { Id: "m1", Name: "New", Url: "https://new.example.org" },
    { Id: expect.stringMatching(/^[\da-f-]{36}$/), Name: other.name, Url: other.url },
  ]);
  await catalog.remove("m1");
  expect(selection.aiPortal().key).toBe("doubao");
  // The id is trimmed before the lookup, which also has to ignore case: an unknown id would have
  // selected doubao instead.
  await catalog.select(" ChatGPT ");
  expect(await catalog.portalUrl()).toBe("https://chatgpt.com/");
});

test("a selection whose model is gone falls back, even where that can't be stored", async () => {
  const { catalog, selection } = setUp();
  const { chooseAiPortal } = selection;
  // The catalog looks this method up on the object at each call, so replacing it here takes
  // effect, and so does putting it back.
  selection.chooseAiPortal = () => Promise.reject("The disk is full");
  expect(await catalog.list()).toEqual({ selected: "doubao", custom: [] });
  selection.chooseAiPortal = chooseAiPortal;
  // The failed attempt left "m1" stored, so this call finds the difference again and now stores
  // the fallback.
  await catalog.list();
  expect(selection.aiPortal().key).toBe("doubao");
});

test("a damaged file is kept beside the new one, which still has the chosen model", async () => {
  const { catalog, folder } = setUp('{"Items": [{"Id": "m1"');
  await catalog.save(other);
  // "m1" can't come from the cut-off JSON. It is rebuilt from the selection, and the save adds the
  // other model after it.
  expect(await catalog.list()).toMatchObject({ selected: "m1", custom: [mine, other] });
  const kept = readdirSync(folder).filter((name) => name.endsWith("-damaged.json"));
  expect(kept.map((name) => readFileSync(join(folder, name), "utf8"))).toEqual(['{"Items": [{"Id": "m1"']);
});

test("a file that can't be read fails a save and resets no selection", async () => {
  const { catalog, file } = setUp();
  // A folder in the file's place makes reading fail in a way that differs from a missing file,
  // which counts as an empty list.
  mkdirSync(file);
  await expect(catalog.save(other)).rejects.toThrow("can't be read");
  // "m2" can't be looked up now, so the choice stays as it was instead of falling back to doubao.
  await catalog.select("m2");
  expect([(await catalog.list()).selected, await catalog.portalUrl()]).toEqual(["m1", mine.url]);
});
