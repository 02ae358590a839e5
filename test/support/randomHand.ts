// A hand that does anything: it presses whatever control shows, by mouse, finger and pen, drags, hits stray keys,
// answers file dialogs and uses the boards. It fails on an error of a page or the host, and on a page that stops answering.
//
//   const hand = await useRandomHand(program, { pages: /classroom\.html/, avoid: "[data-command=exit]" });
//   await hand.play(150);                          // HAND_STEPS and HAND_SEED in the environment make other runs
//   await hand.leaveTo("[data-command=menu]");     // fails if Escape and the ways out don't lead back to that control
//   await hand.quit();                             // fails unless the program ends well
//
// A failure lists the last steps; HAND_LOG names a file for all of them, beside which a stuck page leaves its picture.
// A seed gives the same run only as far as the program is as fast as before.

import { appendFileSync, existsSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { CDPSession, Page } from "playwright-core";
import type { FileQuestion } from "../../src/browser-shell/fileDialog.ts";
import type { Movement } from "../boards/hand.ts";
import type { Place } from "./hands.ts";
import type { Program } from "./program.ts";

interface RandomHandOptions {
  /** The windows to work in; of several the newest is taken. */
  pages: RegExp;
  /** Controls that no press reaches, not by a key either: those that end the program. */
  avoid?: string;
  /** Controls that close what Escape doesn't; each must go with what it closes. */
  waysOut?: string;
  /** Offered to dialogs that open a file, beside the files that the hand has saved. */
  files?: string[];
  /** The controls of test/boards/hid.ts, and how many boards there are. */
  boards?: { count: number; controls: BoardMoves };
  /** The window's own shortcuts, hit beside the stray keys. */
  keys?: string[];
  /** Further things that happen now and then, by name; each is given the window in front. */
  events?: Record<string, (page: Page) => Promise<unknown>>;
  /** Errors on a console that are no faults. */
  expected?: RegExp;
}

interface BoardMoves {
  draw(board: number, movement: Movement): Promise<void>;
  press(board: number, action: number): Promise<void>;
  unplug(board: number): Promise<void>;
  plug(board: number): Promise<void>;
}

interface Control {
  name: string;
  at: Place;
}

const anyControl =
  "button, input, select, textarea, a[href], [role=button], [role=slider], [role=tab], [tabindex='0']";
const hostFault = /.*(uncaughtException|unhandledRejection|Error occurred in handler|is gone:|Error: ).*/g;
/** Long enough for a machine that others keep busy. */
const answerLimitMs = 45_000;
const boardKeys = 15;
const strayKeys = [
  ...["Enter", "Space", "Tab", "Shift+Tab", "Delete", "Backspace", "Home", "End", "PageUp", "PageDown"],
  ...["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "a", "Z", "7", "0", "-", "F1", "F2"],
  ...["Control+z", "Control+y", "Control+a", "Control+c", "Control+v", "Control+Enter"],
];

/** Mulberry32. */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let bits = Math.imul(state ^ (state >>> 15), state | 1);
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61);
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Runs in the page: the controls that a press would reach now. Without a selector also all that has a cursor of its own. */
function lookAround({ selector, handles, avoid }: { selector: string; handles: boolean; avoid: string }) {
  if (!document.documentElement.hasAttribute("data-guarded")) {
    document.documentElement.toggleAttribute("data-guarded");
    const refuse = (event: Event) => {
      if (event.target instanceof Element && event.target.closest(avoid)) event.stopImmediatePropagation();
    };
    for (const type of ["click", "pointerdown", "pointerup"]) addEventListener(type, refuse, true);
  }
  const cursor = (element: Element | null) => (element ? getComputedStyle(element).cursor : "");
  const controls: Control[] = [];
  for (const element of document.querySelectorAll(handles ? "body *" : selector)) {
    if (!element.checkVisibility() || element.closest(`${avoid}, :disabled`)) continue;
    if (!element.matches(selector) && cursor(element) === cursor(element.parentElement)) continue;
    const box = element.getBoundingClientRect();
    const at: Place = [box.x + box.width / 2, box.y + box.height / 2];
    if (!element.contains(document.elementFromPoint(...at))) continue;
    const own = element.id || element.getAttribute("data-command") || element.getAttribute("data-action");
    const owner = element.parentElement?.closest("[id]")?.id ?? "";
    const kind = `${owner} ${own || element.classList[0] || element.localName}`;
    const earlier = controls.filter(({ name }) => name.startsWith(`${kind}/`)).length;
    controls.push({ name: `${kind}/${earlier}`, at });
  }
  return { controls, width: innerWidth, height: innerHeight };
}

export async function useRandomHand(program: Program, options: RandomHandOptions) {
  const { avoid = ":not(*)", boards, keys, events = {}, expected } = options;
  const seed = Number(process.env.HAND_SEED ?? 1);
  const random = seeded(seed);
  const below = (count: number) => Math.floor(random() * count);
  const oneOf = <Item>(items: readonly Item[]) => items[below(items.length)]!;

  const steps: string[] = [];
  const faults: string[] = [];
  const presses = new Map<string, number>();
  const sessions = new Map<Page, Promise<CDPSession>>();
  const files = [...(options.files ?? [])];
  const unplugged = new Set<number>();
  let seen: string[] = [];
  /** Two, since the way to a dialog leads through a menu. */
  let lastPressed: string[] = [];
  let answered = program.questions.length;
  let heard = program.output().length;

  function note(step: string) {
    steps.push(`${steps.length} ${step}`);
    if (process.env.HAND_LOG) appendFileSync(process.env.HAND_LOG, `${steps.at(-1)}\n`);
  }
  const failure = (what: string) =>
    new Error(`${what}\nSeed ${seed}, after:\n${steps.slice(-25).join("\n")}`);

  function check() {
    faults.push(...(program.output().slice(heard).match(hostFault) ?? []));
    heard = program.output().length;
    const real = faults.splice(0).filter((fault) => !expected?.test(fault));
    if (real.length > 0)
      throw failure(`${real.join("\n")}\nThe host wrote: ${program.output().slice(-1500)}`);
  }

  async function inTime<Result>(what: string, work: Promise<Result>): Promise<Result> {
    const done = new AbortController();
    const late = wait(answerLimitMs, undefined, done).then(() => Promise.reject(failure(what)));
    return Promise.race([work, late]).finally(() => done.abort());
  }

  function devicesOf(page: Page): Promise<CDPSession> {
    if (!sessions.has(page)) {
      page.on("pageerror", (error) => faults.push(error.stack ?? error.message));
      page.on("console", (message) => message.type() === "error" && faults.push(message.text()));
      sessions.set(page, page.context().newCDPSession(page));
    }
    return sessions.get(page)!;
  }

  /** Does something in the window in front, which may close over it. */
  async function inFront(act: (page: Page) => Promise<unknown>): Promise<void> {
    const pages = program.browser.contexts().flatMap((context) => context.pages());
    const page = pages.findLast((each) => options.pages.test(each.url()));
    if (!page) throw failure("No window is left");
    async function work(page: Page) {
      await devicesOf(page);
      // A new window has its address before it has its document.
      await page.waitForLoadState();
      if ((await program.state(page)) === "minimized") await program.restore(page);
      await act(page);
    }
    await inTime("The page doesn't answer", work(page)).catch(async (error) => {
      await wait(500);
      if (!page.isClosed()) throw error;
    });
    check();
  }

  const look = (page: Page, selector = anyControl) =>
    page.evaluate(lookAround, { selector, handles: selector === anyControl, avoid });

  /** The events go out together, so that none waits for a frame. */
  async function stroke(page: Page, tip: "mouse" | "pen" | "touch", way: Place[], cancelled = false) {
    const devices = await devicesOf(page);
    const touch = (type: "touchStart" | "touchMove" | "touchEnd" | "touchCancel", ...places: Place[]) =>
      devices.send("Input.dispatchTouchEvent", { type, touchPoints: places.map(([x, y]) => ({ x, y })) });
    const point = (type: "mousePressed" | "mouseMoved" | "mouseReleased", [x, y]: Place) =>
      devices.send("Input.dispatchMouseEvent", {
        ...{ type, x, y, button: "left", clickCount: 1, force: 0.5 },
        buttons: type === "mouseReleased" ? 0 : 1,
        pointerType: tip === "pen" ? "pen" : "mouse",
      });
    const taken = Promise.all(
      tip === "touch"
        ? [
            ...way.map((place, index) => touch(index ? "touchMove" : "touchStart", place)),
            touch(cancelled ? "touchCancel" : "touchEnd"),
          ]
        : [
            ...way.map((place, index) => point(index ? "mouseMoved" : "mousePressed", place)),
            point("mouseReleased", way.at(-1)!),
          ],
    );
    // For some 10 ms as a capture begins, Chromium drops played touches, on any page, and may never confirm them; later
    // ones then reach the page but stay unconfirmed too. Whether the page lives is for the next look to tell.
    const unconfirmed = await Promise.race([taken.then(() => false), wait(3000, true, { ref: false })]);
    if (unconfirmed) note("(not confirmed)");
  }

  /** What was pressed least, or has just shown something untried, is likeliest: that leads into every corner. */
  function leastKnown(controls: Control[]): Control | undefined {
    const fresh = controls.filter(({ name }) => !seen.includes(name));
    if (fresh.filter(({ name }) => !presses.has(name)).length > 2) {
      for (const name of lastPressed) presses.set(name, 0);
    }
    seen = controls.map(({ name }) => name);
    const weights = controls.map(
      (control) => (fresh.includes(control) ? 30 : 1) / (1 + (presses.get(control.name) ?? 0)) ** 2,
    );
    let rest = random() * weights.reduce((sum, weight) => sum + weight, 0);
    const control = controls.find((_, index) => {
      rest -= weights[index]!;
      return rest <= 0;
    });
    if (!control) return undefined;
    lastPressed = [...lastPressed.slice(-1), control.name];
    presses.set(control.name, (presses.get(control.name) ?? 0) + 1);
    return control;
  }

  async function usePointer(page: Page, move: "press" | "twice" | "drag", anywhere = false) {
    const { controls, width, height } = await look(page);
    const somewhere = (): Place => [below(width), below(height)];
    const control = anywhere ? undefined : leastKnown(controls);
    const [x, y] = control?.at ?? somewhere();
    const [toX, toY] = move === "drag" ? somewhere() : [x, y];
    const shares = move === "drag" ? [0, 0.05, 0.3, 0.6, 1] : [0];
    const way = shares.map((share): Place => [x + (toX - x) * share, y + (toY - y) * share]);
    const tip = oneOf(["mouse", "pen", "touch"] as const);
    note(`${move} ${control?.name ?? [x, y]} by ${tip}${move === "drag" ? ` to ${[toX, toY]}` : ""}`);
    await stroke(page, tip, way, random() < 0.05);
    if (move === "twice") await stroke(page, tip, way);
  }

  async function hit(page: Page, key: string) {
    note(`key ${key}`);
    await page.keyboard.press(key);
  }

  async function useBoard({ count, controls }: NonNullable<typeof boards>) {
    const board = below(count);
    const luck = random();
    if (unplugged.delete(board)) {
      note(`plug board ${board}`);
      await controls.plug(board);
    } else if (luck < 0.03) {
      note(`unplug board ${board}`);
      unplugged.add(board);
      await controls.unplug(board);
    } else if (luck < 0.35) {
      const key = below(boardKeys);
      note(`key ${key} of board ${board}`);
      await controls.press(board, key);
    } else {
      const line = [0, 1].map(() => ({ x: random(), y: random() }));
      const movement = { line, speed: 3, felt: luck > 0.85, size: oneOf([8, 8, 30]), contactId: below(4) };
      note(`${movement.felt ? "wipe" : "write"} on board ${board}`);
      // It goes on beside the next steps, as a second person would.
      controls.draw(board, movement).catch((error) => faults.push(String(error)));
    }
  }

  function choice({ kind, filters = [] }: FileQuestion): string[] {
    if (random() < 0.25) return [];
    if (kind === "folder") return [program.folders.documents];
    if (kind === "open") return [oneOf(files.filter(existsSync))].filter(Boolean);
    const ending = oneOf(filters)?.extensions[0] ?? "bin";
    files.push(join(program.folders.documents, `saved ${steps.length}.${ending}`));
    return files.slice(-1);
  }

  function answerDialogs(choose: typeof choice) {
    for (const question of program.questions.slice(answered)) {
      const chosen = choose(question);
      note(`dialog to ${question.kind}: ${chosen[0] ?? "cancel"}`);
      program.choose(...chosen);
    }
    answered = program.questions.length;
  }

  async function happen(page: Page) {
    const [name, event] = oneOf(Object.entries(events));
    note(name);
    await event(page);
  }

  type Move = (page: Page) => Promise<unknown>;
  const times = (count: number, move: Move): Move[] => Array(count).fill(move);
  const moves = [
    ...times(26, (page) => usePointer(page, "press")),
    ...times(2, (page) => usePointer(page, "twice")),
    ...times(4, (page) => usePointer(page, "drag")),
    ...times(1, (page) => usePointer(page, "press", true)),
    ...times(4, (page) => usePointer(page, "drag", true)),
    ...times(2, (page) => hit(page, "Escape")),
    ...times(4, (page) => hit(page, oneOf(strayKeys))),
    ...(keys ? times(3, (page) => hit(page, oneOf(keys))) : []),
    ...(boards ? times(6, () => useBoard(boards)) : []),
    ...(Object.keys(events).length > 0 ? times(1, happen) : []),
  ];

  return {
    async play(usualSteps: number): Promise<void> {
      for (let step = Number(process.env.HAND_STEPS ?? usualSteps); step > 0; step--) {
        answerDialogs(choice);
        await inFront(oneOf(moves));
      }
    },

    /** Cancels and closes until a press would reach the control. */
    async leaveTo(selector: string): Promise<void> {
      const limit = performance.now() + answerLimitMs;
      // What the last steps began may show only now, so one look isn't enough.
      for (let freeLooks = 0; freeLooks < 5; ) {
        if (performance.now() > limit) {
          const path = `${process.env.HAND_LOG}.png`;
          if (process.env.HAND_LOG) await inFront((page) => page.screenshot({ path }));
          throw failure(`No way leads back to ${selector}`);
        }
        answerDialogs(() => []);
        await inFront(async (page) => {
          const free = (await look(page, selector)).controls.length > 0;
          const way = options.waysOut && oneOf((await look(page, options.waysOut)).controls);
          freeLooks = free && !way ? freeLooks + 1 : 0;
          if (way) await stroke(page, "mouse", [way.at]);
          await page.keyboard.press("Escape");
        });
        await wait(100);
      }
    },

    /** As the system asks for it; a last message, as of a recording, is answered by Escape. */
    async quit(): Promise<void> {
      note("quit");
      const escaping = setInterval(() => {
        for (const page of sessions.keys()) page.keyboard.press("Escape").catch(() => {});
      }, 1000);
      await inTime("The program doesn't end", program.quit()).finally(() => clearInterval(escaping));
      check();
      if (program.host.exitCode !== 0) throw failure(`The program ended with ${program.host.exitCode}`);
    },
  };
}
