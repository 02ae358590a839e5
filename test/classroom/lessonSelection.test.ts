import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { PageImage } from "../../src/renderer/src/document/document.ts";
import { createPage } from "../../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../../src/renderer/src/storage/boardFile/index.ts";
import { along, type Place, useHands } from "../support/hands.ts";
import { type Folders, startProgram } from "../support/program.ts";

const picture: PageImage = {
  id: crypto.randomUUID(),
  pngBase64:
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8/5+hHgAHggJ/PchI7wAAAABJRU5ErkJggg==",
  centerX: 1200,
  centerY: 300,
  width: 200,
  height: 100,
  angleDegrees: 0,
  zIndex: 1,
  aboveInk: false,
};

function prepare({ documents }: Folders): void {
  const pages = [{ ...createPage(), images: [picture] }];
  writeFileSync(join(documents, "picture.quillet"), writeQuillet({ pageIndex: 0, pages }, 1920, 1080));
}

test("ringed ink and a tapped picture change in every way, one undo step each", async () => {
  const program = await startProgram({ prepare });
  const hands = await useHands(await program.board());
  const { page } = hands;
  const empty = await hands.picture();
  program.choose(join(program.folders.documents, "picture.quillet"));
  await hands.press("menu");
  await hands.press("open");
  await expect.poll(hands.picture).not.toBe(empty);

  await hands.pen([400, 400], [600, 400]);
  await hands.press("pen");
  await page.locator("#pen-menu .swatch").nth(1).click();
  await hands.pen([500, 300], [500, 500]);

  const pictures = [await hands.picture()];
  async function change(...steps: (() => Promise<unknown>)[]): Promise<void> {
    for (const step of steps) {
      await step();
      const picture = await hands.picture();
      expect(picture).not.toBe(pictures.at(-1));
      pictures.push(picture);
    }
  }
  const menu = (button: number) => page.locator("#selection-menu button").nth(button).click();
  const ring: Place[] = [
    [380, 380],
    [450, 380],
    [450, 420],
    [380, 420],
  ];
  await hands.press("select");
  await hands.touch(along(ring, 1.5));
  await change(
    () =>
      hands.touch(
        along([
          [420, 400],
          [420, 450],
        ]),
      ),
    // Pulls at the lower right corner.
    () => hands.mouse([611, 479], [700, 479]),
    async () => {
      await menu(1);
      await page.locator("#selection-colors .swatch").nth(4).click();
    },
    () => menu(0),
    () => menu(2),
    () => menu(3),
  );
  await hands.touch([[1200, 300]]);
  await change(
    // Turns it by its handle.
    () =>
      hands.touch([
        [1200, 222],
        [1300, 240],
        [1328, 300],
      ]),
    () =>
      hands.touch(
        along([
          [1200, 360],
          [1300, 360],
        ]),
      ),
  );

  for (const picture of pictures.slice(0, -1).reverse()) {
    await hands.press("undo");
    expect(await hands.picture()).toBe(picture);
  }
});
