/*
 * Checks how a setting settles when changes and readings overlap, by comparing the full sequence
 * of values it shows. The writes are stubs that answer true or false.
 */
import { expect, test } from "vitest";
import { createSetting } from "./setting.ts";

test.each([
  { taken: [true, true], stands: "second" },
  { taken: [true, false], stands: "first" },
  { taken: [false, true], stands: "second" },
  { taken: [false, false], stands: "read" },
])("of two quick changes answered $taken, $stands stands", async ({ taken, stands }) => {
  const shown: string[] = [];
  const setting = createSetting<string>("read", (value) => shown.push(value));
  // `map` starts both changes before either answer is handled, so only the second one to end
  // presents the held value.
  await Promise.all(
    ["first", "second"].map((value, turn) => setting.change(value, async () => taken[turn]!)),
  );
  expect(shown).toEqual(["read", "first", "second", stands]);
});

test("what is read while a change is on its way shows only if the frame refuses the change", async () => {
  const shown: string[] = [];
  const setting = createSetting<string>("before", (value) => shown.push(value));
  const changed = setting.change("new", async () => false);
  setting.take("read");
  await changed;
  expect(shown).toEqual(["before", "new", "read"]);
});
