import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { primaryLanIpv4 } from "../../src/main/phones/lanAddress.ts";
import { type Phone, type Phones, scan, sideways, startPhones } from "../phones/phone.ts";
import { type Relay, startRelay } from "../phones/relay.ts";
import { isDead } from "../phones/wire.ts";
import { stopClock } from "../support/clock.ts";
import { useHands } from "../support/hands.ts";
import { joinMeeting, keys, type Meeting, type Place, startMeeting } from "./meeting.ts";

// One meeting with phones in the room; each test goes on where the last one ended.

let meeting: Meeting;
let phones: Phones;
let relay: Relay;
beforeAll(async () => {
  [phones, relay] = await Promise.all([startPhones(), startRelay()]);
  const config = { Language: "en", ShareMode: "cloud", CloudShareBaseUrl: relay.url };
  meeting = await startMeeting([{ position: 5 }], {
    prepare: ({ userData }) => writeFileSync(join(userData, "config.json"), JSON.stringify(config)),
  });
}, 120_000);
afterAll(() => Promise.all([meeting.program.stop(), phones.close(), relay.close()]));

const story = 180_000;
/** Of the canvas, which begins under the toolbar. */
const [ruleTop, toolbar] = [890, 46];

const part = (id: string) => meeting.page.locator(`#${id}`);
const gone = (id: string) => part(id).waitFor({ state: "hidden" });
const area = async (...box: number[]) => Math.round((await meeting.ink(...box)).area);

async function mouse(from: Place, to: Place): Promise<void> {
  await meeting.page.mouse.move(...from);
  await meeting.page.mouse.down();
  await meeting.page.mouse.move(...to, { steps: 4 });
  await meeting.page.mouse.up();
}

/** Where a viewer's screen has ink along the paper's width, as "from-to" in tenths. */
const seenOn = ({ page }: Phone) =>
  page.locator("#ink").evaluate((canvas: HTMLCanvasElement) => {
    const paper = document.querySelector<HTMLElement>("#paper")!;
    const { data, width } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    const inked = new Array<boolean>(width).fill(false);
    for (let at = 0; at < data.length / 4; at++) if (data[4 * at + 3]! > 0) inked[at % width] = true;
    const tenth = (x: number) =>
      Math.round((10 * ((x * canvas.offsetWidth) / width - paper.offsetLeft)) / paper.offsetWidth);
    return inked.flatMap((on, x) =>
      on && !inked[x - 1] ? `${tenth(x)}-${tenth(inked.indexOf(false, x))}` : [],
    );
  });

/** The left and right end of what stands in the bottom row of slots. */
async function signed(): Promise<number[]> {
  const { left, right } = await meeting.ink(0, ruleTop + 36);
  return right < 0 ? [] : [left, right];
}
const standBetween = (left: number, right: number) =>
  expect.poll(signed).toEqual([left, right].map((x) => expect.closeTo(x, -0.9)));

async function signs(link: string): Promise<Phone> {
  const phone = await phones.open(link);
  await phone.sign([
    [40, 100],
    [200, 140],
    [440, 100],
  ]);
  await phone.tap("submit");
  return phone;
}

test("a start that is given up says nothing, one that fails says so, and neither leaves anything on", async () => {
  const { page } = meeting;
  for (const name of ["live", "sign"]) {
    const route = `POST /${name}-sessions`;
    relay.trouble[route] = "stall";
    await meeting.press(name);
    await expect.poll(() => relay.count(route)).toBe(1);
    await meeting.press(name);
    await page.keyboard.press("Escape");
    await gone(`${name}-wait`);
    await gone("live-badge");

    relay.trouble[route] = 500;
    await meeting.press(name);
    await page.getByText("Could not start.").waitFor();
    expect(relay.count(route)).toBe(2);
    await page.click("[data-choice=ok]");
    relay.trouble[route] = undefined;
  }
  const left = page.locator(
    "#live-badge, #live-card, #sign-qr, #sign-rule, .wait-layer, .on, #prompt-backdrop",
  );
  await expect.poll(() => left.filter({ visible: true }).count()).toBe(0);
});

test("of two wait cards Escape cancels the one on top", async () => {
  const { page } = meeting;
  const onTop = () =>
    page.evaluate(
      () => document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest(".wait-layer")?.id,
    );
  for (const names of [
    ["live", "sign"],
    ["sign", "live"],
  ]) {
    for (const name of names) {
      const route = `POST /${name}-sessions`;
      const asked = relay.count(route);
      relay.trouble[route] = "stall";
      await meeting.press(name);
      await expect.poll(() => relay.count(route)).toBe(asked + 1);
      relay.trouble[route] = undefined;
    }
    for (const name of names.toReversed()) {
      expect(await onTop()).toBe(`${name}-wait`);
      await page.keyboard.press("Escape");
      await gone(`${name}-wait`);
    }
    await gone("live-badge");
  }
});

