// Questions to a site of which the program knows nothing.

import { expect, test } from "vitest";
import { pngOf, question, startWithChat, widthsOf } from "./aiProgram.ts";

test("a site's pictures go out with their own question, and nothing is told as sent or answered that isn't", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("loose");
  const hint = async () => (await bar()).locator("#hint").innerText();
  const ask = async (width: number) => {
    expect(await api.aiAsk(question(width))).toBe(true);
    return hint();
  };
  const press = async () => (await bar()).locator("#paste").click();

  // The page shows that the picture takes longer than any is waited for without a sign.
  await site.run(() => {
    window.uploadMs = 5000;
  });
  const writing = site.reply({ text: "Thinking…\nIt is 42", held: true });
  expect(await ask(50)).toBe("hint");
  await site.message(0);
  await press();
  await expect.poll(hint).toBe("generating");
  writing.finish();
  await site.idle();
  await press();
  await expect.poll(hint).toBe("done");

  // Now without a sign, and the page builds its composer anew as it sends.
  await site.run(() => {
    window.uploadMs = 60_000;
    addEventListener("keyup", ({ key }) => {
      const [old, anew] = [document.querySelector("section")!, document.createElement("section")];
      if (key !== "Enter") return;
      anew.append(...old.childNodes);
      old.replaceWith(anew);
    });
    document.head.append(
      Object.assign(document.createElement("style"), { textContent: "i { display: none }" }),
    );
  });
  expect(await ask(60)).toBe("sendUnconfirmed");
  await site.message(1);
  await site.idle();
  await press();
  await expect.poll(hint).toBe("done");
  expect(await ask(70)).toBe("hint");
  await site.message(2);

  // A check for humans.
  await site.idle();
  await site.run(() => document.querySelector("section")!.remove());
  expect(await ask(80)).toBe("sendUnconfirmed");
  expect(site.received.map(({ images }) => widthsOf(images))).toEqual([[50], [], [70]]);
}, 360_000);

test("who sends a question by hand before it goes out by itself hears of no trouble", async () => {
  const { api, openSite, bar } = await startWithChat();
  for (const name of ["plain", "loose"] as const) {
    const site = await openSite(name);
    const send = async (index: number) => {
      const pictures = () => site.run(() => document.querySelectorAll(".previews img:not(.coming)").length);
      await expect.poll(pictures).toBe(1);
      await site.run(() => document.querySelector<HTMLElement>(".buttons button")!.click());
      await site.message(index);
    };
    const writing = site.reply({ text: "One\nTwo", held: true });
    // The first takes the page to the address of its conversation.
    if (name === "loose")
      await site.run(() =>
        addEventListener("click", () => history.pushState(null, "", "/c/1"), { once: true }),
      );
    const asked = api.aiAsk(question(50));
    await send(0);
    expect(await asked).toBe(true);
    expect(await (await bar()).locator("#hint").innerText(), name).toBe("hint");
    writing.finish();
    await site.idle();
    expect(site.received.map(({ images }) => widthsOf(images))).toEqual([[50]]);
  }
}, 360_000);

test("a question that a new chat has swept away, or whose picture the page has lost, doesn't count as sent by hand", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("plain");
  await site.say("Hello");
  await site.idle();
  await site.run(() => {
    window.uploadMs = 60_000;
  });
  const hints = [];
  for (const way of ["New chat", "Send"]) {
    // Takes an earlier warning away.
    const paste = (await bar()).locator("#paste");
    await paste.click();
    await expect.poll(() => paste.getAttribute("aria-busy")).toBe("false");
    const asked = api.aiAsk(question(50));
    await expect.poll(() => site.run(() => document.querySelectorAll(".previews img").length)).toBe(1);
    await site.run((label) => {
      const button = [...document.querySelectorAll("button")].find(
        ({ textContent }) => textContent === label,
      )!;
      button.click();
      document.querySelector("textarea")!.value = "";
      document.querySelector(".previews")!.replaceChildren();
    }, way);
    expect(await asked).toBe(true);
    hints.push(await (await bar()).locator("#hint").innerText());
  }
  expect(hints).not.toContain("hint");
}, 360_000);

