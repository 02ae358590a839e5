// Questions that are asked while the reply to an earlier one is still being written.

import { expect, test } from "vitest";
import { useHands } from "../support/hands.ts";
import { startScreen } from "../support/screen.ts";
import { pngOf, question, siteNames, startWithChat, widthsOf } from "./aiProgram.ts";

/** How long a question waits for its turn, how often it looks at the page, and how long each look may take. */
const longestTurnMs = 180_000;
const pollMs = 400;
const scriptMs = 2500;

test("questions asked in a row go out in their order, each after the reply before it was copied", async () => {
  const { api, openSite, bar } = await startWithChat();
  const hint = async () => (await bar()).locator("#hint").innerText();
  async function copy(outcome: string): Promise<void> {
    await (await bar()).locator("#paste").click();
    await expect.poll(hint, { timeout: 8000 }).toBe(outcome);
  }
  const widths = [50, 60, 70, 80];
  for (const name of siteNames) {
    const site = await openSite(name);
    const replies = widths.map(() => site.reply({ text: "One\nTwo", held: true }));
    const asked = Promise.all(widths.map((width) => api.aiAsk(question(width))));
    for (const [index, { finish }] of replies.entries()) {
      await site.message(index);
      // Answered at once, although the next question waits.
      await copy("generating");
      finish();
      await site.idle();
      await copy("done");
    }
    expect(await asked).not.toContain(false);
    expect(site.received.map(({ images }) => widthsOf(images))).toEqual(widths.map((width) => [width]));
    expect(site.visits, name).toHaveLength(1);
    await site.idle();
  }
}, 360_000);

test("what is written into the chat page while questions wait stays there until it is sent", async () => {
  const { program, api, openSite, bar } = await startWithChat();
  const looks = program.timers(pollMs);
  const copy = async () => (await bar()).locator("#paste").click();
  for (const name of siteNames) {
    const site = await openSite(name);
    const writing = site.reply({ text: "One\nTwo", held: true });
    await api.aiAsk(question(50));
    const asked = Promise.all([60, 70].map((width) => api.aiAsk(question(width))));
    await site.write("Mine");
    writing.finish();
    await site.idle();
    await copy();
    for (let look = 0; look < 3; look++) {
      await looks.hold();
      await expect.poll(looks.due, { message: name }).toBe(1);
      await looks.release();
    }
    await site.say("Mine, too");
    for (const index of [1, 2]) {
      await site.message(index);
      await site.idle();
      await copy();
    }
    expect(await asked).toEqual([true, true]);
    await site.message(3);
    const received = site.received.map(({ text, images }) => [text, ...widthsOf(images)]);
    expect(received, name).toEqual([["Solve", 50], ["Mine, too"], ["Solve", 60], ["Solve", 70]]);
    await site.idle();
  }

  await program.timers(longestTurnMs).hurry();
  const site = await openSite("plain");
  const writing = site.reply({ text: "One\nTwo", held: true });
  await api.aiAsk(question(80));
  const asked = Promise.all([90, 100].map((width) => api.aiAsk(question(width))));
  await site.write("Mine");
  writing.finish();
  expect(await asked).toEqual([true, true]);
  expect(await (await bar()).locator("#hint").innerText()).toBe("sendNotReady");
  expect(await site.run(() => document.querySelector("textarea")?.value)).toBe("Mine");
  expect(widthsOf(site.received.at(-1)!.images)).toEqual([80]);
}, 360_000);

test("a question goes on waiting for a reply with which the page is too busy to answer", async () => {
  const { program, api, openSite } = await startWithChat();
  const site = await openSite("doubao");
  const writing = site.reply({ text: "One\nTwo", held: true });
  await api.aiAsk(question(50));
  const [looks, answers] = [program.timers(pollMs), program.timers(scriptMs)];
  await looks.hold();
  const asked = api.aiAsk(question(60));
  await expect.poll(looks.due).toBe(1);
  const busy = await site.hang();
  await answers.hold();
  await looks.release();
  await expect.poll(answers.due).toBe(1);
  await looks.hold();
  await answers.release();
  await expect.poll(looks.due).toBe(1);
  busy.recover();
  await looks.release();
  writing.finish();
  expect(await asked).toBe(true);
  expect(widthsOf((await site.message(1)).images)).toEqual([60]);
}, 360_000);

test("on the services' pages other things that can be stopped hold no question back", async () => {
  const { api, openSite } = await startWithChat();
  for (const name of ["doubao", "chatgpt"] as const) {
    const site = await openSite(name);
    await site.run(() => {
      document.querySelector("nav")!.innerHTML += '<button aria-label="Stop">Reading aloud</button>';
    });
    expect(await api.aiAsk(question(50))).toBe(true);
    expect(widthsOf((await site.message(0)).images), name).toEqual([50]);
  }
}, 360_000);

