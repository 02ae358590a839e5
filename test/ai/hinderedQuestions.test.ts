import { expect, test } from "vitest";
import { question, siteNames, startWithChat, widthsOf } from "./aiProgram.ts";

/** How long a busy page is waited for, in ms. */
const longestScriptMs = 22_000;

test("a question that was given up never goes out, and leaves no picture for the next one", async () => {
  const { api, choose, openSite } = await startWithChat();
  for (const name of siteNames) {
    const site = await openSite(name);
    await site.run(() => {
      window.uploadMs = 60_000;
    });
    const givenUp = api.aiAsk(question(50));
    const pasted = () => site.run(() => document.querySelectorAll(".previews img").length);
    await expect.poll(pasted, { timeout: 60_000 }).toBe(1);
    // It has its picture before it gets to what it was asked meanwhile.
    const { recover } = await site.hang(() => window.finishUploads());
    // A hidden window stays at its page.
    await api.aiHide();
    await choose(name);
    await givenUp;

    const next = api.aiAsk(question(60));
    // One site takes longer than any script is waited for.
    setTimeout(recover, name === "plain" ? 3000 : 0);
    expect(await next, name).toBe(true);
    const { text, images } = await site.message(0);
    expect([text, ...widthsOf(images)], name).toEqual(["Solve", 60]);
    await site.idle();
  }
}, 360_000);

test("a question whose picture takes too long is left to the teacher, who loses no conversation by it", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("doubao");
  await site.run(() => {
    window.uploadMs = 60_000;
  });
  // A no would say that the page can't be opened.
  expect(await api.aiAsk(question(50))).toBe(true);
  expect(await (await bar()).locator("#hint").innerText()).toBe("sendNotReady");
  await site.run(() => {
    window.uploadMs = 0;
    window.finishUploads();
    document.querySelector<HTMLElement>(".buttons button")!.click();
  });
  await site.message(0);
  await site.idle();
  expect(await api.aiAsk(question(60))).toBe(true);
  await site.message(1);
  expect(site.received.map(({ images }) => widthsOf(images))).toEqual([[50], [60]]);
  expect(site.visits).toHaveLength(1);
}, 360_000);

test("a page that loses a question, takes no Return or gets a foreign paste sends nothing wrong", async () => {
  const { program, api, openSite, bar } = await startWithChat();
  // Who waits for the answer of a page that has gone waits for ever.
  await program.timers(longestScriptMs).hold();
  for (const name of ["doubao", "plain"] as const) {
    const site = await openSite(name);
    await site.run(() => {
      // Longer than a busy machine takes to reload, or the question goes out before.
      window.uploadMs = 60_000;
      addEventListener("paste", ({ clipboardData }) => {
        if (clipboardData?.files.length) setTimeout(() => location.reload());
      });
    });
    await api.aiAsk(question(50));
    expect(await (await bar()).locator("#hint").innerText(), name).toMatch(/^send(NotReady|Unconfirmed)$/);
    await expect.poll(() => site.visits.length).toBe(2);
    expect(site.received).toEqual([]);
  }

  // It builds its input anew, and the question is gone from it.
  const chatgpt = await openSite("chatgpt");
  await chatgpt.run(() => {
    addEventListener("paste", ({ clipboardData }) => {
      const form = document.querySelector("form")!;
      if (clipboardData?.files.length) setTimeout(() => form.replaceWith(form.cloneNode(true)));
    });
  });
  expect(await api.aiAsk(question(50))).toBe(true);
  expect(await (await bar()).locator("#hint").innerText()).toBe("sendNotReady");

  const plain = await openSite("plain");
  await plain.run(() => addEventListener("keydown", (event) => event.stopPropagation(), true));
  expect(await api.aiAsk(question(60))).toBe(true);
  expect(await (await bar()).locator("#hint").innerText()).toBe("sendUnconfirmed");
  expect(await api.aiAsk(question(70))).toBe(true);
  await plain.message(0);
  await plain.idle();

  // Another program copies something before the page gets to the paste.
  const { reached } = await plain.hangAt("keydown");
  const asked = api.aiAsk(question(80));
  const { recover } = await reached();
  await api.copyText("My password");
  recover();
  expect(await asked).toBe(true);
  await plain.message(1);
  expect(plain.received.map(({ text, images }) => [text, ...widthsOf(images)])).toEqual([
    ["Solve", 70],
    ["Solve", 80],
  ]);
}, 360_000);
