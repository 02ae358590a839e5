/*
 * Runs the collection against a fake host whose start requests stay open until a test answers
 * them, so that late and crossing answers can be played out. The tests turn or remove pages and
 * change the network address, then compare the log of host calls with what the collection says is
 * due.
 */
import { expect, test } from "vitest";
import type { LinkResult } from "../../../../shared/phone.ts";
import { createDocument, createPage } from "../../document/pages.ts";
import { createSignCollection } from "./collection.ts";

/**
 * A timer fires only after the promise callbacks already queued, and those that they queue, have
 * run.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** On the local network, with a host that answers each start when the test says. */
function setUp() {
  const doc = createDocument();
  doc.pages.push(createPage());
  const network: { address: string | null } = { address: "10.0.0.1" };
  const log: string[] = [];
  const waiting: ((result: LinkResult) => void)[] = [];
  const collection = createSignCollection({
    api: {
      shareProbe: async () => (network.address ? null : "offline"),
      lanAddress: async () => network.address,
      signStart: () => new Promise((resolve) => waiting.push(resolve)),
      signStop: async () => void log.push("stop"),
    },
    doc,
    mode: () => "lan",
    showWait: () => log.push("wait"),
    hideWait() {},
    paintLink: async (url) => void log.push(url),
    failed: () => log.push("failed"),
    // Calls back into the collection, which must therefore have its state in order before it
    // reports a change.
    changed: () => collection.followPages(),
  });
  async function answer(which = 0): Promise<void> {
    await settled();
    // The answered request leaves the list, so the later ones move down by one. The address is
    // read now, not when the start was made.
    waiting.splice(which, 1)[0]!({ ok: true, url: `http://${network.address}/` });
    await settled();
  }
  function turnTo(index: number): void {
    doc.pageIndex = index;
    collection.followPages();
  }
  return { doc, network, log, collection, answer, turnTo };
}

test("the late answer to a start that was given up doesn't end the next one", async () => {
  const { log, collection, answer } = setUp();
  void collection.start();
  // Ignored while the first start runs, hence a single "wait" before the "stop".
  void collection.start();
  await settled();
  collection.stop();
  void collection.start();
  // The second start is answered before the first, whose answer then finds its run void and
  // neither paints nor stops anything.
  await answer(1);
  await answer(0);
  expect(log).toEqual(["wait", "stop", "wait", "http://10.0.0.1/"]);
  expect(collection.codeIsDue()).toBe(true);
});

test("back on the sign page the code waits for the address: the same shows it, another renews it, none fails", async () => {
  const { network, log, collection, answer, turnTo } = setUp();
  void collection.start();
  await answer();
  async function comeBackAt(address: string | null): Promise<void> {
    log.length = 0;
    turnTo(1);
    network.address = address;
    turnTo(0);
    // Checked before the address can have arrived: until then the code may lead nowhere.
    expect(collection.codeIsDue()).toBe(false);
    await settled();
  }
  await comeBackAt("10.0.0.1");
  expect([log, collection.codeIsDue()]).toEqual([[], true]);
  await comeBackAt("10.0.0.2");
  await answer();
  expect([log, collection.codeIsDue()]).toEqual([["stop", "wait", "http://10.0.0.2/"], true]);
  await comeBackAt(null);
  // The renewal is refused as offline before any "wait" is shown. Stops are filtered out since
  // both the old link and the failed start cause one.
  expect([log.filter((entry) => entry !== "stop"), collection.signPage()]).toEqual([["failed"], undefined]);
});

test("the collection ends with its page", async () => {
  const { doc, log, collection, answer } = setUp();
  void collection.start();
  await answer();
  doc.pages.shift();
  collection.followPages();
  expect([log.at(-1), collection.signPage()]).toEqual(["stop", undefined]);
});
