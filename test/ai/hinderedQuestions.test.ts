import { PNG } from "pngjs";
import { expect, test } from "vitest";
import { barCopy, siteNames, startWithChat } from "./aiProgram.ts";

const png = (width: number) =>
  PNG.sync.write({ width, height: 40, data: Buffer.alloc(width * 160, 255) } as PNG).toString("base64");

test("no picture of a cancelled question goes out with the next, and slow uploads are waited for", async () => {
  const { api, sites, choose } = await startWithChat();
  const question = { prompt: "Explain", webPrompt: "Explain", prompts: ["Explain"], png: png(50) };
  for (const name of siteNames) {
    const site = sites[name];
    await choose(name);
    const cancelled = api.aiExplain(question);
    await expect
      .poll(() => site.run(() => document.querySelectorAll(".previews img").length), { timeout: 60_000 })
      .toBe(1);
    await api.aiExplainCancel();
    expect(await cancelled).toEqual({ ok: false });
    expect(site.received).toEqual([]);

    const ask = { pngBase64: png(60), prompt: "Solve", pasteImages: false, imagesOnly: false, copy: barCopy };
    expect(await api.aiAsk(ask), name).toBe(true);
    const { text, images } = await site.message(0);
    expect([text, ...images.map((image) => PNG.sync.read(image).width)]).toEqual(["Solve", 60]);
    await site.idle();
  }

  await choose("doubao");
  const { doubao } = sites;
  await api.aiOpen(barCopy);
  await doubao.run(() => {
    window.uploadMs = 5000;
  });
  doubao.reply({ text: "[[start]]\n<p>Minutes</p>\n[[end]]" });
  const transcript = api.aiTranscribe({ prompt: "Transcribe", pngs: [png(70), png(80)] });
  expect((await doubao.message(1)).images.map((image) => PNG.sync.read(image).width)).toEqual([70, 80]);
  expect(await transcript).toMatchObject({ ok: true });
}, 360_000);

test("a page of which a part never arrives is asked and read all the same", async () => {
  const { api, sites, choose, bar } = await startWithChat();
  const { plain } = sites;
  plain.stall();
  await choose("plain");
  const ask = { pngBase64: png(60), prompt: "Solve", pasteImages: false, imagesOnly: false, copy: barCopy };
  for (const _time of ["first", "second"]) {
    expect(await api.aiAsk(ask)).toBe(true);
    await plain.idle();
    await (await bar()).locator("#paste").click();
    await expect.poll(async () => (await bar()).locator("#hint").innerText()).toBe("done");
  }
  expect(plain.visits).toHaveLength(1);
}, 360_000);