test(
  "a phone follows writing, erasing and page turns, is counted, and is told of the end",
  async () => {
    const { page, boards } = meeting;
    await meeting.write(0, [0.2, 0.5], [0.6, 0.5]);
    await meeting.press("live");
    const link = await scan(part("live-qr-code"));
    expect(link).toMatch(/[?&]lang=en$/);
    expect(await part("live-card").innerText()).toMatch(/Same screen - Internet\s+Waiting for a scan/);
    const phone = await phones.open(link, sideways);
    const sees = (...stretches: string[]) => expect.poll(() => seenOn(phone)).toEqual(stretches);
    await sees("2-6");
    await page.getByText("1 person is watching").waitFor();
    expect(await part("live-badge").innerText()).toBe("Same screen · 1");

    await mouse([900, 450], [0, 450]);
    await page.keyboard.press("Escape");
    await gone("live-card");
    await meeting.write(0, [0.7, 0.9], [0.8, 0.9]);
    await sees("2-6", "7-8");

    // Meanwhile the board has no network, and the phone has.
    const search = "POST /hubs/stroke/negotiate";
    const asked = relay.count(search);
    relay.trouble[search] = "drop";
    for (const { host } of relay.sessions.values()) host?.terminate();
    await meeting.wipe(0, [0.4, 0.4], [0.4, 0.6]);
    await expect.poll(() => relay.count(search)).toBeGreaterThan(asked + 1);
    relay.trouble[search] = undefined;
    await sees("2-4", "4-6", "7-8");
    await meeting.press("new-page");
    await boards.press(0, keys.next);
    await sees();
    await boards.press(0, keys.prev);
    await sees("2-4", "4-6", "7-8");

    await part("live-badge").click();
    expect((await part("live-card").boundingBox())?.x).toBe(0);
    await part("live-stop").click();
    await expect.poll(() => phone.shows("ended")).toBe(true);
    await gone("live-badge");
    expect(phone.errors).toEqual([]);
    await phone.page.close();
  },
  story,
);

test(
  "phones sign under the rule and withdraw, also while somebody edits, whose Undo takes only the stroke",
  async () => {
    const { page, boards } = meeting;
    const tool = (name: string) => page.locator(`[data-tool=${name}]`);
    await boards.press(0, keys.next);
    await meeting.write(0, [0.1, 0.1], [0.1, 0.99]);
    await expect.poll(async () => (await meeting.ink()).bottom).toBeGreaterThan(1000);
    await meeting.press("sign");
    const link = await scan(part("sign-qr-code"));
    expect(await part("sign-rule").boundingBox()).toMatchObject({ x: 236, y: toolbar + ruleTop });
    const first = await signs(link);
    await part("sign-toast").waitFor();
    const second = await signs(link);
    await standBetween(742, 1178);
    expect((await meeting.ink(0, 0, 700)).bottom).toBeLessThan(ruleTop);

    await meeting.press("edit");
    const both = await area(0, ruleTop);
    await tool("eraser").click();
    await page.mouse.click(1500, 300);
    await mouse([600, 1016], [1300, 1016]);
    expect([await area(0, ruleTop), await tool("undo").isEnabled()]).toEqual([both, false]);

    await tool("pen").click();
    await mouse([1200, 300], [1400, 300]);
    await first.tap("resign");
    await standBetween(858, 1062);
    const third = await signs(link);
    await standBetween(742, 1178);
    expect(await area(1100, 0, 400, 400)).toBeGreaterThan(0);
    await tool("undo").click();
    await expect.poll(() => area(1100, 0, 400, 400)).toBe(0);
    await standBetween(742, 1178);
    expect(await tool("undo").isEnabled()).toBe(false);
    await tool("done").click();

    await boards.press(0, keys.prev);
    await gone("sign-qr");
    await gone("sign-rule");
    await first.sign([
      [40, 100],
      [440, 140],
    ]);
    await first.tap("submit");
    await expect.poll(() => first.text("status")).toBe("Submitted");
    await boards.press(0, keys.next);
    await standBetween(626, 1294);
    await part("sign-qr").waitFor();
    for (const phone of [first, second, third]) await phone.page.close();
  },
  story,
);

test("the mouse moves a signature within the band and deletes one; a finger does neither", async () => {
  const { page } = meeting;
  const hands = await useHands(page);
  await hands.touch([
    [1200, 1016],
    [1500, 1016],
  ]);
  await mouse([700, 1016], [0, 500]);
  await standBetween(236, 1294);
  expect([await area(0, ruleTop, 1920, 40), await part("sign-delete").isVisible()]).toEqual([0, false]);

  await mouse([1800, 950], [1800, 400]);
  await expect.poll(async () => (await part("sign-rule").boundingBox())?.x).toBe(28);
  await mouse([960, 1016], [968, 1016]);
  await part("sign-delete").click();
  await standBetween(742, 1178);

  relay.endSession([...relay.sessions.keys()][0]!);
  await gone("sign-qr");
  expect((await part("sign-rule").boundingBox())?.x).toBe(236);
});

