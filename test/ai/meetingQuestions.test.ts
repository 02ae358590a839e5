import { join } from "node:path";
import jpeg from "jpeg-js";
import { expect, test } from "vitest";
import { pngOf, startWithChat, widthsOf } from "./aiProgram.ts";

const jpegOf = (width: number) =>
  jpeg.encode({ width, height: 40, data: Buffer.alloc(width * 160, 255) }).data.toString("base64");
const jpegWidth = (address: string) => jpeg.decode(Buffer.from(address.split(",")[1]!, "base64")).width;
const explain = {
  prompt: "Explain plainly",
  webPrompt: "Explain natively",
  prompts: ["Explain"],
  png: pngOf(60),
};

test("pages are transcribed and regions explained without the window ever being shown", async () => {
  const env = { NODE_OPTIONS: `--require ${JSON.stringify(join(import.meta.dirname, "pictureHost.cjs"))}` };
  const { api, sites, choose } = await startWithChat({ edition: "meeting", env });
  const { doubao, chatgpt, plain } = sites;
  expect(await api.aiTranscribe({ prompt: "Transcribe", pngs: ["no picture at all".repeat(3)] })).toEqual({
    ok: false,
  });
  expect(doubao.visits).toEqual([]);

  const notes = "Here:\n[[start]]\n<p>Minutes</p>\n[[end]]";
  const transcribe = () => api.aiTranscribe({ prompt: "Transcribe", pngs: [pngOf(50), jpegOf(70)] });
  doubao.reply({ text: notes });
  expect(await transcribe()).toMatchObject({ ok: true });
  // The second notes say the same, of the same pages.
  const writing = doubao.reply({ text: notes, held: true });
  const transcript = transcribe();
  const { text, images } = await doubao.message(1);
  expect([text, ...widthsOf(images)]).toEqual(["Transcribe", 50, 70]);
  // Neither a dialog nor another model brings the parked window up, or ends the wait.
  await api.aiSuspend();
  await api.aiResume();
  await choose("chatgpt");
  expect(await api.aiShown()).toBe(false);
  writing.finish();
  expect(await transcript).toEqual({
    ok: true,
    text: expect.stringContaining("[[start]]\n<p>Minutes</p>\n[[end]]"),
  });

  // A cancel ends the wait, and the next explain neither waits for the late reply nor gets it.
  const slow = chatgpt.reply({ text: "Late", held: true });
  const older = api.aiExplain(explain);
  await chatgpt.message(0);
  await api.aiExplainCancel();
  expect(await older).toEqual({ ok: false });

  for (const [name, prompt] of [
    ["chatgpt", explain.webPrompt],
    ["doubao", explain.webPrompt],
    ["plain", explain.prompt],
    ["loose", explain.prompt],
  ] as const) {
    const site = sites[name];
    await choose(name);
    // The second is out of the page's reach, so that the host has to fetch it.
    site.reply({
      text: "It is $x^2$",
      pictures: [site.picture(300, 200), "https://stand-in.byteimg.com/a.gif"],
    });
    const answer = await api.aiExplain(explain);
    expect(answer, name).toMatchObject({ ok: true, text: "It is x²" });
    expect(answer.ok && answer.images.map(jpegWidth), name).toEqual([300, 16]);
    expect(site.received.at(-1)?.text).toBe(prompt);
    expect(await api.aiShown()).toBe(false);
  }

  slow.finish();

  expect(await api.aiShowPage("file:///etc/passwd")).toBe(false);
  expect(await api.aiShowPage(`${plain.url}account`)).toBe(true);
  expect([plain.visits.at(-1)?.path, await api.aiShown()]).toEqual(["/account", true]);
}, 360_000);
