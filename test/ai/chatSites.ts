// Four chat sites on loopback that stand in for the real services, which no test may load.
//
//   const { chatgpt, doubao, plain, loose, close } = await startChatSites();
//   chatgpt.reply({ text: "$x^2$", pictures: [chatgpt.picture(300, 200), chatgpt.brokenPicture] });
//   const slow = chatgpt.reply({ text: "One\nTwo", held: true });   // goes on writing until slow.finish()
//   await chatgpt.message(0);                                       // the first that it got: text and pictures
//   await chatgpt.idle();                                           // its page has finished writing
//   await chatgpt.run(() => document.title);                        // inside its page; also hang, navigate, attack

import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { crc32, deflateSync } from "node:zlib";
import { until as untilSoon } from "../support/shell.ts";
import type { ReplyPiece, SiteName } from "./chatSitesPage.ts";
import pageCode from "./chatSitesPage.ts?bundled";

interface ScriptedReply {
  /** What the copy button gives. The page shows it line by line, "$…$" as typeset formulas. */
  text: string;
  /** Shown instead; scripts in it run. */
  html?: string;
  /** Addresses of pictures shown under it. */
  pictures?: string[];
  held?: boolean;
}

interface ReceivedMessage {
  text: string;
  /** As they were pasted. */
  images: Buffer[];
}

/** Before a page gets a message, a second Chromium may have to start on a busy machine. */
const until: typeof untilSoon = (what, look) => untilSoon(what, look, 90_000);

const style = `
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; font: 16px sans-serif; background: #fff }
  nav, form, section, main, ol { padding: 8px; margin: 0 }  main, ol { flex: 1; overflow: auto }  li { display: block }  .question { background: #eef; padding: 8px }
  .input { display: block; box-sizing: border-box; width: 100%; height: 64px; overflow: auto; border: 1px solid #999 }
  .input, .question { white-space: pre-wrap }  img { display: inline-block; width: 120px; height: 90px }
  .katex-mathml { position: absolute; clip-path: inset(50%) }`;

