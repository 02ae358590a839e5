/*
 * Checks that the runtime under the program behaves as Electron does with windows, messages,
 * permissions and quitting. Functions given to app.run work in the host, with its classes and a
 * shared log, while those given to page.evaluate run in the page; what they need from the test is
 * handed over as arguments. The tests of the first group share one app, so after each of them the
 * windows are destroyed and the log is emptied. The last two start their own, because one quits it
 * and the other cuts Playwright off.
 */
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { startRuntimeApp } from "../support/runtimeApp.ts";
import { until } from "../support/shell.ts";

type App = Awaited<ReturnType<typeof startRuntimeApp>>;

describe("pages and messages", () => {
  let app: App;
  beforeAll(async () => {
    app = await startRuntimeApp();
  });
  afterAll(() => app.stop());
  afterEach(closeWindows);

  // Counts over all contexts, since windows with a partition needn't share one.
  const pageCount = () => app.browser.contexts().flatMap((context) => context.pages()).length;

  /** A page outlasts its window for a moment, and would be taken for the next one. */
  async function closeWindows(): Promise<void> {
    await app.run(({ BrowserWindow, log }) => {
      // Emptied in place, so that everybody who holds the array goes on with the same one.
      log.length = 0;
      // destroy sends no close event, so a listener that a test has left to refuse closing can't
      // keep its window open.
      for (const window of BrowserWindow.getAllWindows()) window.destroy();
    });
    // The wait goes on as long as it is given undefined, hence the conversion of false.
    await until("the pages to close", () => pageCount() === 0 || undefined);
  }

  /** Opens a window on the page and gives Playwright's view of it. */
  async function openPage(options: Electron.BrowserWindowConstructorOptions = {}) {
    // The inner options are the copy handed to the host, not the variable of the test.
    await app.run(async ({ BrowserWindow, page, preload }, options) => {
      await new BrowserWindow({
        ...options,
        webPreferences: { preload, ...options.webPreferences },
      }).loadURL(page);
    }, options);
    // Any page.html matches, which is why the windows of the test before must be gone.
    return app.page(/page\.html/);
  }

  test("the preload script has run before the page's own, in a world of its own", async () => {
    const page = await openPage();
    // The type of the bridge was noted when the page's script started, so "object" proves that it
    // was there by then. A variable of the preload script would be visible here if both shared one
    // global object.
    expect(
      await page.evaluate(() => ({
        atStart: Reflect.get(window, "bridgeAtStart"),
        ofPreload: Reflect.get(window, "ofPreload"),
        frozen: Object.isFrozen(Reflect.get(window, "bridge")),
        parsed: Reflect.get(window, "bridge").parsed,
      })),
    ).toEqual({ atStart: "object", ofPreload: undefined, frozen: true, parsed: false });
  });

  test("messages are structured copies, both ways", async () => {
    const page = await openPage();
    await app.run(({ ipcMain }) => {
      // Electron's handle throws if the channel already has a handler. The app outlives each test,
      // so a repeated run would find the old one.
      ipcMain.removeHandler("echo");
      ipcMain.handle("echo", (_event, value) => value);
      ipcMain.removeHandler("describe");
      ipcMain.handle("describe", (_event, value) => {
        // Reports what the host received. The bytes are a view of 2 in a buffer of 4, and a buffer
        // length of 2 shows that only the viewed part was sent. The key whose value is undefined
        // must still exist, which JSON would not manage.
        const { bytes, floats, map, date } = value;
        return [
          bytes.constructor.name,
          bytes.buffer.byteLength,
          floats[0],
          map.get(1),
          date.getTime(),
          "gone" in value,
        ];
      });
      ipcMain.removeHandler("buffer");
      // A Buffer exists only on the host's side; the page must get it as a Uint8Array.
      ipcMain.handle("buffer", () => ({ bytes: Buffer.from("ink") }));
    });
    const results = await page.evaluate(async () => {
      const { invoke } = Reflect.get(window, "bridge");
      // Mostly values that JSON drops or changes: undefined, NaN, -0, a Map, a Date and typed
      // arrays. The $ key makes sure that an odd name is carried as plain data.
      const value = {
        bytes: new Uint8Array([1, 2, 3, 4]).subarray(1, 3),
        floats: new Float64Array([0.5]),
        map: new Map([[1, "one"]]),
        date: new Date(5),
        gone: undefined,
        list: [undefined, Number.NaN, -0, null],
        $: ["not a mark"],
      };
      const back = await invoke("echo", value);
      const buffer = await invoke("buffer");
      // The checks that need the real objects are made in the page, and only simple values go back
      // to the test. String(-0) would give "0", so -0 is told apart by Object.is.
      return {
        described: await invoke("describe", value),
        bytes: back.bytes instanceof Uint8Array && [...back.bytes],
        list: back.list.map((item: unknown) => (Object.is(item, -0) ? "-0" : String(item))),
        plain: back.$,
        map: back.map instanceof Map,
        buffer: buffer.bytes instanceof Uint8Array && new TextDecoder().decode(buffer.bytes),
      };
    });
    expect(results).toEqual({
      described: ["Uint8Array", 2, 0.5, "one", 5, true],
      bytes: [2, 3],
      list: ["undefined", "NaN", "-0", "null"],
      plain: ["not a mark"],
      map: true,
      buffer: "ink",
    });
  });

  test("large files go through in both directions", async () => {
    const page = await openPage();
    await app.run(({ ipcMain }) => {
      ipcMain.removeHandler("large");
      // The bytes go back as well, so 8 MB travel each way; the text of a million characters goes
      // in only.
      ipcMain.handle("large", (_event, bytes, text) => [bytes.length, text.length, bytes]);
    });
    const sizes = await page.evaluate(async () => {
      const { invoke } = Reflect.get(window, "bridge");
      const bytes = new Uint8Array(8e6).fill(7);
      const [length, textLength, back] = await invoke("large", bytes, "x".repeat(1e6));
      // The last byte is 7 only if the end of the array arrived too, not just its length.
      return [length, textLength, back.length, back[7_999_999]];
    });
    expect(sizes).toEqual([8e6, 1e6, 8e6, 7]);
  });

  test.each([
    ["fails", "Error invoking remote method 'fails': Error: path"],
    ["unknown", "Error invoking remote method 'unknown': Error: No handler registered for 'unknown'"],
    ["uncopied", "Error invoking remote method 'uncopied': Error: An object could not be cloned."],
  ])("a request that %s is rejected as Electron words it", async (channel, message) => {
    const page = await openPage();
    await app.run(({ ipcMain }) => {
      // The channel "unknown" has no handler in this app, which is the very case its row needs.
      for (const name of ["fails", "uncopied"]) ipcMain.removeHandler(name);
      ipcMain.handle("fails", () => {
        throw new Error("path");
      });
      // The handler itself succeeds; a promise can't be cloned, so it is the sending of its result
      // that fails.
      ipcMain.handle("uncopied", () => ({ later: Promise.resolve() }));
    });
    // A request that succeeds by mistake gives an empty text, which matches none of the messages.
    const rejected = await page.evaluate(
      (channel) =>
        Reflect.get(window, "bridge")
          .invoke(channel)
          .then(
            () => "",
            (error: Error) => error.message,
          ),
      channel,
    );
    expect(rejected).toBe(message);
  });

  test("pushed events reach every window in order, and an unsubscribed listener no more", async () => {
    const first = await openPage();
    await app.run(async ({ BrowserWindow, page, preload }) => {
      // The query tells the two windows apart when Playwright looks for the second.
      await new BrowserWindow({ webPreferences: { preload } }).loadURL(`${page}?second=yes`);
    });
    const second = await app.page(/second=yes/);
    const listen = () => {
      const heard: number[] = [];
      Reflect.set(window, "heard", heard);
      const { on } = Reflect.get(window, "bridge");
      // Were this listener still subscribed, its -1 entries would spoil both the length and the
      // sequence below.
      const stop = on("count", () => heard.push(-1));
      on("count", (count: number) => heard.push(count));
      stop();
    };
    // Both pages must listen before the host sends, or they would miss the first numbers.
    await Promise.all([first.evaluate(listen), second.evaluate(listen)]);
    await app.run(({ BrowserWindow }) => {
      for (let count = 0; count < 2000; count++) {
        for (const window of BrowserWindow.getAllWindows()) window.webContents.send("count", count);
      }
    });
    for (const page of [first, second]) {
      await expect.poll(() => page.evaluate(() => Reflect.get(window, "heard").length)).toBe(2000);
      const heard = await page.evaluate(() => Reflect.get(window, "heard"));
      // The list must be 0 to 1999 exactly, so a lost, doubled or overtaken message shows.
      expect(heard).toEqual([...Array(2000).keys()]);
    }
  });

  test("the host may refuse that a page leaves or opens a window", async () => {
    const page = await openPage();
    await app.run(({ BrowserWindow, log }) => {
      const [window] = BrowserWindow.getAllWindows();
      // Both handlers refuse and also log, which proves that the host was asked. Of the address
      // only the part after the last slash is kept, as the rest depends on where the page lies.
      window!.webContents.on("will-frame-navigate", (event) => {
        event.preventDefault();
        log.push(event.url.replace(/.*\//, ""));
      });
      window!.webContents.setWindowOpenHandler(({ url }) => {
        log.push(url);
        return { action: "deny" };
      });
    });
    await page.evaluate(() => {
      open("https://example.com/");
      location.href = "./other.html";
    });
    await expect.poll(() => app.run(({ log }) => log)).toEqual(["https://example.com/", "other.html"]);
    expect(page.url()).toContain("page.html");
    // Neither the refused window nor a page for the refused address is left over.
    await expect.poll(pageCount).toBe(1);
  });

  test("the host sees where a page has gone, by which it knows foreign ones", async () => {
    const page = await openPage();
    await page.evaluate(() => {
      // The escaped blank has to reach the host as %20, not decoded.
      location.href = "./other.html?name=%20";
    });
    const address = () =>
      app.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.webContents.mainFrame.url);
    await expect.poll(address).toMatch(/other\.html\?name=%20$/);
  });

  test("a refused key doesn't reach the page", async () => {
    // Opened without openPage, because the host's listener is put on the window as it is made.
    await app.run(async ({ BrowserWindow, page, log }) => {
      const window = new BrowserWindow();
      window.webContents.on("before-input-event", (event, { type, key, control }) => {
        // The event comes for releases too; only presses are noted.
        if (type === "keyDown") log.push(control ? `Ctrl+${key}` : key);
        if (key === "F11") event.preventDefault();
      });
      await window.loadURL(page);
    });
    const page = await app.page(/page\.html/);
    await page.evaluate(() => {
      addEventListener("keydown", ({ key }) => {
        document.title += key;
      });
    });
    await page.keyboard.press("a");
    await page.keyboard.press("F11");
    await page.keyboard.press("Control+b");
    // The title starts empty and grows by each key that arrives: a, then Control, then b. F11 is
    // missing, though the host has logged it. Control's own press already counts as held, hence
    // "Ctrl+Control" in the log.
    expect(await page.title()).toBe("aControlb");
    expect(await app.run(({ log }) => log)).toEqual(["a", "F11", "Ctrl+Control", "Ctrl+b"]);
  });

  test("pages of different sessions have storages of their own", async () => {
    const stored: (string | null)[] = [];
    // An empty name stands for the default session. It is opened twice, so the second page must
    // find what the first has stored, while the other session starts with nothing.
    for (const partition of ["", "", "other"]) {
      const page = await openPage(partition ? { webPreferences: { partition } } : {});
      stored.push(
        await page.evaluate(() => {
          const before = localStorage.getItem("name");
          localStorage.setItem("name", "ink");
          return before;
        }),
      );
      // The window goes before the next one opens, so the value must have outlasted its page.
      await closeWindows();
    }
    expect(stored).toEqual([null, "ink", null]);
  });

  test("pages get the permissions that the program grants", async () => {
    await app.run(({ session }) => {
      // Set before the page opens in this session. Of the three queries only the microphone meets
      // the condition: the camera is media too, but its type isn't audio.
      session
        .fromPartition("asking")
        .setPermissionRequestHandler((_contents, permission, reply, details) =>
          reply(permission === "media" && "mediaTypes" in details && details.mediaTypes?.[0] === "audio"),
        );
    });
    const page = await openPage({ webPreferences: { partition: "asking" } });
    const states = await page.evaluate(() =>
      Promise.all(
        ["microphone", "camera", "geolocation"].map(async (name) => {
          const { state } = await navigator.permissions.query({ name: name as PermissionName });
          return state;
        }),
      ),
    );
    expect(states).toEqual(["granted", "denied", "denied"]);
    // Each outcome becomes a text, so one refusal doesn't end Promise.all before the others are
    // known.
    const answers = await page.evaluate(() =>
      Promise.all(
        [
          document.body.requestFullscreen(),
          navigator.clipboard.writeText("ink"),
          navigator.mediaDevices.getDisplayMedia(),
        ].map((call) => call.then(() => "allowed", String)),
      ),
    );
    expect(answers).toEqual(Array(3).fill("NotAllowedError: Permission denied"));
  });

  test("showing counts at once; other window calls take effect later, and their events follow", async () => {
    const log = await app.run(async ({ BrowserWindow, page }) => {
      const steps: string[] = [];
      const window = new BrowserWindow({ show: false });
      // Returns a listener that writes the event's name among the steps, so events and calls end
      // up in one order.
      const note = (name: string) => () => steps.push(name);
      window.on("ready-to-show", note("ready-to-show"));
      window.on("show", note("show"));
      window.on("minimize", note("minimize"));
      window.on("restore", note("restore"));
      window.on("enter-full-screen", note("enter-full-screen"));
      window.on("leave-full-screen", note("leave-full-screen"));
      // The cast only satisfies the overloads of once; the name passed is the one that counts.
      const event = (name: string) =>
        new Promise((resolve) => window.once(name as "show", () => resolve(undefined)));

      await window.loadURL(page);
      // This event may come before or after the loading ends. Waiting for one that has already
      // passed would never finish.
      if (!steps.includes("ready-to-show")) await event("ready-to-show");
      window.show();
      // The show event has been noted by now, so it was sent within the call.
      steps.push(`called, ${window.isVisible()}`);
      // Each row holds an act, the event that follows it and a question that is true once it has
      // taken effect.
      for (const [act, name, asks] of [
        [() => window.setFullScreen(true), "enter-full-screen", () => window.isFullScreen()],
        [() => window.setFullScreen(false), "leave-full-screen", () => !window.isFullScreen()],
        [() => window.minimize(), "minimize", () => window.isMinimized() && !window.isVisible()],
        [() => window.restore(), "restore", () => !window.isMinimized()],
      ] as const) {
        act();
        // Straight after the call the question must still give false; only after the event does it
        // give true. Listening on the next line is early enough for the same reason.
        steps.push(`called, ${asks()}`);
        await event(name);
        steps.push(`${asks()}`);
      }
      // A second load must not send ready-to-show again; it would stand at the end of the steps.
      await window.webContents.loadURL(`${window.webContents.mainFrame.url}?again`);
      return steps;
    });
    expect(log).toEqual([
      "ready-to-show",
      "show",
      "called, true",
      ...["enter-full-screen", "leave-full-screen", "minimize", "restore"].flatMap((name) => [
        "called, false",
        name,
        "true",
      ]),
    ]);
  });

  test("what a person does to a window arrives as events, and closing can be refused", async () => {
    const page = await openPage();
    await app.run(({ BrowserWindow, log }) => {
      const [window] = BrowserWindow.getAllWindows();
      window!.on("minimize", () => log.push("minimize"));
      window!.on("restore", () => log.push("restore"));
      window!.on("close", (event) => {
        log.push("close");
        // The entry is pushed first, so the count is 1 at the first attempt, which is refused, and
        // 2 at the second, which goes through.
        if (log.filter((each) => each === "close").length === 1) event.preventDefault();
      });
      window!.on("closed", () => log.push("closed"));
    });
    const heard = () => app.run(({ log }) => log);
    await app.minimize(page);
    await expect.poll(heard).toEqual(["minimize"]);
    await app.restore(page);
    await expect.poll(heard).toEqual(["minimize", "restore"]);
    await app.close(page);
    await expect.poll(heard).toEqual(["minimize", "restore", "close"]);
    // After the refusal the page still answers, so it wasn't torn down.
    expect(await page.title()).toBe("");
    await app.close(page);
    await expect.poll(heard).toEqual(["minimize", "restore", "close", "close", "closed"]);
  });

  test("a script for the page waits until all has loaded, one for its main frame doesn't", async () => {
    // Responses to the picture are kept open here, which holds the page between "dom-ready" and
    // the end of its loading for as long as the test wants.
    const late: ServerResponse[] = [];
    const server = createServer(({ url }, response) => {
      if (url === "/late.png") late.push(response);
      else response.setHeader("Content-Type", "text/html").end("<img src=late.png>");
    }).listen(0, "127.0.0.1");
    onTestFinished(() => void server.close());
    // The port is chosen by the system and known only from this event on.
    await once(server, "listening");
    // Not awaited yet: it can't finish before the picture is answered, which happens further down.
    const done = app.run(
      async ({ BrowserWindow, log }, url) => {
        const { webContents } = new BrowserWindow();
        // Listens before the loading starts, so the event can't be missed.
        const ready = new Promise((resolve) => webContents.once("dom-ready", () => resolve(undefined)));
        webContents.loadURL(url);
        log.push(`waits for a response: ${webContents.isWaitingForResponse()}`);
        await ready;
        log.push(`waits for a response: ${webContents.isWaitingForResponse()}`);
        // Awaiting this here would block, since the script for the whole page runs only after the
        // picture. Its result is logged whenever it comes.
        const whole = webContents.executeJavaScript("'page'").then((result) => log.push(result));
        log.push(String(await webContents.mainFrame.executeJavaScript("Promise.resolve('frame')")));
        log.push(`loading: ${webContents.isLoading()}`);
        await whole;
      },
      `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    );
    const heard = () => app.run(({ log }) => log);
    const first = ["waits for a response: true", "waits for a response: false", "frame", "loading: true"];
    // "page" is not among the entries although its script was requested before the frame's.
    await expect.poll(heard, { timeout: 20_000 }).toEqual(first);
    // An empty answer will do: the picture fails, but the loading is over.
    for (const response of late) response.end();
    await done;
    expect(await heard()).toEqual([...first, "page"]);
  });

  test("destroying a window asks nobody, and calls on it throw from then on", async () => {
    const log = await app.run(async ({ BrowserWindow }) => {
      const steps: string[] = [];
      const window = new BrowserWindow();
      // Taken while the window lives, because the getter throws afterwards; so the third call
      // below tests the contents object itself.
      const { webContents } = window;
      window.on("close", () => steps.push("close"));
      window.on("closed", () => steps.push("closed"));
      window.destroy();
      steps.push(`destroyed ${window.isDestroyed()}`);
      // Each call is tried on its own, so that the first error doesn't hide the others.
      for (const call of [
        () => window.isMinimized(),
        () => window.webContents,
        () => webContents.send("late"),
      ]) {
        try {
          call();
        } catch (error) {
          steps.push(String(error));
        }
      }
      return steps;
    });
    const thrown = "TypeError: Object has been destroyed";
    // "closed" comes without "close" before it: the listeners are told, but not asked.
    expect(log).toEqual(["closed", "destroyed true", thrown, thrown, thrown]);
  });
});

test("quitting asks the program and then every window, and one that refuses or isn't closable stops it", async () => {
  const app = await startRuntimeApp();
  const steps = await app.run(async ({ app, BrowserWindow, log }) => {
    // quit returns before the events are through. That something doesn't happen can't be polled
    // for, so a fixed time is waited.
    const pause = () => new Promise((resolve) => setTimeout(resolve, 50));
    const refuse = (event: Electron.Event) => event.preventDefault();
    app.on("before-quit", () => log.push("before-quit"));
    const [first, second] = [new BrowserWindow(), new BrowserWindow({ closable: false })];
    first.on("close", () => log.push("close first"));
    second.on("close", () => log.push("close second"));

    // Refuses the first round only, in which no window is asked.
    app.once("before-quit", refuse);
    app.quit();
    await pause();
    log.push("|");
    // In this round the first window is asked and refuses, while the second, not being closable,
    // gets no close event.
    first.on("close", refuse);
    app.quit();
    await pause();
    log.push("|");
    // Now the second is asked as well, although the first still refuses: one refusal stops the
    // quitting, not the asking.
    second.setClosable(true);
    app.quit();
    await pause();
    // Without this the real quit at the end would be refused too.
    first.off("close", refuse);
    log.push("|");
    return log;
  });
  expect(steps).toEqual([
    ...["before-quit", "|"],
    ...["before-quit", "close first", "|"],
    ...["before-quit", "close first", "close second", "|"],
  ]);
  await app.run(({ app }) => app.quit());
  // Quitting that nobody refuses ends the process with code 0.
  expect(await app.exited).toBe(0);
});

test("a minimised page runs on at full speed only where the program wants it", async () => {
  const app = await startRuntimeApp();
  // Playwright keeps every page awake.
  await app.browser.close();
  const frames = await app.run(async ({ BrowserWindow, page }) => {
    /** Until there are six, for at most so long. */
    const countFrames = async (backgroundThrottling: boolean, ms: number) => {
      const window = new BrowserWindow({ webPreferences: { backgroundThrottling } });
      await window.loadURL(page);
      window.minimize();
      // Counting starts only once the window is really minimised, or frames of the visible page
      // would be counted.
      await new Promise((resolve) => window.once("minimize", () => resolve(undefined)));
      // The first call of next counts without waiting for a frame, so 1 means that none was drawn.
      // At 6 the promise resolves; otherwise the timer gives the count reached so far.
      return window.webContents.executeJavaScript(`new Promise((resolve) => {
        let frames = 0;
        const next = () => (++frames < 6 ? requestAnimationFrame(next) : resolve(frames));
        next();
        setTimeout(() => resolve(frames), ${ms});
      })`);
    };
    // One after the other. The throttled page uses up its 500 ms, while the other ends at its
    // sixth count, so the 20 seconds are only a limit for slow machines.
    return { throttled: await countFrames(true, 500), awake: await countFrames(false, 20_000) };
  });
  // Leaves room for a single late frame besides the count that next makes at once.
  expect(frames.throttled).toBeLessThan(3);
  expect(frames.awake).toBeGreaterThan(5);
});
