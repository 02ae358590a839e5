/*
 * Drives the phone services over real sockets, mostly the upload service, and checks three sides:
 * the status the phone gets, the items the page is told of, and the files in the share folder.
 * Each test starts services of its own and takes the address from the link they return. Where a
 * test passes its own placing function, an upload stays open until settleUpload is called with its
 * id, so the test decides when phones get their answers. Tests about time fake only some timers,
 * so that the sockets go on working.
 */
import { once } from "node:events";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { maxConnections } from "../../src/main/phones/crowd.ts";
import { uploadCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import type { UploadItem } from "../../src/shared/phone.ts";
import { seededNumbers } from "../support/seeded.ts";
import { startServices } from "./services.ts";
import { blackPng, connectTo, exchange, isDead, linkOf, statusOf } from "./wire.ts";

const slow = { timeout: 30_000 };

/**
 * The name goes into the header as it is, so a caller has to percent-encode letters that a header
 * can't carry.
 */
const sendFile = (link: string, name: string, body: string | Buffer) =>
  statusOf(link, {
    method: "POST",
    headers: { "X-Upload-Kind": "file", "X-File-Name": name },
    body: new Blob([Buffer.from(body)]),
  });

test("each request gets its answer, a refusal without waiting for the body", async () => {
  const { start, told } = await startServices();
  const link = linkOf(await start.upload());
  const { pathname } = new URL(link);
  const copy = uploadCopy();
  const png = blackPng(40, 30);
  // The length is written as given and need not match what follows, so a case can announce a large
  // body and send none of it.
  const post = (type: string, length: number | string, path = pathname) =>
    `POST ${path} HTTP/1.1\r\nContent-Type: ${type}\r\nContent-Length: ${length}\r\n\r\n`;
  const ok = '{"ok":true}';
  // The 413 rows announce one byte more than 4096 bytes, 8 MiB and 50 MiB and send no body, so an
  // answer shows that the head alone was judged. In the row with length 4, the space and the three
  // UTF-8 bytes of 板 fill the body, and " and more" is left over. The last row shows that PNG
  // bytes announced as JPEG are accepted.
  const cases: [pieces: (string | Buffer)[], status: number, words: string][] = [
    [[post("image/png", 1000, "/u/0123456789abcdef")], 404, copy.errNotFound],
    [[post("text/plain", 4097)], 413, copy.textTooLarge],
    [[post("image/jpg", 8 * 2 ** 20 + 1)], 413, copy.imageTooLarge],
    [[post("video/mp4", 50 * 2 ** 20 + 1)], 413, copy.fileTooLarge],
    [[post("text/plain", "12abc")], 400, copy.errMissingLength],
    [[post("text/plain", "")], 400, copy.errMissingLength],
    [[post("application/octet-stream", 3)], 400, copy.errUnsupported],
    [[`get ${pathname} HTTP/1.1\r\n\r\n`], 405, copy.errMethod],
    [[post("text/plain", 3), " \n "], 400, copy.errEmptyText],
    [[post("image/png", png.length - 20), png], 400, copy.errInvalidImage],
    [[`HEAD ${pathname} HTTP/1.1\r\n\r\n`], 200, ""],
    [[post("Text/Plain; charset=utf-8", 4, pathname.toUpperCase()), " 板 and more"], 200, ok],
    [[post("image/jpeg", png.length), png], 200, ok],
  ];
  for (const [pieces, status, words] of cases) {
    // The first blank line parts head from body, and the second word of the status line is the
    // status. The request's head serves as the message, to tell which case failed.
    const [head = "", body] = (await exchange(link, ...pieces)).split("\r\n\r\n");
    expect([Number(head.split(" ")[1]), body], String(pieces[0])).toEqual([status, words]);
  }
  // Only the last two cases may reach the page, so the refused ones must leave no item behind.
  expect(told.items).toEqual([
    { kind: "text", id: expect.any(String), text: " 板" },
    { kind: "image", id: expect.any(String), base64: png.toString("base64") },
  ]);
});

test("a phone that goes on sending still hears why it is refused", async () => {
  const link = linkOf(await (await startServices()).start.upload());
  // At 20 MiB the client is still writing when the refusal is due. If the connection were simply
  // cut, it could see a reset instead of the 413.
  const body = new Uint8Array(20 * 2 ** 20);
  expect(await statusOf(link, { method: "POST", headers: { "Content-Type": "image/png" }, body })).toBe(413);
});

test("the page gets no more than it puts on the board, and each phone its answer then", async () => {
  const { start, upload, told } = await startServices();
  // The empty function settles nothing, so each upload stays open until the test settles it by
  // hand.
  const link = linkOf(await start.upload(() => {}));
  const answers: number[] = [];
  for (let phone = 0; phone < 4; phone++) {
    void statusOf(link, { method: "POST", headers: { "Content-Type": "text/plain" }, body: `${phone}` }).then(
      (status) => answers.push(status),
    );
  }
  const ids = () => told.items.flatMap((item) => ("id" in item ? [item.id] : []));
  // Of four phones two are handed to the page, and the others wait in line.
  await expect.poll(ids).toHaveLength(2);
  upload.settleUpload(ids()[1]!, true);
  await expect.poll(() => answers).toEqual([200]);
  // One of the pair is settled, but the first is still open, and the two in line must not have
  // been handed over yet.
  expect(ids()).toHaveLength(2);
  // Settling with false means the page could not place it, and the phone hears 500. With both
  // settled, the last two follow and make four.
  upload.settleUpload(ids()[0]!, false);
  await expect.poll(() => answers).toEqual([200, 500]);
  await expect.poll(ids).toHaveLength(4);
});

// The second value picks how phone 1 goes: "closes" destroys the socket before the photo is
// settled, "refuses" resets it with the answer unread, and "is gone" leaves it paused and silent.
test.each([
  ["before its answer came", "closes"],
  ["before it had read its answer", "refuses"],
  ["without a word", "is gone"],
])("a photo of a phone that left %s lies there once when it sends it again", async (_when, phoneSystem) => {
  const { start, upload, told } = await startServices();
  const ids: string[] = [];
  const link = linkOf(await start.upload((id) => ids.push(id)));
  const post = (phone: string, type: string, body: Uint8Array<ArrayBuffer>) =>
    statusOf(link, {
      method: "POST",
      headers: { "Content-Type": type, "X-Phone": phone },
      body: new Blob([body]),
    });
  // Plays the page until the request is answered, settling whatever has been handed over, which
  // includes the first photo if that is still open. splice(0) makes sure no id is settled twice.
  async function settled(request: Promise<number>): Promise<number> {
    let answered = false;
    void request.finally(() => {
      answered = true;
    });
    await expect
      .poll(() => {
        for (const id of ids.splice(0)) upload.settleUpload(id, true);
        return answered;
      })
      .toBe(true);
    return request;
  }

  const png = Uint8Array.from(blackPng(40, 30));
  const phone = await connectTo(link);
  // Paused before anything is sent, so the answer can reach this side but is never read.
  phone.pause();
  phone.write(
    `POST ${new URL(link).pathname} HTTP/1.1\r\nContent-Type: image/png\r\nX-Phone: 1\r\nContent-Length: ${png.length}\r\n\r\n`,
  );
  phone.write(png);
  // The photo has now reached the page but is not settled, so its answer can't have been sent.
  await expect.poll(() => ids).toHaveLength(1);
  if (phoneSystem === "closes") phone.destroy();
  // What comes later is answered later.
  else expect(await settled(post("1", "text/plain", Buffer.from("later")))).toBe(200);
  // As it does with what has arrived unread.
  if (phoneSystem === "refuses") phone.resetAndDestroy();

  const photos = () => told.items.filter(({ kind }) => kind === "image").length;
  // Somebody else may have the same one, and each lies there.
  expect(await settled(post("2", "image/png", png))).toBe(200);
  expect(photos()).toBe(2);
  // The same phone sends the same bytes again: it gets 200, but the count stays at 2, because its
  // first photo already lies there.
  expect(await settled(post("1", "image/png", png))).toBe(200);
  expect(photos()).toBe(2);
  // This time the phone did read its 200, so the same photo is a new one and the count rises to 3.
  expect(await settled(post("1", "image/png", png))).toBe(200);
  expect(photos()).toBe(3);
});

test("files of one name that arrive at once all survive, and one that can't be saved is no success", async () => {
  const { start, told, folder, home, places } = await startServices();
  const link = linkOf(await start.upload());
  // The three bodies differ, so reading them back shows that no file overwrote another.
  expect(await Promise.all(["1", "2", "3"].map((body) => sendFile(link, "a.tar.gz", body)))).toEqual([
    200, 200, 200,
  ]);
  const names = readdirSync(folder).sort();
  // The number goes before the last extension only, hence "a.tar (1).gz". The numbered names sort
  // first because a space comes before a dot.
  expect(names).toEqual(["a.tar (1).gz", "a.tar (2).gz", "a.tar.gz"]);
  expect(names.map((name) => readFileSync(join(folder, name), "utf8")).sort()).toEqual(["1", "2", "3"]);

  // Windows takes the longer name as it is, but not on a disk of Linux.
  const letters = process.platform === "win32" ? 80 : 100;
  // Each of these letters takes three bytes in UTF-8, so 100 of them and ".pdf" make 304, more
  // than the 255 Linux allows. The name must be cut between letters and keep its extension; 80
  // letters with " (1).pdf" make 248 and still fit.
  const long = encodeURIComponent(`${"课".repeat(letters)}.pdf`);
  expect([await sendFile(link, long, "5"), await sendFile(link, long, "6")]).toEqual([200, 200]);
  expect(readdirSync(folder).filter((name) => /^课{80,}( \(1\))?\.pdf$/.test(name))).toHaveLength(2);

  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  // A plain file where the folder should be makes saving fail: the phone hears 500 and the page
  // gets an item without a name.
  writeFileSync(join(home, "file"), "");
  places.shareDirectory = async () => join(home, "file");
  expect(await sendFile(link, "b.txt", "4")).toBe(500);
  expect(told.items.at(-1)).toEqual({ kind: "file-error" });
});

test("a link stays the same for five minutes, and whoever asked last hears of its end", async () => {
  const { start, upload, told, places } = await startServices();
  // Intervals and the other timers stay real. The clock is faked only after the services have
  // started.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const first = linkOf(await start.upload());
  // A new address has to give a new link although the five minutes are not over.
  places.lan.address = () => "127.0.0.2";
  const link = linkOf(await start.upload());
  expect(link).not.toBe(first);

  vi.advanceTimersByTime(299_000);
  const heard: UploadItem[] = [];
  const { errIncomplete: _, ...incomplete } = uploadCopy();
  // Copies that lack one text are refused. The failed call must neither end the running link nor
  // take over as its listener, which the next lines show.
  expect(await upload.startUpload(incomplete, () => {})).toEqual({ ok: false, reason: "lan" });
  expect(linkOf(await upload.startUpload(uploadCopy(), (item) => heard.push(item)))).toBe(link);
  // This moves the clock to 300 seconds without firing timers, so the link must answer 410 by the
  // time alone, before the timer that closes it has run.
  vi.setSystemTime(Date.now() + 1000);
  expect(await exchange(link, `PUT ${new URL(link).pathname} HTTP/1.1\r\n\r\n`)).toMatch(/^HTTP\/1.1 410/);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  // Only the last successful caller hears "closed"; the one before it gets nothing, not even for
  // the link that was replaced.
  expect([told.items, heard]).toEqual([[], [{ kind: "closed" }]]);
  expect(await isDead(link)).toBe(true);
});

/** A neighbour has an address of its own; only Linux has more than one on its loopback. */
const connectFrom = (neighbour: number, link: string) =>
  connect({
    host: "127.0.0.1",
    port: Number(new URL(link).port),
    localAddress: `127.0.0.${neighbour}`,
  }).on("error", () => {});

test.runIf(process.platform === "linux")(
  "a neighbour can hold only so many connections, and takes them from nobody else",
  async () => {
    const link = linkOf(await (await startServices()).start.sign());
    // Connects first and stays silent, so it is older than each connection the neighbour opens. If
    // the oldest of all were dropped, it would be this one.
    const other = connectFrom(2, link).resume();
    await once(other, "connect");
    const held: Socket[] = [];
    for (let count = 0; count < maxConnections; count++) {
      held.push(connectFrom(3, link).resume());
      await once(held.at(-1)!, "connect");
    }
    // The neighbour's own oldest connection is the one that gives way.
    await expect.poll(() => held[0]?.closed).toBe(true);
    expect(await statusOf(link)).toBe(200);
    other.write(`GET ${new URL(link).pathname} HTTP/1.1\r\n\r\n`);
    await once(other, "end");
    // More than 1000 bytes means the page itself arrived, not a short refusal.
    expect(other.bytesRead).toBeGreaterThan(1000);
  },
);

test.runIf(process.platform === "linux")(
  "unfinished uploads take bounded memory, and those that stall or trickle make room for others",
  async () => {
    // Only intervals are faked, so the advance below runs those alone while timeouts and sockets
    // keep real time.
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
    onTestFinished(() => void vi.useRealTimers());
    const { start, told } = await startServices();
    const link = linkOf(await start.upload());
    // Announces 50 MiB and sends none of it, so what is tested is the room an upload claims, not
    // what has arrived.
    const request = `POST ${new URL(link).pathname} HTTP/1.1\r\nX-Upload-Kind: file\r\nContent-Length: ${50 * 2 ** 20}\r\n\r\n`;
    // So many fit at once.
    const fitting = 5;
    let cutOff = 0;
    const hoarders = Array.from({ length: 4 * fitting }, () => connectFrom(2, link));
    for (const socket of hoarders) {
      await once(socket, "connect");
      socket.on("close", () => cutOff++).resume();
      socket.write(request);
    }
    // A short text must get through while the 20 hoarders still hold or await their places.
    const text = { method: "POST", headers: { "Content-Type": "text/plain" }, body: "never in line" };
    expect(await statusOf(link, text)).toBe(200);
    let answer = -1;
    void sendFile(link, "a.bin", Buffer.alloc(20 * 2 ** 20)).then((status) => {
      answer = status;
    });
    await expect
      .poll(() => {
        // Hoarders with an odd index trickle one byte per round and the others stall, and neither
        // way may keep a place. Once five are cut off the clock stands still, so the file must
        // then get its turn and finish without further help.
        for (const socket of hoarders.filter((_, index) => index % 2)) socket.write("a");
        // Whoever comes from elsewhere is the first of those who wait.
        if (cutOff < fitting) vi.advanceTimersByTime(10_000);
        return answer;
      }, slow)
      .toBe(200);
    expect(told.items.map(({ kind }) => kind)).toEqual(["text", "file"]);
  },
);

test("hostile requests end no service, and write nothing outside the share folder", async () => {
  const { start, told, home, folder } = await startServices();
  // The fixed seed repeats the same choices on each run. random(n) serves as an index, so it must
  // give 0 to n - 1.
  const random = seededNumbers(7).below;
  const pick = (...choices: string[]) => choices[random(choices.length)]!;
  const noise = (length: number) => Buffer.from(Array.from({ length }, () => random(256)));
  // Joins one to six pieces, so "..", "%2F" and "a" make "..%2Fa", which leaves the folder only
  // once it is decoded.
  const fileName = () =>
    Array.from({ length: 1 + random(6) }, () =>
      pick("..", "\\", "/", "%2F", "%5C", "%00", "%", "C:", "a", ".", " ", "nul"),
    ).join("");
  // Well-formed JSON with finite numbers, but the distance between the two points, 2e308,
  // overflows to Infinity. The ink must be refused, which the empty `told.inks` shows at the end.
  const far = JSON.stringify({
    clientId: "phone-far",
    strokes: [
      {
        points: [
          { x: 1e308, y: 0 },
          { x: -1e308, y: 1 },
        ],
      },
    ],
  });

  const links = await Promise.all(Object.values(start).map(async (each) => linkOf(await each())));
  const requests = links.flatMap((link) =>
    Array.from({ length: 150 }, () => {
      const body = [
        noise(random(300)),
        Buffer.from(far),
        Buffer.concat([blackPng(9, 9).subarray(0, random(60)), noise(40)]),
      ][random(3)]!;
      // About half the requests announce their true length; the rest are malformed, huge or out of
      // step with the body.
      const length = random(2) ? body.length : pick("-1", "1e3", "7", "52428800", "9".repeat(30));
      const head = [
        `${pick("POST", "POST", "POST", "GET", "\0")} ${pick(new URL(link).pathname, new URL(link).pathname, "//", "/%", "http://[")} HTTP/1.1`,
        "Host: board",
        `Content-Type: ${pick("application/json", "application/octet-stream", "image/png", "")}`,
        `X-File-Name: ${fileName()}`,
        `Content-Length: ${length}`,
      ].join("\r\n");
      // Of ten draws, 0 gives pure noise and 1 a head more than 100,000 bytes long that never
      // ends. The other eight give undefined, so the head and body built above are sent.
      const bytes = [noise(random(2000)), Buffer.from(head + "x".repeat(100_000))][random(10)];
      return { link, bytes: bytes ?? Buffer.concat([Buffer.from(`${head}\r\n\r\n`), body]) };
    }),
  );
  const errors = vi.spyOn(console, "error");
  // spyOn hands back a spy that is already in place, so calls from an earlier test are cleared
  // before counting.
  errors.mockClear();
  for (const { link, bytes } of requests) {
    const socket = await connectTo(link);
    // Waits for each connection to close before the next opens, so a request that left its
    // connection hanging would fail the test by timeout.
    await new Promise((resolve) => socket.on("close", resolve).resume().end(bytes));
  }

  for (const link of links) expect(await statusOf(link)).toBe(200);
  expect(errors).not.toHaveBeenCalled();
  expect(told.inks).toEqual([]);
  expect(readdirSync(home)).toEqual(["UserFile"]);
  // An item that is not a saved file appears here by its kind, so a stray text, image or
  // "file-error" would break the comparison with the folder.
  const saved = told.items.map((item) => (item.kind === "file" ? item.name : item.kind));
  expect(readdirSync(folder).sort()).toEqual(saved.sort());
});