test("a question goes out beside what only looks like an upload", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("plain");
  await site.run(() => {
    const signs = document.querySelector("form")!.appendChild(document.createElement("div"));
    addEventListener("input", () => {
      signs.innerHTML = '<i role="progressbar" aria-valuenow="5">5 of 1000</i><button disabled>Send</button>';
    });
    addEventListener("paste", ({ clipboardData }) => {
      if (!clipboardData?.files.length) return;
      signs.insertAdjacentHTML(
        "beforeend",
        '<progress value="1"></progress><p style="opacity: 0"><progress></progress></p>',
      );
    });
  });
  expect(await api.aiAsk(question(50))).toBe(true);
  expect(await (await bar()).locator("#hint").innerText()).toBe("hint");
  expect(widthsOf((await site.message(0)).images)).toEqual([50]);
}, 360_000);

test("a picture that the page keeps over a reload is left to the teacher, with the question beside it", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("plain");
  const ask = async (width: number) => {
    expect(await api.aiAsk(question(width))).toBe(true);
    return (await bar()).locator("#hint").innerText();
  };
  await site.run(() => {
    localStorage.draft = "";
    addEventListener("keydown", (event) => event.stopPropagation(), true);
  });
  expect([await ask(50), await ask(60)]).toEqual(["sendUnconfirmed", "sendNotReady"]);
  expect(site.received).toEqual([]);
  await site.run(() => document.querySelector<HTMLElement>(".buttons button")!.click());
  await site.message(0);
  await site.idle();
  await ask(70);
  await site.message(1);
  expect(site.received.map(({ images }) => widthsOf(images))).toEqual([[50, 60], [70]]);
}, 360_000);

test("pictures of the page's own, with other addresses at each load, hold no question back", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("plain");
  await site.run(
    (picture) => {
      localStorage.message = picture;
      location.reload();
    },
    site.picture(300, 200),
  );
  await expect.poll(() => site.visits.length).toBe(2);
  await site.run(() => addEventListener("keydown", (event) => event.stopPropagation(), true));
  const hint = async () => (await bar()).locator("#hint").innerText();
  expect(await api.aiAsk(question(50))).toBe(true);
  expect(await hint()).toBe("sendUnconfirmed");
  expect(await api.aiAsk(question(60))).toBe(true);
  await expect.poll(hint).toBe("hint");
  expect(widthsOf((await site.message(0)).images)).toEqual([60]);
}, 360_000);

test("a page that sends by loading the next one gets further questions beside the picture of an earlier one", async () => {
  const { api, openSite } = await startWithChat();
  const site = await openSite("plain");
  await site.run(
    (picture) => {
      localStorage.message = picture;
      const send = (event: KeyboardEvent) => {
        if (event.key !== "Enter") return;
        event.stopPropagation();
        location.reload();
      };
      addEventListener("keydown", send, true);
    },
    site.picture(300, 200),
  );
  await api.aiAsk(question(50));
  await api.aiAsk(question(60));
  expect(widthsOf((await site.message(0)).images)).toEqual([60]);
}, 360_000);

test("what is wanted of a reply belongs to its own question, also to one that is sent by hand", async () => {
  const { api, openSite, bar } = await startWithChat();
  const site = await openSite("plain");
  const copy = async () => {
    const hint = (await bar()).locator("#hint");
    await (await bar()).locator("#paste").click();
    await expect.poll(() => hint.innerText()).not.toBe("");
    return hint.innerText();
  };
  site.reply({ text: "Here it is", pictures: [site.picture(300, 200)] });
  await api.aiAsk({ ...question(50), pasteImages: true, imagesOnly: true });
  await site.run(() => addEventListener("keydown", (event) => event.stopPropagation(), true));
  await api.aiAsk(question(60));
  expect(await copy()).toBe("done");
  await site.run(() => document.querySelector<HTMLElement>(".buttons button")!.click());
  await site.message(1);
  await site.idle();
  expect(await copy()).toBe("done");
}, 360_000);

test("a circle's new conversation gets its address in several steps, and no other one answers", async () => {
  const { api, choose, sites } = await startWithChat({ edition: "meeting" });
  const { plain } = sites;
  await choose("plain");
  const explain = () =>
    api.aiExplain({ prompt: "Explain", webPrompt: "Explain", prompts: ["Explain"], png: pngOf(60) });
  const isExplained = async () => (await explain()).ok;
  expect(await isExplained()).toBe(true);
  await plain.run(() => {
    addEventListener("keydown", ({ key }) => {
      if (key !== "Enter") return;
      history.pushState(null, "", "/new");
      setTimeout(() => history.replaceState(null, "", "/c/1"), 1000);
    });
  });
  expect(await isExplained()).toBe(true);
  await plain.run(() => {
    addEventListener("keydown", ({ key }) => {
      if (key === "Enter") setTimeout(() => history.pushState(null, "", "/c/2"), 1500);
    });
  });
  expect(await isExplained()).toBe(false);
}, 360_000);
