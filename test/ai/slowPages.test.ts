import { expect, onTestFinished, test } from "vitest";
import { startProgram } from "../support/program.ts";
import { bridgeOf, chatOptions, pngOf, question, siteNames, startWithChat, widthsOf } from "./aiProgram.ts";
import { startChatSites } from "./chatSites.ts";

/** The longest load of a page in ms. */
const loadMs = 20_000;
const notes = { text: "[[start]]\n<p>Minutes</p>\n[[end]]" };

test("a page of which a part never arrives is asked and read all the same", async () => {
  const { program, api, sites, choose, bar } = await startWithChat();
  await program.timers(loadMs).hurry();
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
  const { api, openSite } = await startWithChat();
  for (const name of siteNames) {
    const site = await openSite(name);
    await site.run(() => {
      const busyMs = 3000;
      window.uploadMs = busyMs + 500;
      const form = document.querySelector("form")!;
      form.hidden = true;
      setTimeout(() => {
        history.replaceState(null, "", "/new");
        form.hidden = false;
      }, 1500);
      addEventListener("paste", ({ clipboardData }) => {
        const end = performance.now() + busyMs;
        while (clipboardData?.files.length && performance.now() < end);
      });
    });
    site.reply(notes);
    const answer = api.aiTranscribe({ prompt: "Transcribe", pngs: [pngOf(50), pngOf(60)] });
    expect(await answer, name).toMatchObject({ ok: true });
    const { text, images } = await site.message(0);
    expect([text, ...widthsOf(images)], name).toEqual(["Transcribe", 50, 60]);
  }
}, 360_000);
