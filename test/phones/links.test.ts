/*
 * Starts the services that phones reach by a link and speaks to them over the network as phones
 * would, on the local network and through a relay. For each test startServices gives the start and
 * stop calls, the surroundings in places, the relay, and told, which gathers what the board hears.
 * Faults are set in relay.trouble by route, ahead of the request that they should meet. Many tests
 * stop or restart a service in the middle of something, so they first poll until that point is
 * reached.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { maxConnections } from "../../src/main/phones/crowd.ts";
import { maxSignersOfOne } from "../../src/main/phones/sign.ts";
import { pdf, startServices } from "./services.ts";
import { connectTo, exchange, isDead, linkOf, statusOf, watch } from "./wire.ts";

const refusal = (reason: string) => ({ ok: false, reason });
/**
 * Stays pending for good, like a question that nobody answers.
 */
const never = () => new Promise<void>(() => {});

describe.each(["share", "live", "sign", "upload"] as const)(
  "a link for %s on the local network",
  (service) => {
    test("needs an address, and dies with a stop although a phone holds a connection", async () => {
      const { start, stop, places } = await startServices();
      const link = linkOf(await start[service]());
      expect(await statusOf(link)).toBe(200);
      // Other digits of the same shape must look like a page that doesn't exist.
      expect(await statusOf(link.replace(/\/[0-9a-f]{16}/, "/0123456789abcdef"))).toBe(404);
      // This connection stays open, so a stop that waited for its phones to hang up would never
      // finish.
      await connectTo(link);
      await stop[service]();
      expect(await isDead(link)).toBe(true);
      // The address is looked up at each start, so the change counts for the next one.
      places.lan.address = () => null;
      expect(await start[service]()).toEqual(refusal("offline"));
    });

    test("is given up when a stop or another start overtakes it, also while the firewall asks", async () => {
      const { start, stop, places } = await startServices();
      // Of two starts in the same turn the later one wins, and the earlier one gets a refusal
      // instead of a link that is already dead.
      const [first, second] = await Promise.all([start[service](), start[service]()]);
      expect(first).toEqual(refusal("lan"));
      expect(await statusOf(linkOf(second))).toBe(200);
      await stop[service]();

      let asked = false;
      places.lan.ensureFirewall = () => {
        asked = true;
        return never();
      };
      const waiting = start[service]();
      // Without this wait the stop could come before the start has reached the firewall, and the
      // case would go untested.
      await expect.poll(() => asked).toBe(true);
      await stop[service]();
      // The firewall's answer is still pending, so nothing but the stop can have settled this
      // start.
      expect(await waiting).toEqual(refusal("lan"));
    });
  },
);

