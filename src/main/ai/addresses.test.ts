/*
 * Checks two decisions about the page that is open and the address of a model: whether text may be
 * pasted there, and whether loading can be skipped. They are compared as a pair because the second
 * is the stricter: another path of the same origin may be pasted into, but still needs a load.
 */
import { expect, test } from "vitest";
import { alreadyThere, reachedPortal } from "./addresses.ts";

// For "/apple" against "/app", the target's path becomes "/app/", and "/apple/" doesn't begin with
// that. Plain http fails for doubao.com because two different origins of one service match only
// when the open page uses https.
test.each([
  // The page, the model's address; whether it may be pasted into, and whether it needs no load.
  ["https://chatgpt.com/c/1", "https://chatgpt.com/", true, true],
  ["https://doubao.com/chat", "https://www.doubao.com/", true, false],
  ["http://doubao.com/chat", "https://www.doubao.com/", false, false],
  ["https://chatgpt.com.example.org/", "https://chatgpt.com/", false, false],
  ["https://www.doubao.com/", "https://chatgpt.com/", false, false],
  ["https://example.org/other", "https://example.org/chat", true, false],
  ["https://example.org/app/42", "https://example.org/app", true, true],
  ["https://example.org/app", "https://example.org/app/", true, true],
  ["https://example.org/apple", "https://example.org/app", true, false],
  ["https://example.org/", "https://example.org/app", true, false],
  ["https://login.example.org/", "https://example.org/", false, false],
  ["", "https://example.org/", false, false],
])("%s for %s", (page, target, reached, there) => {
  expect([reachedPortal(page, target), alreadyThere(page, target)]).toEqual([reached, there]);
});