test("the sign card stands above the share card, also when another language makes that taller", async () => {
  const { page } = meeting;
  async function speak(code: string): Promise<void> {
    await meeting.press("settings");
    await page.click(".lang-picker-trigger");
    await page.click(`[data-code=${code}]`);
    await page.click("#sheet .primary");
    await page.locator(`html[lang^=${code}]`).waitFor();
  }
  async function cards() {
    const [sign, share] = [(await part("sign-qr").boundingBox())!, (await part("share-qr").boundingBox())!];
    return { gap: Math.round(share.y - sign.y - sign.height), height: share.height };
  }
  for (const name of ["sign", "share"]) {
    await meeting.press(name);
    await part(`${name}-qr`).waitFor();
  }
  const english = await cards();
  await speak("ru");
  const russian = await cards();
  expect([english.gap, russian.gap, russian.height > english.height]).toEqual([12, 12, true]);
  await speak("en");
  for (const name of ["sign", "share"]) await part(`${name}-close`).click();
});

test.runIf(primaryLanIpv4())(
  "on the local network a viewer sees a signature come, and the ink gets its room back when it goes",
  async () => {
    const { page, boards } = meeting;
    await meeting.press("settings");
    await page.getByText("LAN service").click();
    await page.getByRole("button", { name: "OK" }).click();
    await gone("sheet");
    // Or the page that is turned to may be painted over some frames.
    await stopClock(page);
    await boards.press(0, keys.prev);
    await expect.poll(meeting.status).toContain("[1/2]");
    const before = await meeting.ink();

    await meeting.press("live");
    await page.getByText("Same screen - LAN").waitFor();
    const viewer = await phones.open(await scan(part("live-qr-code")), sideways);
    await page.getByText("1 person is watching").waitFor();
    await meeting.press("sign");
    const link = await scan(part("sign-qr-code"));
    const shrunk = ["3-4", "4-6", "7-7"];
    const seen = () => seenOn(viewer);
    await expect.poll(seen).toEqual(shrunk);
    await boards.press(0, keys.next);
    await gone("sign-qr");
    await expect.poll(seen).not.toEqual(shrunk);
    await boards.press(0, keys.prev);
    expect(await scan(part("sign-qr-code"))).toBe(link);
    await expect.poll(seen).toEqual(shrunk);
    const unsigned = await viewer.drawing();
    const signer = await signs(link);
    await standBetween(858, 1062);
    await expect.poll(viewer.drawing).not.toBe(unsigned);
    await signer.tap("resign");
    await expect.poll(viewer.drawing).toBe(unsigned);

    await part("sign-close").click();
    await gone("sign-rule");
    await expect.poll(meeting.ink).toEqual({ ...before, area: expect.closeTo(before.area, -2) });
    await expect.poll(() => isDead(link)).toBe(true);
    await viewer.page.close();
    await page.getByText("Waiting for a scan").waitFor();
    await boards.press(0, keys.next);
  },
  story,
);

test(
  "on a smaller display the signed page comes back with its ink above the rule and its signatures under it; a crash ends its links",
  async () => {
    await expect.poll(meeting.status).toContain("[2/2]");
    await meeting.press("exit").catch(() => {});
    await meeting.program.exited;
    meeting = await joinMeeting(await meeting.program.startAgain({ display: { width: 1366, height: 768 } }));
    await meeting.page.click("[data-choice=yes]");
    await part("sign-rule").waitFor();
    const rule = (await part("sign-rule").boundingBox())!.y - toolbar;
    // The stroke ended at 99 % of the pane, which ends at the rule.
    await expect.poll(async () => (await meeting.ink(0, 0, 450)).bottom / rule).toBeCloseTo(0.985, 1.5);
    const { top, bottom, left, right } = await meeting.ink(450);
    expect([top > rule + 40, bottom < rule + 120]).toEqual([true, true]);
    expect((left + right) / 2).toBeCloseTo(683, -0.7);

    const { page } = meeting;
    await meeting.press("live");
    const viewer = await phones.open(await scan(part("live-qr-code")), sideways);
    await page.getByText("1 person is watching").waitFor();
    await meeting.press("sign");
    const signer = await phones.open(await scan(part("sign-qr-code")));

    const protocol = await page.context().newCDPSession(page);
    protocol.send("Page.crash").catch(() => {});
    await page.waitForEvent("crash");
    await expect.poll(() => viewer.shows("ended")).toBe(true);
    await signer.sign([
      [40, 100],
      [440, 140],
    ]);
    await signer.tap("submit");
    await expect.poll(() => signer.text("status")).toBe("Link expired. Scan again.");
    const asked = { expression: "document.querySelector('#prompt-backdrop h2')?.textContent" };
    await expect
      .poll(async () => (await protocol.send("Runtime.evaluate", asked)).result.value)
      .toBe("Restore last session");
  },
  story,
);