test("a reply can be copied until the next question goes out", async () => {
  const { api, openSite, bar } = await startWithChat();
  const hint = async () => (await bar()).locator("#hint").innerText();
  for (const name of ["doubao", "plain"] as const) {
    const site = await openSite(name);
    await api.aiAsk(question(50));
    await site.idle();
    await site.run(() => {
      window.uploadMs = 60_000;
    });
    const asked = api.aiAsk(question(60));
    await expect.poll(() => site.run(() => document.querySelectorAll(".previews img").length)).toBe(1);
    await (await bar()).locator("#paste").click();
    await expect.poll(hint, { message: name }).toBe("done");
    expect(site.received).toHaveLength(1);
    await site.run(() => window.finishUploads());
    expect(await asked).toBe(true);
    await site.message(1);
    await site.idle();
  }
}, 360_000);

test.runIf(process.platform === "linux")(
  "a question that has waited leaves the keyboard to somebody who is typing on the board",
  async () => {
    const screen = await startScreen(1600, 900);
    const { board, api, openSite } = await startWithChat({ screen: screen.name });
    const site = await openSite("plain");
    const { finish } = site.reply({ text: "One\nTwo", held: true });
    const asked = Promise.all([50, 60].map((width) => api.aiAsk(question(width))));
    await site.message(0);
    const hands = await useHands(board);
    await hands.press("more");
    await hands.press("text");
    await screen.act("search", "--onlyvisible", "--name", "^Quillet$", "windowactivate", "--sync");
    const field = board.locator("#page-text-edit");
    finish();
    let typed = "";
    while (site.received.length < 2) {
      typed += "ab";
      await screen.act("type", "ab");
      await expect.poll(() => field.inputValue()).toBe(typed);
    }
    await asked;
    expect(site.received.map(({ text, images }) => [text, ...widthsOf(images)])).toEqual([
      ["Solve", 50],
      ["Solve", 60],
    ]);
  },
  360_000,
);

test("a question that is given up is told, and takes no earlier one out of the page", async () => {
  const { program, api, openSite, choose, bar } = await startWithChat();
  const hint = async () => (await bar()).locator("#hint").innerText();
  const site = await openSite("plain");
  await program.timers(longestTurnMs).hurry();
  await site.run(() => addEventListener("keydown", (event) => event.stopPropagation(), true));
  // The first is left in the page, and the second waits in vain for that to be sent.
  await Promise.all([50, 60].map((width) => api.aiAsk(question(width))));
  expect(await hint()).toBe("sendNotReady");
  site.reply({ text: "One\nTwo", held: true });
  await site.run(() => document.querySelector<HTMLElement>(".buttons button")!.click());
  await site.message(0);
  expect(site.received.map(({ images }) => widthsOf(images))).toEqual([[50]]);
  expect(site.visits).toHaveLength(1);

  const asked = api.aiAsk(question(80));
  await expect.poll(hint).toBe("hint");
  await choose("doubao");
  expect(await asked).toBe(true);
  await expect.poll(hint).toBe("sendUnconfirmed");
}, 360_000);

test("a question that a long reply has kept out is told, and the next one still has its turn", async () => {
  const { program, api, openSite, bar } = await startWithChat();
  const site = await openSite("chatgpt");
  await program.timers(longestTurnMs).hurry();
  const writing = site.reply({ text: "One\nTwo", held: true });
  await api.aiAsk(question(50));
  const [late, next] = [60, 70].map((width) => api.aiAsk(question(width)));
  expect(await late).toBe(true);
  expect(await (await bar()).locator("#hint").innerText()).toBe("sendNotReady");
  writing.finish();
  expect(await next).toBe(true);
  await site.message(1);
  expect(site.received.map(({ images }) => widthsOf(images))).toEqual([[50], [70]]);
}, 360_000);

test("notes wait for a page that goes on writing after the ones before", async () => {
  const { program, api, sites, choose } = await startWithChat({ edition: "meeting" });
  const transcribe = () => api.aiTranscribe({ prompt: "Transcribe", pngs: [pngOf(50)] });
  const text = "[[start]]\n<p>Minutes</p>\n[[end]]\nIs there\nanything\nelse?";
  const looks = program.timers(pollMs);
  for (const name of siteNames) {
    await choose(name);
    const writing = sites[name].reply({ text, held: true });
    sites[name].reply({ text });
    expect(await transcribe(), name).toMatchObject({ ok: true });
    await looks.hold();
    const next = transcribe();
    await expect.poll(looks.due).toBe(1);
    await looks.release();
    writing.finish();
    expect(await next, name).toMatchObject({ ok: true });
  }
}, 360_000);
