import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { pageScript, type ScriptResult } from "../../src/main/ai/pageScripts.ts";
import type { ChatScripts } from "../../src/shared/chatScripts.ts";
import { launchBrowser } from "../support/browser.ts";
import { type ChatSite, type ChatSites, startChatSites } from "./chatSites.ts";
import type { SiteName } from "./chatSitesPage.ts";

let browser: Browser;
let page: Page;
let sites: ChatSites;

beforeAll(async () => {
  browser = await launchBrowser();
  page = await (await browser.newContext({ permissions: ["clipboard-read", "clipboard-write"] })).newPage();
});
afterAll(() => browser.close());

const run = <Name extends keyof ChatScripts>(name: Name, ...args: Parameters<ChatScripts[Name]>) =>
  page.evaluate<ScriptResult<Name>>(pageScript(name, ...args).text);

async function visit(name: SiteName): Promise<ChatSite> {
  sites = await startChatSites();
  onTestFinished(sites.close);
  await page.goto(sites[name].url);
  return sites[name];
}

async function pastePicture(site: ChatSite): Promise<void> {
  await page.evaluate(
    async (address) => {
      await navigator.clipboard.write([
        new ClipboardItem({ "image/png": await (await fetch(address)).blob() }),
      ]);
    },
    site.picture(200, 100),
  );
  await page.keyboard.press("ControlOrMeta+V");
}

async function pasteWords(text: string): Promise<void> {
  await page.evaluate((words) => navigator.clipboard.writeText(words), text);
  await page.keyboard.press("ControlOrMeta+V");
}

/** As somebody does who doesn't know that the question goes out by itself. */
async function pressSend(): Promise<void> {
  await page.keyboard.press("Enter");
  await page.locator(".buttons button").click({ force: true });
}

/** What a script gives when its page is busy from its first wait on, and the host gives up meanwhile. */
const givenUpMeanwhile = (sending: { text: string }, end: { text: string }) =>
  page.evaluate(`(() => {
    const outcome = ${sending.text};
    for (const free = performance.now() + 500; performance.now() < free;);
    setTimeout(() => ${end.text}, 20);
    return outcome;
  })()`);

/** Leads to a place in the same conversation. */
const footnote = '<a class="footnote" href="#note">1</a>';

