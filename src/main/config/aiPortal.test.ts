/*
 * Tests how a chat page is picked from stored settings and how a choice is written back. No file
 * is touched: each case starts from fresh standard settings.
 */
import { expect, test } from "vitest";
import { builtInAiUrl, chooseAiPortal, readAiPortal } from "./aiPortal.ts";
import { standardConfig } from "./stored.ts";

const own = { key: "m1", name: "Mine", url: " https://chat.example.org/ " };

test.each([
  ["ChatGPT", "", "chatgpt"],
  ["doubao_app", "", "doubao"],
  ["m1", "HTTPS://chat.example.org", "m1"],
  ["m1", "chat.example.org", "doubao"],
  ["m1", null, "doubao"],
])("the model %s with the address %s opens the page %s", (AiAnswerModel, AiAnswerPortalUrl, key) => {
  const portal = readAiPortal({ ...standardConfig(), AiAnswerModel, AiAnswerPortalUrl });
  expect(portal.key).toBe(key);
  expect(portal.url).toMatch(/^https:/i);
});

test("a chosen page is read back, and a built-in one keeps its own address", () => {
  // Stored with its spaces; only reading trims them.
  const config = chooseAiPortal(standardConfig(), own);
  expect(readAiPortal(config)).toEqual({ ...own, url: "https://chat.example.org/" });
  expect(chooseAiPortal(config, { ...own, key: "chatgpt" })).toMatchObject({
    AiAnswerPortalName: null,
    AiAnswerPortalUrl: builtInAiUrl("chatgpt"),
  });
  // A blank key counts as "doubao".
  expect(chooseAiPortal(config, { ...own, key: " " }).AiAnswerModel).toBe("doubao");
});
