import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { build } from "../../scripts/build.mjs";
import { root } from "../../scripts/setup.mjs";

test("nothing that is built tells the folder it was built in", async () => {
  await build();
  const telling = readdirSync(join(root, "out"), { recursive: true, encoding: "utf8" }).filter(
    (name) => /\.(c?js|html|css)$/.test(name) && readFileSync(join(root, "out", name)).includes(root),
  );
  expect(telling).toEqual([]);
});
