// Renders the application icons of both editions from their drawings in resources/.
// Needs an installed Chromium. Run after changing a drawing: node scripts/app-icons.mjs
import { readFileSync, writeFileSync } from "node:fs";
import { resolve } from "node:path";
import { chromium } from "playwright-core";
import { findChromium } from "./chromium.mjs";
import { root } from "./setup.mjs";

const resource = (name) => resolve(root, "resources", name);

/** macOS keeps a margin around icons: 824 of 1024 points are the picture. */
const macScale = 824 / 1024;

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();

async function png(drawing, size, scale = 1) {
  const source = `data:image/svg+xml;base64,${readFileSync(resource(drawing), "base64")}`;
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(
    `<body style="margin:0;height:100vh;display:grid;place-items:center"><img width="${size * scale}" src="${source}">`,
  );
  return page.screenshot({ omitBackground: true });
}

/** A directory of 16 bytes for each picture, then the PNG files. */
function ico(pictures) {
  const header = Buffer.alloc(6 + 16 * pictures.length);
  header.writeUInt16LE(1, 2);
  header.writeUInt16LE(pictures.length, 4);
  let offset = header.length;
  pictures.forEach(({ size, data }, index) => {
    const entry = 6 + 16 * index;
    // 0 stands for 256.
    header.writeUInt8(size % 256, entry);
    header.writeUInt8(size % 256, entry + 1);
    header.writeUInt16LE(1, entry + 4);
    header.writeUInt16LE(32, entry + 6);
    header.writeUInt32LE(data.length, entry + 8);
    header.writeUInt32LE(offset, entry + 12);
    offset += data.length;
  });
  return Buffer.concat([header, ...pictures.map(({ data }) => data)]);
}

/** Blocks of a type, their length and a PNG file. */
function icns(pictures) {
  const block = (type, data) => {
    const head = Buffer.from(`${type}\0\0\0\0`, "latin1");
    head.writeUInt32BE(8 + data.length, 4);
    return Buffer.concat([head, data]);
  };
  return block("icns", Buffer.concat(pictures.map(({ type, data }) => block(type, data))));
}

for (const [drawing, windows, linux, mac] of [
  ["icon.svg", "icon.ico", "icon-linux.png", "icon.icns"],
  ["orvanta.svg", "orvanta.ico", "orvanta-linux.png", "orvanta.icns"],
]) {
  writeFileSync(resource(linux), await png(drawing, 512));

  const forWindows = [];
  for (const size of [16, 20, 24, 32, 40, 48, 64, 128, 256]) {
    forWindows.push({ size, data: await png(drawing, size) });
  }
  writeFileSync(resource(windows), ico(forWindows));

  const forMac = [];
  for (const [type, size] of [
    ["ic11", 32],
    ["ic12", 64],
    ["ic07", 128],
    ["ic08", 256],
    ["ic09", 512],
    ["ic10", 1024],
  ]) {
    forMac.push({ type, data: await png(drawing, size, macScale) });
  }
  writeFileSync(resource(mac), icns(forMac));
}
await browser.close();