test.each(["live", "sign", "upload"] as const)(
  "the source of the page for %s has no remarks",
  async (service) => {
    const response = await fetch(linkOf(await (await startServices()).start[service]()));
    expect(await response.text()).not.toMatch(/<!--|\/\*[^"]*\*\/|^\s*\/\//m);
  },
);

describe("sharing", () => {
  test("only GET and HEAD of the link get the PDF", async () => {
    const link = linkOf(await (await startServices()).start.share());
    const { pathname } = new URL(link);
    // Replies are compared byte for byte, so the order of the headers counts too.
    const head = `HTTP/1.1 200 OK\r\nContent-Type: application/pdf\r\nContent-Length: ${pdf.length}\r\nContent-Disposition: attachment; filename="20260307-0905.pdf"\r\nConnection: close\r\n\r\n`;
    const missing = "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n";
    // A query is ignored, and a long header does no harm, even without a version in the request
    // line. The method must be in capitals. 8193 characters without a line end get no reply at
    // all.
    for (const [request, reply] of [
      [`GET ${pathname}?from=camera HTTP/1.1\r\n\r\n`, head + pdf],
      [`HEAD ${pathname}\r\nX: ${"x".repeat(9000)}\r\n\r\n`, head],
      [`get ${pathname} HTTP/1.1\r\n\r\n`, missing],
      [`POST ${pathname} HTTP/1.1\r\n\r\n`, missing],
      ["?\r\n\r\n", missing],
      ["x".repeat(8193), ""],
    ] as const) {
      expect(await exchange(link, request)).toBe(reply);
    }
  });

  test("through the relay each failure has its reason, and no PDF ends the share before", async () => {
    const { start, stop, share, relay, places } = await startServices({ pascalCase: true });
    const before = linkOf(await start.share());
    // The refused start has still ended the share before it, as the next line shows.
    expect(await share.startShare(new Uint8Array(), "a.pdf", "lan")).toEqual(refusal("empty"));
    expect(await isDead(before)).toBe(true);

    // Only My is left of the name, and the ending is added. A quote or a line break in it could
    // end a header early.
    expect(await share.startShare(pdf, 'My 板"\r\n', "cloud")).toEqual({
      ok: true,
      url: `${relay.url}/download?file=0`,
    });
    expect(relay.files[0]).toMatchObject({ name: "My.pdf", type: "application/pdf", size: pdf.length });
    // A bare 200 is a fault as well: without the relay's proper answer there is no link to give.
    for (const fault of [500, 200, "drop"] as const) {
      relay.trouble["POST /share"] = fault;
      expect(await start.share("cloud")).toEqual(refusal("upload"));
    }
    relay.trouble["POST /share"] = "stall";
    const stalled = start.share("cloud");
    // One good upload and three failed ones came before, so the fifth request is the one that
    // stalls.
    await expect.poll(() => relay.count("POST /share")).toBe(5);
    await stop.share();
    expect((await stalled).ok).toBe(false);

    expect(await share.probeShare("cloud")).toBeNull();
    relay.trouble["GET /"] = "drop";
    expect(await share.probeShare("cloud")).toBe("unreachable");
    // When the relay itself can't be reached the reason is another one than for an upload that
    // fails.
    expect(await start.share("cloud")).toEqual(refusal("unreachable"));
    places.shareBaseUrl = () => "";
    expect(await start.share("cloud")).toEqual(refusal("unreachable"));
  });

  test("transcripts are written and removed in the share folder and nowhere else", async () => {
    const { share, folder, home } = await startServices();
    const name = "20260307-0905.docx";
    // Each name has one thing wrong: a way out of the folder, a digit too few, or another ending.
    for (const wrong of [`../${name}`, name.slice(1), "20260307-0905.exe"]) {
      expect(await share.writeShareDoc(wrong, pdf)).toBeNull();
    }
    // The name is right here, so it is the size, one byte over forty million, that is refused.
    expect(await share.writeShareDoc(name, new Uint8Array(40_000_001))).toBeNull();
    expect(await share.writeShareDoc(name, pdf)).toBe(join(folder, name));
    expect(readFileSync(join(folder, name))).toEqual(pdf);

    mkdirSync(join(folder, "old"));
    // These must survive: the right name in a folder below, the right name outside, and another
    // name in the right folder.
    const others = [join(folder, "old", name), join(home, name), join(folder, "notes.docx")];
    for (const path of others) writeFileSync(path, "keep");
    for (const path of [...others, join(folder, name)]) await share.removeShareDoc(path);
    expect(others.filter(existsSync)).toEqual(others);
    expect(readdirSync(folder)).not.toContain(name);
  });
});

describe.each(["live", "sign"] as const)("a %s session on the relay", (service) => {
  // These are the names under which the relay knows its routes, with {sid} in place of a session's
  // id.
  const create = `POST /${service}-sessions`;
  const put = `PUT /${service}-sessions/{sid}/page`;

  test("falls back to the relay's own page, and is unreachable without a session", async () => {
    const { start, relay, places } = await startServices({ pascalCase: true });
    // A page that can't be uploaded doesn't fail the start: the link leads to the relay's own page
    // instead, with the session in its query. The id has a slash and a plus in it, which must
    // arrive there as %2F and %2B.
    relay.trouble[put] = 500;
    expect(linkOf(await start[service]("cloud"))).toMatch(
      new RegExp(`/${service}.html\\?session=\\w+%2F%2B`),
    );
    for (const fault of [500, 200, "drop"] as const) {
      relay.trouble[create] = fault;
      expect(await start[service]("cloud")).toEqual(refusal("unreachable"));
    }
    // The first start did open a session, so the later starts have ended it although they failed
    // themselves.
    expect(relay.sessions.size).toBe(0);
    places.shareBaseUrl = () => "";
    expect(await start[service]("cloud")).toEqual(refusal("unreachable"));
  });

  // Each of these is a step of the start that can hang. The live view also joins a hub, which adds
  // two.
  const stalls = [
    create,
    put,
    ...(service === "live" ? ["POST /hubs/stroke/negotiate", "hub JoinHost"] : []),
  ];
  test.each(stalls)("that is stopped while %s stalls leaves nothing behind", async (route) => {
    const { start, stop, relay } = await startServices();
    relay.trouble[route] = "stall";
    const starting = start[service]("cloud");
    // The stop must meet the start in the midst of this very step, so the relay has to have heard
    // the request first.
    await expect.poll(() => relay.heard).toContain(route);
    await stop[service]();
    // Looked at before the start has answered: once the stop is done, the session must be gone.
    expect(relay.sessions.size).toBe(0);
    expect(await starting).toEqual(refusal("unreachable"));
  });
});

describe("the live view", () => {
  const packet = (t: string, more = {}) => JSON.stringify({ t, ...more });

  test("a late viewer gets the last style and the drawing, and every viewer hears of the end", async () => {
    const { start, stop, live, told } = await startServices();
    // Sent before the start, so it reaches nobody: the early viewer's list begins without it.
    live.publish(packet("stroke"));
    const link = linkOf(await start.live());
    expect(await statusOf(link, { method: "HEAD" })).toBe(405);
    const early = await watch(link);
    // A late viewer must get none of these, since a newer style and a whole drawing follow. The
    // last one has a line break in it, which would split it in an event stream, and yet the early
    // viewer must receive it unchanged.
    const dropped = [packet("style", { ar: 1 }), packet("stroke", { c: "old" }), '{ "t":"style",\n"ar":3}'];
    const kept = [packet("style", { ar: 2 }), packet("snapBegin"), packet("stroke"), packet("snapEnd")];
    for (const each of [...dropped, "", ...kept]) live.publish(each);
    const late = await watch(link);
    // A third viewer who comes and goes at once, for the 3 and the second 2 in the counts.
    (await watch(link)).leave();
    await expect.poll(() => told.viewers).toEqual([1, 2, 3, 2]);
    live.publish(packet("hidf"));

    await stop.live();
    await Promise.all([early.over, late.over]);
    // The early viewer has everything in the order of sending; the late one starts with the last
    // style and the drawing between snapBegin and snapEnd, then goes on with what is new.
    expect(early.events).toEqual(["reset", ...dropped, ...kept, packet("hidf"), "ended"]);
    expect(late.events).toEqual(["reset", ...kept, packet("hidf"), "ended"]);
    expect(told.viewers.at(-1)).toBe(0);
  });

  test("a viewer that stops reading is dropped, and one that is behind doesn't hold the stop", async () => {
    const { start, stop, live, told } = await startServices();
    const link = linkOf(await start.live());
    const joinDeaf = async () => {
      // Nothing reads from this socket, so what the server sends piles up.
      (await connectTo(link)).write(`GET ${new URL(link).pathname}/events HTTP/1.1\r\nHost: a\r\n\r\n`);
      await expect.poll(() => told.viewers.at(-1)).toBe(1);
    };
    await joinDeaf();
    // Forty packets of a mebibyte are more than the buffers between the two take, so the server's
    // backlog grows until it gives the viewer up. The count is read right after the loop, so the
    // drop has to happen during publish.
    for (let sent = 0; sent < 40; sent++) live.publish(packet("stroke", { c: "x".repeat(2 ** 20) }));
    expect(told.viewers).toEqual([1, 0]);
    await joinDeaf();
    // One small packet isn't enough to be dropped for, so this viewer is still there when the stop
    // comes and must not hold it up.
    live.publish(packet("stroke"));
    expect(told.viewers).toEqual([1, 0, 1]);
    await stop.live();
  });

  test("a connection is one viewer, however often it asks, and goes with it", async () => {
    const { start, told } = await startServices();
    const link = linkOf(await start.live());
    const asking = await connectTo(link);
    let answered = "";
    asking.on("data", (chunk) => {
      answered += chunk;
    });
    // 1500 requests go out in one piece on the same connection, and the counts must still say one
    // viewer.
    asking.write(`GET ${new URL(link).pathname}/events HTTP/1.1\r\nHost: a\r\n\r\n`.repeat(1500));
    await expect.poll(() => answered).toContain("event: reset");
    // Hanging up has to take back the one viewer, whatever requests are left.
    asking.end();
    await expect.poll(() => told.viewers.at(-1)).toBe(0);
    expect(told.viewers).toEqual([1, 0]);
  });

  test("a whole class watches from one address, and silent connections there cost nobody the view", async () => {
    const { start, live, told } = await startServices();
    const link = linkOf(await start.live());
    const viewers = await Promise.all(Array.from({ length: 150 }, () => watch(link)));
    // Each sends a single letter and then falls silent, so its request is never complete. There
    // are as many as the server has places, besides the 150 viewers, and the next to ask must be
    // served all the same.
    for (let held = 0; held < maxConnections; held++) (await connectTo(link)).write("G");
    expect(await statusOf(link)).toBe(200);
    viewers.push(await watch(link));
    live.publish(packet("stroke"));
    const seen = viewers.map(() => ["reset", packet("stroke")]);
    await expect.poll(() => viewers.map(({ events }) => events)).toEqual(seen);
    // The counts go from 1 to 151 without a step back, so no viewer had to make room.
    expect(told.viewers).toEqual(viewers.map((_, before) => before + 1));
  });

  test("who has only just come stays, though one phone holds every place as a viewer", async () => {
    const { start, told } = await startServices();
    const link = linkOf(await start.live());
    const ask = (path: string) => `GET ${new URL(link).pathname}${path} HTTP/1.1\r\n\r\n`;
    // resume reads and throws away, so these viewers aren't dropped as deaf.
    for (let held = 0; held < maxConnections; held++) (await connectTo(link)).resume().write(ask("/events"));
    await expect.poll(() => told.viewers.at(-1), { timeout: 20_000 }).toBe(maxConnections);
    // Connects and says nothing yet, while every place is taken. The request after it needs a
    // place too and must not get this one.
    const guest = await connectTo(link);
    expect(await statusOf(link)).toBe(200);
    guest.write(ask(""));
    // read gives null as long as nothing has come, which counts as an empty text here.
    await expect.poll(() => String(guest.read() ?? "")).toMatch(/^HTTP\/1.1 200/);
  });

  test("the board comes back to the relay however long it was away, and asks for the page if a packet was lost", async () => {
    const { start, stop, live, relay, told } = await startServices();
    linkOf(await start.live("cloud"));
    const [session] = relay.sessions.values();
    const search = "POST /hubs/stroke/negotiate";
    // Only the timeouts are faked: the waits between two tries pass at once, while the sockets go
    // on in real time.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    // Every poll moves the clock on by five seconds and then reads the relay's count for that
    // route.
    const later = (what: string) =>
      expect.poll(() => vi.advanceTimersByTimeAsync(5000).then(() => relay.count(what)));

    async function loseRelay(tries: number): Promise<void> {
      relay.trouble[search] = "drop";
      relay.dropHub();
      // The sum is taken once, before the waiting, so loseRelay(5) goes on until at least six more
      // tries have failed.
      await later(search).toBeGreaterThan(relay.count(search) + tries);
    }
    async function findRelay(): Promise<void> {
      // Counted while the relay is still out of reach, so the wait below is for a new join.
      const joined = relay.count("hub JoinHost");
      relay.trouble[search] = undefined;
      await later("hub JoinHost").toBeGreaterThan(joined);
    }

    await loseRelay(5);
    await findRelay();
    live.publish(packet("stroke", { c: "after" }));
    // The board was silent while it was away, so nothing is missing and it isn't asked for the
    // page.
    await expect.poll(() => session?.packets).toEqual([packet("stroke", { c: "after" })]);
    expect(told.missed).toBe(0);

    await loseRelay(0);
    // Sent while no hub is there to take it. The packet itself is gone, so the board must be told
    // once that something was missed.
    live.publish(packet("stroke", { c: "lost" }));
    await findRelay();
    await expect.poll(() => told.missed).toBe(1);

    await loseRelay(0);
    await stop.live();
    const searched = relay.count(search);
    // A minute of the faked clock would bring further tries if the stop hadn't ended the search.
    await vi.advanceTimersByTimeAsync(60_000);
    expect([relay.sessions.size, relay.count(search)]).toEqual([0, searched]);
  });

  test("a hub that doesn't start or doesn't end has its session deleted", async () => {
    const { start, stop, relay } = await startServices();
    // The hub doesn't confirm the end, so the stop can't rest on it, and the session still has to
    // go.
    relay.trouble["hub EndSession"] = "stall";
    linkOf(await start.live("cloud"));
    await stop.live();
    expect(relay.sessions.size).toBe(0);
    // Here the session is made first and the hub fails after that, so the start has to clean up
    // behind itself.
    relay.trouble["POST /hubs/stroke/negotiate"] = 500;
    expect(await start.live("cloud")).toEqual(refusal("unreachable"));
    expect(relay.sessions.size).toBe(0);
  });
});

describe("signatures", () => {
  const signature = {
    clientId: "phone-one",
    strokes: [
      {
        points: [
          { x: 1, y: 2 },
          { x: 3, y: 4 },
        ],
      },
    ],
  };
  // A text goes out as it is, so that broken JSON can be sent; anything else is turned into JSON.
  const post = (link: string, body: unknown, type = "application/json") =>
    statusOf(link, {
      method: "POST",
      headers: { "Content-Type": type },
      body: typeof body === "string" ? body : JSON.stringify(body),
    });

  test("a phone signs once, until it withdraws; nothing else reaches the board", async () => {
    const { start, told } = await startServices();
    const link = linkOf(await start.sign());
    expect(link).toMatch(/\/g\/[0-9a-f]{16}\?lang=en$/);
    // Spaces after a JSON value are allowed, so this is a valid signature of exactly the wanted
    // length.
    const padded = (length: number) => JSON.stringify(signature).padEnd(length);
    // The array awaits one request after another, so each answer depends on those before. A body
    // of 524288 bytes is accepted and signs. The second signature is a 409, which also shows that
    // the link works in capitals. The withdrawal, with capitals in its field names, makes room for
    // the last one.
    expect([
      await post(link, signature, "text/plain"),
      await post(link, ""),
      await post(link, "{"),
      await statusOf(link, { method: "PUT" }),
      await post(link, padded(524_288)),
      await post(link.toUpperCase(), signature),
      await post(link, { ClientId: "phone-one", Revoke: true }),
      await post(link, signature),
    ]).toEqual([400, 400, 400, 405, 200, 409, 200, 200]);
    // One byte over the limit is refused for the announced length alone, as no body follows.
    const head = `POST ${new URL(link).pathname} HTTP/1.1\r\nHost: a\r\nContent-Type: application/json\r\n`;
    expect(await exchange(link, `${head}Content-Length: 524289\r\n\r\n`)).toMatch(/^HTTP\/1.1 413/);
    // Of all the requests so far just three reached the board: a signature, its withdrawal and the
    // new signature.
    expect(told.inks.map(({ revoke }) => revoke)).toEqual([false, true, false]);
    // A new session knows nothing of who signed in the one before.
    expect(await post(linkOf(await start.sign()), signature)).toBe(200);
  });

  // Only Linux has more than one address on its loopback.
  test.runIf(process.platform === "linux")(
    "one address can't fill the page, and whoever has signed can do it anew",
    async () => {
      const link = linkOf(await (await startServices()).start.sign());
      const headers = { "Content-Type": "application/json" };
      // Node's own request can choose the address that it comes from. The answer is read to its
      // end so that its connection comes free.
      const sendFrom = (localAddress: string, body: object) =>
        new Promise((resolve) => {
          const sent = request(link, { method: "POST", headers, localAddress }, (response) =>
            resolve(response.resume().statusCode),
          );
          sent.end(JSON.stringify(body));
        });
      const invented = (n: number) => ({ ...signature, clientId: `invented-${n}` });
      const statuses = [];
      for (let n = 0; n < 300; n++) statuses.push(await sendFrom("127.0.0.2", invented(n)));
      // Every request has a new id, so it is the address that sets the limit.
      expect(statuses.filter((status) => status === 200)).toHaveLength(maxSignersOfOne);

      // The first id is among those that were accepted, and the other one hasn't been sent yet. A
      // withdrawal doesn't pass the place on: the stranger is still refused at this address, the
      // one who withdrew may sign again, and from the next address the stranger is welcome.
      const [own, other] = [invented(0), invented(300)];
      expect([
        await sendFrom("127.0.0.2", { ...own, revoke: true }),
        await sendFrom("127.0.0.2", other),
        await sendFrom("127.0.0.2", own),
        await sendFrom("127.0.0.3", other),
      ]).toEqual([200, 400, 200, 200]);
    },
  );

  test("none comes after the end, however many are waiting to be read", async () => {
    const { start, stop, told } = await startServices();
    const link = linkOf(await start.sign());
    const points = Array.from({ length: 4000 }, (_, n) => ({ x: n, y: n }));
    // The stop may cut these connections, and the 0 keeps such a failure from ending the test.
    const sent = Array.from({ length: 40 }, (_, n) =>
      post(link, { clientId: `phone-${n}-of-many`, strokes: [{ points }] }).catch(() => 0),
    );
    // Looks every millisecond, so that the stop comes soon after the first signature, while others
    // are still waiting.
    await expect.poll(() => told.inks.length, { interval: 1 }).toBeGreaterThan(0);
    await stop.sign();
    // From the end of the stop on, this number must stand still, even when the waiting requests
    // have run out.
    const before = told.inks.length;
    await Promise.all(sent);
    // Each is read in a turn of its own.
    for (const _ of sent) await nextTurn();
    expect(told.inks.length).toBe(before);
  });

  test("the relay is asked again after a failure, until it ends the session", async () => {
    const { start, relay, told } = await startServices({ pascalCase: true });
    const wait = "GET /sign-sessions/{sid}/wait";
    relay.trouble[wait] = 500;
    // A phone's page posts to ink beside it, so the end of the link is exchanged for that.
    const ink = linkOf(await start.sign("cloud")).replace(/page\?.*/, "ink");
    // It has no strokes, and the list further down shows that it doesn't reach the board.
    await post(ink, { clientId: "short" });
    await post(ink, signature);
    // The failure must have happened before it is lifted, or nothing would be asked again.
    await expect.poll(() => relay.heard).toContain(wait);
    relay.trouble[wait] = undefined;
    await expect.poll(() => told.inks.map(({ clientId }) => clientId)).toEqual(["phone-one"]);
    // The failed request must not pass for the end of the session; that is told once, when the
    // relay ends it.
    expect(told.signEnded).toBe(0);
    for (const id of relay.sessions.keys()) relay.endSession(id);
    await expect.poll(() => told.signEnded).toBe(1);
  });
});
