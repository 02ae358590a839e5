import { PNG } from "pngjs";
import { expect, onTestFinished, test } from "vitest";
import { startProgram } from "../support/program.ts";
import { barCopy, bridgeOf, chatOptions, siteNames, startWithChat } from "./aiProgram.ts";
import { startChatSites } from "./chatSites.ts";

const png = (width: number) =>
  PNG.sync.write({ width, height: 40, data: Buffer.alloc(width * 160, 255) } as PNG).toString("base64");
const question = (width: number) => ({
  pngBase64: png(width),
  prompt: "Solve",
  pasteImages: false,
  imagesOnly: false,
  copy: barCopy,
});

test("a question that was given up leaves no picture for the next one, and slow uploads are waited for", async () => {
  const { api, sites, choose } = await startWithChat();
  const ask = (width: number) => api.aiAsk(question(width));
  for (const name of siteNames) {
    const site = sites[name];
    await choose(name);
    await api.aiOpen(barCopy);
    await site.run(() => {
      window.uploadMs = 60_000;
    });
    const givenUp = ask(50);
    const pasted = () => site.run(() => document.querySelectorAll(".previews img").length);
    await expect.poll(pasted, { timeout: 60_000 }).toBe(1);
    await choose(name);
    expect(await givenUp).toBe(false);
    expect(site.received).toEqual([]);

    expect(await ask(60), name).toBe(true);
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
  // The second notes say the same, of the same pages.
  for (const message of [1, 2]) {
    doubao.reply({ text: "[[start]]\n<p>Minutes</p>\n[[end]]" });
    const transcript = api.aiTranscribe({ prompt: "Transcribe", pngs: [png(70), png(80)] });
    const { images } = await doubao.message(message);
    expect(images.map((image) => PNG.sync.read(image).width)).toEqual([70, 80]);
    expect(await transcript).toMatchObject({ ok: true });
  }
}, 360_000);

test("a question that meets a reply under way is left to the teacher, who loses no conversation by it", async () => {
  const { api, sites, choose, bar } = await startWithChat();
  const ask = (width: number) => api.aiAsk(question(width));
  for (const name of ["doubao", "plain"] as const) {
    const site = sites[name];
    await choose(name);
    const writing = site.reply({ text: "One\nTwo", held: true });
    expect([await ask(50), await ask(60)], name).toEqual([true, false]);
    expect(await (await bar()).locator("#hint").innerText()).toBe("sendNotReady");
    writing.finish();
    await site.idle();
    await site.run(() => document.querySelector<HTMLElement>(".buttons button")!.click());
    await site.message(1);
    await site.idle();
    expect(await ask(70)).toBe(true);
    await site.message(2);
    const pictures = site.received.map(({ images }) => images.map((image) => PNG.sync.read(image).width));
    expect([pictures, site.visits.length], name).toEqual([[[50], [60], [70]], 1]);
    await site.idle();
  }
}, 360_000);

test("a page of which a part never arrives is asked and read all the same", async () => {
  const { api, sites, choose, bar } = await startWithChat();
  const { plain } = sites;
  plain.stall();
  await choose("plain");
  for (const [text, outcome] of [
    ["42", "done"],
    ["", "emptyText"],
  ] as const) {
    plain.reply({ text });
    expect(await api.aiAsk(question(60))).toBe(true);
    await plain.idle();
    await (await bar()).locator("#paste").click();
    await expect.poll(async () => (await bar()).locator("#hint").innerText()).toBe(outcome);
  }
  expect(plain.visits).toHaveLength(1);
}, 360_000);

test("a question right after the start gets through, though the load that it finds under way fails", async () => {
  const sites = await startChatSites();
  onTestFinished(sites.close);
  const firstLoad = sites.doubao.leaveUnanswered();
  const program = await startProgram(chatOptions(sites));
  const api = bridgeOf(await program.board());
  const asked = api.aiAsk(question(50));
  // The window shows before the question waits for the page, and the address of that comes from the list of models.
  await expect.poll(api.aiShown).toBe(true);
  await api.aiCatalog();
  await firstLoad.fail();
  expect(await asked).toBe(true);
  expect((await sites.doubao.message(0)).text).toBe("Solve");
}, 360_000);

test("a page that builds its input late, and is busy for long with each picture, gets them all", async () => {
  const { api, sites, choose } = await startWithChat();
  for (const name of siteNames) {
    const site = sites[name];
    await choose(name);
    await api.aiOpen(barCopy);
    await site.run(() => {
      const busyMs = 3500;
      window.uploadMs = busyMs + 500;
      const form = document.querySelector("form")!;
      form.hidden = true;
      setTimeout(() => {
        form.hidden = false;
      }, 2000);
      addEventListener("paste", ({ clipboardData }) => {
        const end = performance.now() + busyMs;
        while (clipboardData?.files.length && performance.now() < end);
      });
    });
    site.reply({ text: "[[start]]\n<p>Minutes</p>\n[[end]]" });
    const answer = api.aiTranscribe({ prompt: "Transcribe", pngs: [png(50), png(60), png(70)] });
    expect(await answer, name).toMatchObject({ ok: true });
    const { text, images } = await site.message(0);
    const widths = images.map((image) => PNG.sync.read(image).width);
    expect([text, ...widths], name).toEqual(["Transcribe", 50, 60, 70]);
  }
}, 360_000);
