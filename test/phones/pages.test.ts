import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { settleMs } from "../../src/phone-pages/viewer/viewer.ts";
import { setLanguage } from "../../src/renderer/src/language.ts";
import { signPageCopy, uploadCopy, viewerCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import { languageCodes } from "../../src/shared/languages.ts";
import { type LivePacket, packetText } from "../../src/shared/phone.ts";
import { type Phone, type Phones, sideways, startPhones, upright } from "./phone.ts";
import { startServices } from "./services.ts";
import { blackPng, linkOf } from "./wire.ts";

let phones: Phones;
beforeAll(async () => {
  phones = await startPhones();
});
afterAll(() => phones.close());

const line = (y: number, c: string): LivePacket => ({
  t: "stroke",
  c,
  wN: 0.05,
  p: [
    [0.1, y],
    [0.9, y],
  ],
});

/** The colour of a viewer's ink at a place on the paper; none where there is no ink. */
const inkAt = ({ page }: Phone, ...place: [x: number, y: number]) =>
  page.evaluate(([x, y]) => {
    const paper = document.getElementById("paper")!;
    const at = [paper.offsetLeft + x * paper.offsetWidth, paper.offsetTop + y * paper.offsetHeight];
    const surface = document.querySelector("canvas")!.getContext("2d")!;
    const [red, green, blue, alpha] = surface.getImageData(at[0]! * 2, at[1]! * 2, 1, 1).data;
    return alpha ? `${red} ${green} ${blue}` : "none";
  }, place);

/** A phone's first frame brings a resize, and the layout that follows it resets the status line and the eraser. */
async function openViewer(link: string, viewport = upright): Promise<Phone> {
  const phone = await phones.open(link, viewport);
  await phone.page.evaluate(async (ms) => {
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    // Timers of one length keep their order.
    await new Promise((resolve) => setTimeout(resolve, ms));
  }, settleMs);
  return phone;
}

describe.each(["lan", "cloud"] as const)("by %s", (mode) => {
  test("two viewers show the same drawing, though one comes late", async () => {
    const { start, stop, live, relay, told } = await startServices();
    const publish = (...packets: LivePacket[]) => {
      for (const packet of packets) live.publish(packetText(packet));
    };
    const link = linkOf(await start.live(mode));
    const early = await openViewer(link);
    await expect.poll(() => early.text("status")).toBe(viewerCopy().connected);
    publish({ t: "style", canvasBg: "#D4E6E8", pen: "#0000FF", ar: 16 / 9 }, line(0.2, "#FF0000"));
    await expect.poll(() => inkAt(early, 0.5, 0.2)).toBe("255 0 0");
    const paper = (await early.page.locator("#paper").boundingBox())!;
    expect(paper.height / paper.width).toBeCloseTo(16 / 9, 1);

    publish({ t: "snapBegin" }, line(0.5, ""), { t: "stroke", wN: 0.05, p: [[0.5, 0.7]] });
    publish({
      t: "stroke",
      c: "#00FF00",
      wN: 1e308,
      p: [
        [1e308, -1e308],
        [-1e308, 1e308],
      ],
    });
    live.publish('{"t":"stroke","p":7}');
    live.publish("{");
    await expect.poll(() => early.text("status")).toBe(viewerCopy().parseFail);
    const column = (phone: Phone) => Promise.all([0.2, 0.5, 0.7].map((y) => inkAt(phone, 0.5, y)));
    expect(await column(early)).toEqual(["255 0 0", "none", "none"]);
    publish({ t: "snapEnd" });
    await expect.poll(() => column(early)).toEqual(["none", "0 0 255", "0 0 255"]);

    if (mode === "cloud") {
      relay.dropHub();
      await expect.poll(() => [relay.count("hub JoinHost"), relay.count("hub JoinViewer")]).toEqual([2, 2]);
    }
    const late = await phones.open(link);
    publish(line(0.9, "#FF0000"));
    for (const phone of [early, late]) await expect.poll(() => inkAt(phone, 0.5, 0.9)).toBe("255 0 0");
    expect((await late.drawing()) === (await early.drawing())).toBe(true);
    await expect.poll(() => told.viewers.at(-1)).toBe(2);

    await late.page.setViewportSize(sideways);
    await expect
      .poll(async () => (await late.page.locator("#paper").boundingBox())?.height)
      .toBe(sideways.height - 52);
    expect(await column(late)).toEqual(["none", "0 0 255", "0 0 255"]);
    await stop.live();
    for (const phone of [early, late]) await expect.poll(() => phone.shows("ended")).toBe(true);
    expect([...early.errors, ...late.errors]).toEqual([]);
  });

  test("a signature from an upright phone arrives upright, outlasts a reload, and can be withdrawn", async () => {
    const { start, stop, told } = await startServices();
    const texts = signPageCopy();
    const phone = await phones.open(linkOf(await start.sign(mode)), upright);
    const says = (words: string) => expect.poll(() => phone.text("status")).toBe(words);
    await phone.sign([[90, 90]]);
    await phone.tap("submit");
    await says(texts.needInk);

    await phone.sign([
      [100, 40],
      [100, 200],
      [300, 200],
    ]);
    await phone.tap("submit");
    await says(texts.success);
    await expect.poll(() => told.inks.length).toBe(1);
    const [stroke, ...others] = told.inks[0]!.strokes;
    expect([stroke?.[0], stroke?.at(-1), others]).toEqual([{ x: 100, y: 40 }, { x: 300, y: 200 }, []]);

    await phone.page.reload();
    await says(texts.already);
    expect(await phone.page.locator("#submit").isDisabled()).toBe(true);
    await phone.tap("resign");
    await says(texts.resignOk);
    await expect
      .poll(() => told.inks[1])
      .toEqual({ clientId: told.inks[0]!.clientId, revoke: true, strokes: [] });

    await phone.sign([
      [100, 40],
      [370, 40],
    ]);
    await phone.page.setViewportSize({ width: 390, height: 300 });
    await expect.poll(() => phone.page.locator("#ink").evaluate((ink) => ink.clientWidth)).toBe(370);
    await phone.tap("submit");
    await expect.poll(() => told.inks[2]?.strokes[0]?.at(-1)?.x).toBe(185);

    await stop.sign();
    await phone.tap("resign");
    await expect.poll(() => phone.shows("expired")).toBe(true);
    expect(phone.errors).toEqual([]);
  });
});

test("a board's own contacts write and erase, and the link is copied without a clipboard interface", async () => {
  const { start, live } = await startServices();
  const phone = await openViewer(linkOf(await start.live()), sideways);
  const publish = (packet: LivePacket) => live.publish(packetText(packet));
  const contact = (pressed: number, x: number, y: number, size: number) =>
    publish({ t: "hidf", d: 0, c: "#FF0000", pts: [[1, pressed, x, y, size, 0]] });
  publish({ t: "style", ar: 2, mmW: 1650.4, mmH: 928.6, eTh: 1000 });
  await expect
    .poll(() => phone.text("status"))
    .toBe("Connected · about 1650×929 mm · eraser ≥ 1000 · 0 frames");
  contact(1, 0.1, 0.5, 999);
  contact(0, 0.9, 0.5, 0);
  contact(1, 0.5, 0.1, 2000);
  await expect.poll(() => phone.shows("eraser")).toBe(true);
  contact(0, 0.5, 0.9, 0);
  await expect.poll(() => phone.shows("eraser")).toBe(false);
  expect([await inkAt(phone, 0.3, 0.5), await inkAt(phone, 0.5, 0.5)]).toEqual(["255 0 0", "none"]);

  await phone.page.evaluate(() => {
    Object.defineProperty(navigator, "clipboard", { value: undefined });
    document.addEventListener("copy", ({ target }) => {
      document.title = (target as HTMLTextAreaElement).value;
    });
  });
  await phone.tap("copy");
  await expect.poll(() => phone.page.title()).toBe(phone.page.url());
});

test("a viewer comes back by itself when its connection has broken without a word, and only then", async () => {
  const { start, told } = await startServices();
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const { page } = await phones.open(linkOf(await start.live()));
  await page.addInitScript(() => {
    const { EventSource } = window;
    Reflect.set(window, "beats", 0);
    window.EventSource = class extends EventSource {
      constructor(url: string | URL) {
        super(url);
        this.addEventListener("alive", () => Reflect.set(window, "beats", Reflect.get(window, "beats") + 1));
      }
    };
  });
  await page.clock.install();
  await page.reload();
  const status = page.locator("#status");
  const says = (words: string) => expect.poll(() => status.innerText()).toBe(words);
  await says(viewerCopy().connected);
  await expect.poll(() => told.viewers.at(-1)).toBe(1);
  const count = told.viewers.length;

  for (let beat = 1; beat <= 3; beat++) {
    vi.advanceTimersByTime(15_000);
    await expect.poll(() => page.evaluate(() => Reflect.get(window, "beats"))).toBe(beat);
    await page.clock.fastForward(30_000);
  }
  expect(told.viewers).toHaveLength(count);

  // A browser may give up while the phone has no network.
  await page.route("**/v/*", (route) => route.abort());
  await page.route("**/events", (route) => route.fulfill({ status: 503 }));
  await page.clock.fastForward(35_000);
  await says(viewerCopy().reconnecting);
  await page.unrouteAll();
  await page.clock.fastForward(35_000);
  await says(viewerCopy().connected);
  await page.route("**/v/**", (route) => route.fulfill({ status: 404 }));
  await page.clock.fastForward(35_000);
  await page.locator("#ended").waitFor();
});

test("every language's words find room on a narrow phone", async () => {
  const { start } = await startServices();
  const narrow = { width: 360, height: 640 };
  const viewer = await openViewer(linkOf(await start.live()), narrow);
  const pad = await phones.open(linkOf(await start.sign()), narrow);
  /** How far the status, with each of these words, runs over what it must stay clear of. */
  const overrun = ({ page }: Phone, words: string[], edge: string, copy = "") =>
    page.evaluate(
      ([words, edge, copy]) => {
        const status = document.getElementById("status")!;
        const button = document.getElementById("copy");
        if (button) button.textContent = copy;
        // The pad is turned on an upright phone, so what counts is the layout's own measure.
        const limit = document.querySelector<HTMLElement>(edge)!;
        return words.filter((each) => {
          status.textContent = each;
          // A line's letters may be taller than the line.
          const cut =
            status.scrollHeight > status.clientHeight + 4 || status.scrollWidth > status.clientWidth;
          return cut || (limit.id === "line" && status.offsetTop < limit.offsetTop + limit.offsetHeight);
        });
      },
      [words, edge, copy] as const,
    );
  const found: string[] = [];
  for (const code of languageCodes) {
    await setLanguage(code);
    const { copy, style, connecting, connected, missing, parseFail, reconnecting, copied, copyFail } =
      viewerCopy();
    const filled = style
      .replace("{0}", "1650")
      .replace("{1}", "929")
      .replace("{2}", "1000")
      .replace("{3}", "48000");
    const said = [filled, connecting, connected, missing, parseFail, reconnecting, copied, copyFail];
    found.push(...(await overrun(viewer, said, "#area", copy)).map((words) => `${code}: ${words}`));
    const { needInk, wait, success, already, resignOk, fail, err, expired } = signPageCopy();
    const answers = [needInk, wait, success, already, resignOk, fail, err, expired];
    found.push(...(await overrun(pad, answers, "#line")).map((words) => `${code}: ${words}`));
  }
  await setLanguage("en");
  expect(found).toEqual([]);
});

test("the relay's pages say so when their session is missing, and the pad survives a failure", async () => {
  const { start, relay } = await startServices();
  const viewer = await phones.open(linkOf(await start.live("cloud")).replace(/\?.*/, ""));
  expect(await viewer.text("status")).toBe(viewerCopy().missing);
  const link = linkOf(await start.sign("cloud"));
  const pad = await phones.open(link);
  relay.trouble["POST /sign-sessions/{sid}/ink"] = "drop";
  await pad.sign([
    [100, 40],
    [200, 40],
  ]);
  await pad.tap("submit");
  await expect.poll(() => pad.text("status")).toBe(signPageCopy().fail);
  expect(await pad.page.locator("#submit").isEnabled()).toBe(true);
  await pad.page.goto(link.replace("session=", "session=gone"));
  await expect.poll(() => pad.shows("expired")).toBe(true);
});

test("the upload page sends in batches, tells of failures, and expires; its texts are only texts", async () => {
  const { upload, told, stop } = await startServices();
  const copy = { ...uploadCopy(), heading: '<b>$& "__HINT__"', needText: "</script><!--$'" };
  const link = await upload.startUpload(copy, (item) => {
    told.items.push(item);
    if ("id" in item) upload.settleUpload(item.id, true);
  });
  const phone = await phones.open(linkOf(link));
  expect(await phone.page.locator("h2").first().innerText()).toBe(copy.heading);
  await phone.tap("send-text");
  expect(await phone.text("text-status")).toBe(copy.needText);

  const photo = { name: "a.png", mimeType: "image/png", buffer: blackPng(4, 4) };
  const broken = { ...photo, buffer: Buffer.alloc(20) };
  for (const [files, words] of [
    [Array(12).fill(photo), "Uploaded 10 images"],
    [[{ ...photo, mimeType: "text/plain" }], copy.needImage],
    [[broken], `Upload failed (400) ${copy.errInvalidImage}`],
    [[broken, photo, photo], "Uploaded 2, failed 1"],
  ] as const) {
    await phone.choose("album", ...files);
    await expect.poll(() => phone.text("image-status")).toBe(words);
  }
  expect(told.items).toHaveLength(12);

  await phone.page.clock.install();
  await phone.page.reload();
  await stop.upload();
  await phone.page.route("**", (route) => route.abort());
  await phone.choose("files", photo);
  await expect.poll(() => phone.text("file-status")).toBe(copy.failNetwork);
  await phone.page.clock.fastForward(300_000);
  expect([await phone.shows("expired"), await phone.shows("main")]).toEqual([true, false]);
});