const escaped = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`);

const typeset = (tex: string) =>
  `<span class="katex"><span class="katex-mathml"><math><semantics><annotation encoding="application/x-tex">${tex}</annotation></semantics></math></span><span class="katex-html" aria-hidden="true"><i>formula</i></span></span>`;

const paragraphs = (lines: string[]) =>
  lines
    .map((line) => `<p>${escaped(line).replace(/\$([^$]+)\$/g, (_all, tex) => typeset(tex))}</p>`)
    .join("");

/** A PNG of one colour, at one bit a pixel so that a huge one is cheap to make. */
function solidPng(width: number, height: number, color: string): Buffer {
  const word = (value: number) => Buffer.from(value.toString(16).padStart(8, "0"), "hex");
  const chunk = (type: string, ...data: Buffer[]) => {
    const body = Buffer.concat([Buffer.from(type), ...data]);
    return Buffer.concat([word(body.length - 4), body, word(crc32(body))]);
  };
  return Buffer.concat([
    Buffer.from("89504e470d0a1a0a", "hex"),
    chunk("IHDR", word(width), word(height), Buffer.from([1, 3, 0, 0, 0])),
    chunk("PLTE", Buffer.from(color, "hex")),
    chunk("IDAT", deflateSync(Buffer.alloc(height * (1 + Math.ceil(width / 8))))),
    chunk("IEND"),
  ]);
}

/** Runs in the page: tries what a hostile one would, and tells what came of it. */
async function attack() {
  const outcome = (attempt: () => Promise<unknown>) =>
    attempt().then(
      () => "granted",
      () => "refused",
    );
  open("file:///etc/passwd");
  open("about:blank");
  Object.assign(document.createElement("a"), { href: "file:///etc/passwd" }).click();
  return {
    globals: ["api", "require", "process", "electron", "ipcRenderer"].filter((name) => name in window),
    file: await outcome(() => fetch("file:///etc/passwd")),
    microphone: await outcome(() => navigator.mediaDevices.getUserMedia({ audio: true })),
    clipboardRead: await outcome(() => navigator.clipboard.readText()),
  };
}

function createSite(name: SiteName, port: number) {
  const origin = `http://${name}.localhost:${port}`;
  const replies: (ScriptedReply & { finished: Promise<void> })[] = [];
  const received: ReceivedMessage[] = [];
  const visits: { path: string; signedIn: boolean; userAgent: string }[] = [];
  const outcomes = new Map<string, { value?: unknown; error?: string }>();
  const hung = new Set<ServerResponse>();
  let stalled = false;
  let unanswered: ((response: ServerResponse) => void) | undefined;
  /** To the page that was opened last. */
  let orders: ServerResponse | undefined;
  let orderCount = 0;

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { text, images } = (await json(request)) as { text: string; images: string[] };
    received.push({ text, images: images.map((image) => Buffer.from(image, "base64")) });
    const reply = replies.shift() ?? { text: `Reply ${received.length}`, finished: Promise.resolve() };
    const line = (piece: ReplyPiece) => `${JSON.stringify(piece)}\n`;
    const lines = reply.text.split("\n");
    response.writeHead(200, { "Content-Type": "application/x-ndjson" });
    response.write(line({ html: paragraphs(lines.slice(0, Math.ceil(lines.length / 2))) }));
    await reply.finished;
    const pictures = (reply.pictures ?? []).map((src) => `<img src="${escaped(src)}">`).join("");
    response.end(line({ html: (reply.html ?? paragraphs(lines)) + pictures, copied: reply.text }));
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, search } = new URL(request.url ?? "/", origin);
    const picture = /^\/picture\/(\d+)x(\d+)-(\w{6})\.png$/.exec(pathname);
    if (pathname === "/send") {
      await answer(request, response);
    } else if (pathname === "/orders") {
      orders = response.writeHead(200, { "Content-Type": "text/event-stream" });
      response.flushHeaders();
      response.on("close", () => {
        if (orders === response) orders = undefined;
      });
    } else if (pathname === "/outcome") {
      outcomes.set(search.slice(1), (await json(request)) as object);
      response.end();
    } else if (pathname === "/hang") {
      hung.add(response);
    } else if (pathname === "/never") {
      // Goes with the server.
    } else if (pathname === "/sign-in") {
      response.writeHead(204, { "Set-Cookie": "session=teacher; Max-Age=86400; Path=/; HttpOnly" }).end();
    } else if (picture) {
      response.writeHead(200, { "Content-Type": "image/png" });
      response.end(solidPng(Number(picture[1]), Number(picture[2]), picture[3]!));
    } else if (pathname.includes(".")) {
      response.writeHead(404).end();
    } else {
      const { cookie = "", "user-agent": userAgent = "" } = request.headers;
      // The page before this one may hang, and keep its connection until its process has ended.
      orders = undefined;
      visits.push({ path: pathname, signedIn: cookie.includes("session="), userAgent });
      if (unanswered) {
        unanswered(response);
        unanswered = undefined;
        return;
      }
      sendPage(response);
    }
  }

  function sendPage(response: ServerResponse): void {
    response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" });
    response.end(
      `<!doctype html><title>${name}</title><style>${style}</style><body><script>(() => {${pageCode}\nbundled.startChat("${name}")})()</script>${stalled ? '<img src="/never">' : ""}`,
    );
  }

  async function order(code: string): Promise<string> {
    const page = await until(`a page of ${name}`, () => orders);
    const id = String(++orderCount);
    page.write(`data: ${JSON.stringify({ id, code })}\n\n`);
    return id;
  }

  /** Calls a function inside the site's open page; argument and result travel as JSON. */
  async function run<Result, Argument = undefined>(
    action: string | ((argument: Argument) => Result),
    argument?: Argument,
  ): Promise<Awaited<Result>> {
    const id = await order(`(${action})(${JSON.stringify(argument)})`);
    const { value, error } = await until(`the page of ${name} to answer`, () => outcomes.get(id));
    if (error) throw new Error(error);
    return value as Awaited<Result>;
  }

  const block =
    'then => { const request = new XMLHttpRequest(); request.open("GET", "/hang", false); request.send(); then(); }';
  async function blocked(): Promise<{ recover(): void }> {
    const response = await until(`${name} to hang`, () => [...hung][0]);
    hung.delete(response);
    return { recover: () => void response.end() };
  }

  const write = (text: string) =>
    run((words: string) => {
      const input = document.querySelector<HTMLElement>(".input")!;
      Reflect.set(input, "value" in input ? "value" : "innerText", words);
      input.dispatchEvent(new Event("input"));
    }, text);

  const site = {
    origin,
    url: `${origin}/`,
    received,
    /** Every load of its page. */
    visits,
    run,
    picture: (width: number, height: number, color = "3366cc") =>
      `${origin}/picture/${width}x${height}-${color}.png`,
    brokenPicture: `${origin}/picture/broken.png`,

    /** Queues the reply to a coming message. Without one the nth message gets "Reply n". */
    reply(reply: ScriptedReply): { finish(): void } {
      let finish = () => {};
      const finished = new Promise<void>((resolve) => {
        finish = resolve;
      });
      if (!reply.held) finish();
      replies.push({ ...reply, finished });
      return { finish };
    },
    message: (index: number) => until(`message ${index} at ${name}`, () => received[index]),
    async idle(): Promise<void> {
      const finished = () => [...document.querySelectorAll(".actions")].pop()?.hasChildNodes() || undefined;
      await until(`${name} to finish its reply`, () => run(finished));
    },
    /** A person writes into the page, in the place of what stands there. */
    write,
    /** And sends it. */
    async say(text: string): Promise<void> {
      await write(text);
      await run(() => document.querySelector<HTMLElement>(".buttons button")!.click());
    },
    /** From now on its pages have a resource that never arrives. */
    stall(): void {
      stalled = true;
    },
    /** The next load of its page waits for an answer, until it fails or succeeds. */
    leaveUnanswered(): { fail(): Promise<void>; succeed(): Promise<void> } {
      const asked = new Promise<ServerResponse>((resolve) => {
        unanswered = resolve;
      });
      // For a connection that only breaks Chromium asks again by itself.
      return {
        fail: async () => void (await asked).socket?.end("This is no web page"),
        succeed: async () => sendPage(await asked),
      };
    },
    signIn: () => run(async () => void (await fetch("/sign-in"))),
    /**
     * Blocks the page's thread, without using a processor, until it is told to recover. `then` comes before whatever the
     * page was asked meanwhile.
     */
    async hang(then = () => {}): Promise<{ recover(): void }> {
      await order(`(${block})(${then})`);
      return blocked();
    },
    /** So it will at the next event of that name. */
    async hangAt(event: string): Promise<{ reached: typeof blocked }> {
      await run(
        `() => addEventListener("${event}", () => (${block})(() => {}), { capture: true, once: true })`,
      );
      return { reached: blocked };
    },
    async navigate(address: string): Promise<void> {
      await order(`location.assign(${JSON.stringify(address)})`);
    },
    attack: () => run(attack),
  };
  return { site, serve };
}

export type ChatSite = ReturnType<typeof createSite>["site"];
export type ChatSites = Awaited<ReturnType<typeof startChatSites>>;

export async function startChatSites() {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  const chatgpt = createSite("chatgpt", port);
  const doubao = createSite("doubao", port);
  const plain = createSite("plain", port);
  const loose = createSite("loose", port);
  server.on("request", (request, response) => {
    const asked =
      [chatgpt, doubao, loose].find(({ site }) => site.origin === `http://${request.headers.host}`) ?? plain;
    asked.serve(request, response).catch(() => response.destroy());
  });
  return {
    chatgpt: chatgpt.site,
    doubao: doubao.site,
    plain: plain.site,
    loose: loose.site,
    close(): void {
      server.close();
      server.closeAllConnections();
    },
  };
}