async function followFootnote(): Promise<void> {
  await page.locator(".footnote").click();
  await page.waitForURL(/#note$/);
}

const clipboardIsThePages = () =>
  page.evaluate(() => Object.getOwnPropertyNames(navigator.clipboard).length === 0);

// Quotes, a line break and what ends a script: none of it may become code.
const prompt = 'Solve "x" `y`\n</script>\u2028 \\';

describe("ChatGPT", () => {
  const wishes = { includeImages: true, imagesOnly: false };

  async function open(): Promise<ChatSite> {
    const site = await visit("chatgpt");
    await run("chatGptInstall", [site.origin]);
    return site;
  }

  async function prepare(imageCount = 0): Promise<number> {
    expect(await run("chatGptFocusComposer")).toBe(true);
    await page.keyboard.insertText(prompt);
    return (await run("chatGptPrepareSend", { prompt, imageCount, ...wishes }))!;
  }

  test("sends once the picture is uploaded, follows the new route and copies that reply", async () => {
    const site = await open();
    const photo = site.picture(300, 200);
    const html = `<img class="site-logo" src="${site.picture(99, 99)}"><img src="${photo}"><img src="${photo}">${footnote}`;
    const reply = site.reply({ text: "**x** = 2", html, held: true });
    const id = await prepare(1);
    await pastePicture(site);
    expect(await run("chatGptSendWhenReady", id)).toEqual({ status: "sent" });
    expect((await site.message(0)).images).toHaveLength(1);
    expect(await run("chatGptNativeCopy")).toEqual({ status: "generating" });

    reply.finish();
    await site.idle();
    await run("chatGptInstall", [site.origin]);
    await followFootnote();
    expect(await run("chatGptNativeCopy")).toEqual({
      status: "copyable",
      key: "a1",
      text: "**x** = 2",
      includeImages: true,
      images: [{ src: photo, original: null }],
    });
    expect(await clipboardIsThePages()).toBe(true);
    expect([await run("chatGptIsCurrent", "a1"), await run("chatGptIsSendCurrent", id)]).toEqual([
      true,
      true,
    ]);

    await site.say("And then?");
    await site.idle();
    expect([await run("chatGptIsCurrent", "a1"), await run("chatGptIsSendCurrent", id)]).toEqual([
      false,
      false,
    ]);
    expect(await run("chatGptNativeCopy")).toMatchObject({ text: "Reply 2", includeImages: false });
  });

  test("gives way to the person and to a cancel, and sends no other draft", async () => {
    const site = await open();
    const waiting = async (meanwhile: (id: number) => Promise<unknown>) => {
      await page.locator(".input").clear();
      const id = await prepare(1);
      const sending = run("chatGptSendWhenReady", id);
      // Keys take another way into the page than scripts, and could come before the wait has begun.
      await page.evaluate(() => {});
      await meanwhile(id);
      return sending;
    };
    expect(await waiting((id) => run("chatGptCancelSend", id))).toEqual({ status: "cancelled" });
    await page.locator(".input").clear();
    const id = await prepare();
    expect(
      await givenUpMeanwhile(pageScript("chatGptSendWhenReady", id), pageScript("chatGptCancelSend", id)),
    ).toEqual({ status: "cancelled" });
    expect(await waiting(() => page.keyboard.insertText("!"))).toMatchObject({ reason: "draft-changed" });
    expect(site.received).toEqual([]);
    expect(await waiting(() => page.keyboard.press("Enter"))).toEqual({ status: "handled-manually" });
    await site.idle();
    expect(await run("chatGptNativeCopy")).toMatchObject({ text: "Reply 1", includeImages: true });
  });

  test("takes no words without the picture that is still to come, until the host gives up", async () => {
    const site = await open();
    const draft = { prompt: "Solve", imageCount: 1, ...wishes };
    for (const isGivenUp of [false, true]) {
      expect(await run("chatGptFocusComposer")).toBe(true);
      await pasteWords("Solve");
      await pressSend();
      const id = (await run("chatGptPrepareSend", draft))!;
      await pastePicture(site);
      await pressSend();
      if (isGivenUp) {
        await run("chatGptCancelSend", id);
        await page.keyboard.press("Enter");
      } else {
        expect(await run("chatGptSendWhenReady", id)).toEqual({ status: "sent" });
        await site.idle();
      }
    }
    await site.message(1);
    expect(site.received.map(({ text, images }) => [text, images.length])).toEqual([
      ["Solve", 1],
      ["Solve", 0],
    ]);
  });

  test("reads no reply that can't be tied to a send", async () => {
    const site = await visit("chatgpt");
    await run("chatGptInstall", ["https://elsewhere.invalid"]);
    expect(await run("chatGptNativeCopy")).toMatchObject({ reason: "tracker" });
    await site.say("Before the tracker came");
    await site.idle();
    await run("chatGptInstall", [site.origin]);
    expect(await run("chatGptNativeCopy")).toMatchObject({ text: "Reply 1" });

    await page.evaluate(() => {
      document.querySelector<HTMLElement>(".actions button")!.onclick = null;
    });
    expect(await run("chatGptNativeCopy")).toMatchObject({ reason: "native-copy-no-payload" });
    expect(await clipboardIsThePages()).toBe(true);

    await page.evaluate(() => history.pushState(null, "", "/c/another"));
    expect(await run("chatGptNativeCopy")).toMatchObject({ reason: "unbound-turn" });
  });
});

describe("Doubao", () => {
  const mode = { includeImages: true, onlyImages: false };

  test("sends the whole draft, and tells its reply from a later one", async () => {
    const site = await visit("doubao");
    const origins = [site.origin];
    const draft = { draftId: "ql1", images: 1, prompt, mode };
    const html = `<p>x = 2</p>${footnote}`;
    expect(await run("doubaoFocusDraft", origins, "ql0")).toBe(true);
    await page.keyboard.insertText(prompt);
    const words = { ...draft, draftId: "ql0", images: 0 };
    expect(
      await givenUpMeanwhile(pageScript("doubaoSend", origins, words), pageScript("doubaoEndDraft", "ql0")),
    ).toBe("wrong-draft");
    await page.locator(".input").clear();

    const reply = site.reply({ text: "x = 2", html, pictures: [site.picture(300, 200)], held: true });
    expect(await run("doubaoFocusDraft", ["https://elsewhere.invalid"], "ql1")).toBe(false);
    expect(await run("doubaoFocusDraft", origins, "ql1")).toBe(true);
    await page.keyboard.insertText(prompt);
    expect(await run("doubaoSend", origins, draft)).toBe("not-ready");
    await pastePicture(site);
    expect(await run("doubaoSend", origins, { ...draft, draftId: "ql0" })).toBe("wrong-draft");
    await expect.poll(() => run("doubaoSend", origins, draft)).toBe("clicked");
    expect(await run("doubaoSend", origins, draft)).toBe("wrong-draft");
    expect(await site.message(0)).toEqual({ text: prompt, images: [expect.any(Buffer)] });
    expect(await run("doubaoRead", origins, "ql1")).toEqual({ status: "generating" });

    reply.finish();
    await site.idle();
    await followFootnote();
    const images = [site.picture(300, 200)];
    const copied = { status: "copied", ticket: 1, text: "x = 2", images, ...mode };
    expect(await run("doubaoRead", origins, "ql1")).toEqual(copied);
    expect([await run("doubaoIsCurrent", 1), await clipboardIsThePages()]).toEqual([true, true]);

    site.reply({ text: "Later", pictures: images });
    await site.say("And then?");
    await site.idle();
    expect(await run("doubaoIsCurrent", 1)).toBe(false);
    expect(await run("doubaoRead", origins, "ql1")).toEqual({ status: "reply-changed" });
    expect(await run("doubaoRead", origins, null)).toMatchObject({ ticket: 2, text: "Later", images: [] });
  });

  test("takes no words without the picture that is still to come, until a person writes on in them", async () => {
    const site = await visit("doubao");
    const origins = [site.origin];
    expect(await run("doubaoFocusDraft", origins, "ql1")).toBe(true);
    await pasteWords("Solve");
    await pressSend();
    await pastePicture(site);
    const draft = { draftId: "ql1", images: 1, prompt: "Solve", mode };
    await expect.poll(() => run("doubaoSend", origins, draft)).toBe("clicked");
    expect((await site.message(0)).images).toHaveLength(1);
    await site.idle();

    expect(await run("doubaoFocusDraft", origins, "ql2")).toBe(true);
    await pasteWords("Solve");
    await page.keyboard.type(" it");
    await page.keyboard.press("Enter");
    expect(await site.message(1)).toEqual({ text: "Solve it", images: [] });
  });
});

describe("any chat page", () => {
  test("is written into, watched and read, with formulas and pictures", async () => {
    const site = await visit("plain");
    const pictures = [site.picture(3000, 1500), site.picture(40, 400), site.brokenPicture];
    const reply = site.reply({ text: "Sure!\n[[start]]\n$x^2 \\le \\frac{1}{2}$\n[[end]]", held: true });
    expect(await run("focusChatInput")).toBe(true);
    await page.keyboard.insertText("Answer between\n[[start]]\n[[end]]");
    await page.keyboard.press("Enter");
    expect(await run("genericGenerating")).toBe(true);
    reply.finish();
    await site.idle();
    expect(await run("genericGenerating")).toBe(false);
    expect((await run("peekReply", true)).text).toBe("Sure!\n[[start]]\nx² ≤ (1)/(2)\n[[end]]");

    const notes = `[[start]]\n${"<p>word</p>\n".repeat(3000)}[[end]]`;
    site.reply({ text: notes });
    await site.say("Notes?");
    await site.idle();
    expect((await run("peekReply", true)).text).toBe(notes);
    expect((await run("peekReply", false)).text).toHaveLength(20_000);

    site.reply({ text: "Two of them", pictures });
    await site.say("Pictures?");
    await site.idle();
    expect(await run("peekReply", true)).toMatchObject({
      ok: true,
      text: "Two of them",
      imageCount: 2,
    });
    expect((await run("peekImages", false)).srcs).toEqual([pictures[0], pictures[2]]);

    const sizeOf = async (src: string) =>
      page.evaluate(
        async (data) => {
          const image = data && (await createImageBitmap(await (await fetch(data)).blob()));
          return image && [image.width, image.height];
        },
        await run("replyImageData", src),
      );
    const others = [site.picture(20, 30), site.picture(7, 500), "file:///etc/passwd"];
    const sizes = await Promise.all([...pictures, ...others].map(sizeOf));
    expect(sizes).toEqual([[2000, 1000], [40, 400], null, [20, 30], null, null]);
  });

  test("shows whether a picture is still on its way", async () => {
    await visit("plain");
    const turning = { duration: 1000, iterations: Number.POSITIVE_INFINITY };
    // What comes with the picture, and whether it is waited for at once and after it has stood still for long.
    const cases: [string, boolean, boolean][] = [
      ["<progress></progress>", true, true],
      ['<i role="progressbar"><b>/</b></i>', true, true],
      ['<i role="progressbar"><svg><animateTransform /></svg></i>', true, true],
      ['<progress value="0.4"></progress>', true, false],
      ['<i role="progressbar">Uploading</i>', true, false],
      ['<progress value="1"></progress>', false, false],
      ['<i role="progressbar" aria-valuenow="5" aria-valuemax="5">5</i>', false, false],
      ['<p style="opacity: 0"><progress></progress></p>', false, false],
      ['<i role="progressbar" aria-valuenow="5">5 of 1000 letters</i>', false, false],
    ];
    await page.evaluate(() => {
      document.querySelector("form")!.insertAdjacentHTML("beforeend", "<div id=signs></div>");
    });
    const show = (html: string) =>
      page.evaluate(
        ([inner, timing]) => {
          const signs = document.querySelector("#signs")!;
          signs.innerHTML = inner;
          signs.querySelector("b")?.animate({ opacity: [1, 0.5] }, timing);
        },
        [html, turning] as const,
      );
    for (const [html, first, later] of cases) {
      await show(cases.at(-1)![0]);
      await run("noteComposer");
      await show(html);
      const { uploading } = await run("pastedDraft");
      await page.evaluate(() => {
        const now = performance.now.bind(performance);
        performance.now = () => now() + 11_000;
      });
      expect([uploading, (await run("pastedDraft")).uploading], html).toEqual([first, later]);
    }
  });

  test("tells which pictures beside its input have not been sent", async () => {
    await visit("plain");
    await page.evaluate(() => {
      const picture = (address: string) => `<img src="/${address}" width="90" height="90">`;
      document.body.innerHTML = `<div><p class="user-message">Why? ${picture("sent")}</p>${picture("kept")}<textarea></textarea></div>`;
    });
    expect(await run("noteComposer")).toEqual([expect.stringMatching(/kept$/)]);
  });

  test("tells what a person has put into its input", async () => {
    await visit("plain");
    await page.evaluate(() => {
      const picture = (address: string) => `<img src="${address}" width="90" height="90">`;
      const sent = `<p class="user-message">${picture("data:,sent")}</p>`;
      document.body.innerHTML = `<div>${sent}${picture("/own")}<textarea></textarea></div>`;
    });
    expect(await run("inputContent")).toEqual({ words: "", pictures: 0 });
    await run("focusChatInput");
    await run("noteComposer");
    expect(await run("pastedDraft")).toMatchObject({ edited: false });
    await page.keyboard.type("Mine");
    await page.evaluate(() => {
      document.querySelector("textarea")!.before(Object.assign(new Image(90, 90), { src: "data:,pasted" }));
    });
    expect(await run("inputContent")).toEqual({ words: "Mine", pictures: 1 });
    expect(await run("pastedDraft")).toMatchObject({ edited: true });

    await page.evaluate(() => {
      document.body.innerHTML = `<p contenteditable="true"><b contenteditable="false">Ask me</b> </p>`;
    });
    expect([await run("inputContent"), await run("holdsDraft")]).toEqual([{ words: "", pictures: 0 }, false]);
  });

  test("shows the reply to its latest question, all of it and nothing of another", async () => {
    for (const name of ["chatgpt", "doubao", "plain", "loose"] as const) {
      const site = await visit(name);
      const look = async () => {
        const { text, imageCount, question } = await run("peekReply", false);
        return [text, imageCount, question] as const;
      };
      expect(await look(), name).toEqual(["", 0, null]);
      const table = "<table><tr><td>so</td><td>42</td></tr></table>".repeat(30);
      const html = `<div class="markdown-part"><p>First, the reason.</p></div><div class="markdown-part">${table}</div>`;
      site.reply({ text: "", html, pictures: [site.picture(300, 200)] });
      await site.say("Why?");
      await site.idle();
      const [text, pictures, first] = await look();
      const lines = text.split("\n");
      expect([lines.length, ...lines.slice(0, 2), lines.at(-1), pictures], name).toEqual([
        31,
        "First, the reason.",
        ...["| so | 42 |", "| so | 42 |"],
        1,
      ]);

      // The site names its input after messages.
      await page.evaluate(() => document.querySelector("form,section")?.classList.add("user-message-form"));
      site.reply({ text: "" });
      await site.say("And then?");
      await site.idle();
      const [nothing, none, second] = await look();
      expect([nothing, none], name).toEqual(["", 0]);
      expect([typeof first, typeof second, first === second], name).toEqual(["number", "number", false]);
      expect((await look())[2], name).toBe(second);
    }
  });

  test("keeps the links of a reply, and leaves out those that the page lists below it", async () => {
    await visit("plain");
    const links = '<ul><li><a href="/1">One</a></li><li><a href="/2">Two</a></li></ul>';
    const cases = {
      [`<i>Bot</i><div class="markdown"><p>So it is.</p><p class="markdown-p">Yes.</p></div>${links}`]:
        "Bot\nSo it is.\nYes.",
      [`<p>See</p><div class="markdown-table"><table><tr><td>A long cell</td></tr></table></div><p>Good sites:</p>${links}`]:
        "See\n| A long cell |\nGood sites:\nOne\nTwo",
      [`<p class="markdown-p">In <code class="markdown-code">x</code></p><p>Good sites:</p>${links}`]:
        "In x\nGood sites:\nOne\nTwo",
    };
    for (const [html, text] of Object.entries(cases)) {
      await page.evaluate((inner) => {
        document.body.innerHTML = `<div data-message-id="1">${inner}</div>`;
      }, html);
      expect((await run("peekReply", false)).text).toBe(text);
    }
  });

  test("gives its markup as plain text", async () => {
    await visit("plain");
    const cases = {
      "<table><tr><th>a</th><td> b\n c </td></tr></table><p>+ 1</p>": "| a | b c |\n+ 1",
      "<p>H<sub>2</sub>O, x<sup>ab</sup><button>Copy code</button><span hidden>no</span></p>": "H₂O, x^(ab)",
      '<p>Done.</p><div class="suggest-list">More?</div><div>Share</div><div>Copy link</div>':
        "Done.\nCopy link",
      '<span class="katex"><span class="katex-html">y<span class="msupsub">3</span></span></span>': "y³",
      "<p>[[start]]</p><p>[[end]]</p>": "",
      "<p>So:</p>\n<ol start=2>\n<li>\n<p>Mix</p>\n</li>\n<li>Wait<ul><li>long</li></ul></li>\n</ol>It<table><tr><td>is</td></tr></table>\n<h5>End</h5>it<br>\nis":
        "So:\n2. Mix\n3. Wait\n• long\nIt\n| is |\nEnd\nit\nis",
      '<ol><li value="7">a</li><li>b</li></ol><ol type="a"><li>c</li></ol><ol reversed><li>d</li><li>e</li></ol>':
        "7. a\n8. b\na. c\n2. d\n1. e",
      '<ul style="list-style: none"><li>a</li></ul><ol><li style="display: flex">b</li></ol><style>.no::marker { content: "" }</style><ol><li class=no>c</li></ol>':
        "a\nb\nc",
      '<style>ol { counter-reset: n; list-style: none } li { counter-increment: n } .a { display: flex } .a::before { content: counter(n) } .b::before { content: "Step " counters(n, ".") ":" } .c::before { content: "\\200b\\e900" }</style><ol start=2><li class=a>Mix</li><li class=b>Wait</li><li class=c>Eat</li></ol>':
        "2. Mix\nStep 3: Wait\nEat",
      // Other counters than the list's own, and an icon.
      '<style>ol { counter-reset: n; list-style: none } li { counter-increment: n all } .a::before { content: counter(n) "." counter(all) } .b::before { content: counter(all) } .c::before { content: "check_circle"; font-family: Icons } .d::before { content: counters(n, ".") }</style><ol><li class=a>Mix</li></ol><ol><li class=b>Wait</li></ol><ol><li class=c>Eat</li><li class=d>Rest<ol><li class=d>Sleep</li></ol></li></ol>':
        "Mix\nWait\nEat\n2. Rest\n2.1 Sleep",
      '<p>So <span class="katex-display"><span class="katex"><annotation>\\begin{aligned}x &= 1 + 1 \\\\ &= 2\\end{aligned}</annotation></span></span> at last</p>':
        "So\nx = 1 + 1\n= 2\nat last",
      '<math><mtable displaystyle="true"><mtr><mi>a</mi></mtr><mtr><mi>b</mi></mtr></mtable></math>': "a\nb",
      "<math><mtable><mtr><mtd>1</mtd><mtd>0</mtd></mtr><mtr><mtd>0</mtd><mtd>1</mtd></mtr></mtable></math>":
        "1 0 0 1",
      "<pre>if x:\n  <b>y</b>\n\n  z</pre><dl><dt>a</dt><dd>b</dd></dl>": "if x:\n  y\n\n  z\na\nb",
      "<p>The answer is</p><p>42</p><p>2*3</p><p>- 1</p>": "The answer is\n42\n2*3\n- 1",
      "<p>So <math><msup><mi>x</mi><mn>2</mn></msup><mo>=</mo><mfrac><mn>1</mn><mn>2</mn></mfrac></math></p>":
        "So x²=(1)/(2)",
      "<mjx-container><mjx-math></mjx-math><math><msub><mi>a</mi><mn>1</mn></msub></math></mjx-container>":
        "a₁",
      '<div>So <span class="math-inline"><div>x</div><div>2</div><div>+ 1</div></span></div>': "So x² + 1",
    };
    for (const [html, text] of Object.entries(cases)) {
      await page.evaluate((inner) => {
        const host = document.createElement("div");
        host.attachShadow({ mode: "open" }).innerHTML = `<div class="markdown">${inner}</div>`;
        document.body.replaceChildren(host);
      }, html);
      expect((await run("peekReply", false)).text).toBe(text);
    }
  });
});
