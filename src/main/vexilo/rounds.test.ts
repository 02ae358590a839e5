import { expect, test, vi } from "vitest";
import { firmwareImage } from "../../../test/boards/firmware.ts";
import { framesOf, startService } from "../../../test/boards/frameService.ts";
import { SimulatedFrame } from "../../../test/boards/simulatedFrame.ts";
import { seededNumbers } from "../../../test/support/seeded.ts";
import { cal9PointFromScreen, calNTargets, isGrid } from "../../renderer/vexilo/calibration/targets.ts";
import { createHandover } from "./handover.ts";
import type { TestWindowEvents } from "./windows.ts";

// People press, pull and plug at random while frames are updated. ROUNDS=500 plays as many, and FIRST=7 begins with
// the seventh.

const display = { width: 1920, height: 1080 };
const rounds = Number(process.env.ROUNDS ?? 30);
const first = Number(process.env.FIRST ?? 1);
const { file } = firmwareImage({ payloadLength: 400 });
const images: Record<string, Buffer> = {
  "image.bin": file,
  "damaged.bin": Buffer.from(file.with(300, file[300]! ^ 1)),
  "foreign.bin": firmwareImage({ payloadLength: 400, hardware: "XY" }).file,
};

vi.mock("node:fs/promises", async (importOriginal) => ({
  ...(await importOriginal<typeof import("node:fs/promises")>()),
  readFile: async (path: string) => images[path],
}));

const isReset = (command: Buffer) => command.toString("hex", 0, 13) === "fda8000000" + "0100000000aa550a";
const isPacket = ([id, , sub]: Buffer) => id === 0xfb && (sub === 0x01 || sub === 0x02);
const pathOf = ({ path }: { path?: string | undefined }) => path ?? "";
const isBegin = ([id, , sub]: Buffer) => id === 0xfb && sub === 0x01;
const isJump = ([id, , sub]: Buffer) => id === 0xfb && sub === 0x03;

/** Frames on a computer with sockets. Linux gives each the lowest free path, Windows the socket's own. */
function plugBoard(count: number, isLinux: boolean, { below, pick }: ReturnType<typeof seededNumbers>) {
  const lastIn = new Map<string, SimulatedFrame>();
  let sockets = 0;

  function createFrame(index: number): SimulatedFrame {
    const frame = new SimulatedFrame({
      descriptor: `F${index}`,
      stuck: below(3) === 0,
      answersPackets: below(2) === 0,
    });
    frame.unplug();
    const usualMs = pick([30, 700, 2500]);
    /** An old one may be long in finding out that it has missed a packet. */
    const checkMs = frame.own.answersPackets ? 0 : pick([0, 5000, 15_000]);
    /** The system looks for the driver of a bootloader that it has never seen. */
    let searchMs = pick([0, 3000, 12_000, 40_000]);
    const deaf = below(3);
    const entries = frame.entries.bind(frame);
    frame.entries = () => {
      const [entry] = entries();
      if (!frame.inBootloader || !entry) return entries();
      const more = Array.from({ length: deaf }, (_, each) => ({
        ...entry,
        path: `${entry.path}-deaf${each}`,
        interface: each + 1,
      }));
      return [...more, entry];
    };
    Object.defineProperties(frame.own, {
      path: {
        get() {
          if (!isLinux) return `${frame.socket}&col03`;
          const taken = frames
            .filter((each) => each.plugged)
            .map(({ traits }) => Number.parseInt(traits.path.slice(11), 10));
          return `/dev/hidraw${[1, 2, 3, 4].find((number) => !taken.includes(number))}`;
        },
      },
      restartMs: {
        get() {
          const wasWritten = isPacket(frame.commands.findLast((command) => !isJump(command)) ?? Buffer.of());
          const restartMs = Math.max(usualMs, frame.inBootloader ? (wasWritten ? checkMs : 0) : searchMs);
          if (!frame.inBootloader) searchMs = 0;
          return restartMs;
        },
      },
    });
    return frame;
  }
  const frames: SimulatedFrame[] = [];
  for (let index = 0; index < count; index++) frames.push(createFrame(index));

  /** Those that somebody has pulled; others may be off for a moment while they restart. */
  const pulled = new Set<SimulatedFrame>();

  function pull(frame: SimulatedFrame): void {
    pulled.add(frame);
    frame.unplug();
  }

  function plugIn(frame: SimulatedFrame): void {
    pulled.delete(frame);
    const used = new Set(frames.map((each) => !pulled.has(each) && each.socket));
    const free = [...lastIn.keys()].filter((socket) => !used.has(socket));
    // Nothing tells one bootloader from another that was in the same socket before.
    const fitting = frame.inBootloader ? free.filter((socket) => lastIn.get(socket) === frame) : free;
    const socket = below(3) > 0 && fitting.length > 0 ? pick(fitting) : `1-${++sockets}`;
    lastIn.set(socket, frame);
    frame.socket = socket;
    frame.plug();
  }
  frames.forEach(plugIn);
  return { frames, pulled, pull, plugIn };
}

/** The board's side of the tool, whose page may crash. */
function createDesk(service: ReturnType<typeof startService>["service"]) {
  let window: TestWindowEvents | null = null;
  let paused = false;
  const { openDeviceTestWindow } = createHandover({
    boards: {
      async pauseBoardsForDeviceTest() {
        paused = true;
      },
      async resumeBoardsAfterDeviceTest() {
        paused = false;
        return { seq: 1, found: 0, boards: [] };
      },
      boardsPausedForDeviceTest: () => paused,
    },
    service,
    quitting: () => false,
    focusTestWindow: () => window !== null,
    workArea: () => ({ x: 0, y: 0, width: 1, height: 1 }),
    openTestWindow(_area, events) {
      window = events;
    },
    closeTestWindow: () => close(),
    showWrite() {},
    destroyWindows() {},
    enterDesktop() {},
    leaveDesktop() {},
    onBoardsBack() {},
  });

  function crash(): void {
    const { onClosed } = window ?? {};
    window = null;
    onClosed?.();
  }
  function close(): void {
    if (window?.mayClose()) crash();
  }
  return { open: openDeviceTestWindow, close, crash, isOpen: () => window !== null };
}

async function play(seed: number): Promise<string[]> {
  const random = seededNumbers(seed * 7919 + 1);
  const startedAt = performance.now();
  const { below, pick } = random;
  const faults: string[] = [];
  const story: string[] = [];
  const tell = (what: string) => story.push(`${Math.round(performance.now() - startedAt)} ms: ${what}`);
  const isLinux = below(2) === 0;
  const { frames, pulled, pull, plugIn } = plugBoard(2 + below(2), isLinux, random);
  const nameOf = (frame: SimulatedFrame) => `F${frames.indexOf(frame)}`;
  const { service } = startService(framesOf(frames, isLinux ? "linux" : "win32"));
  const desk = createDesk(service);
  await desk.open();

  /** What each start can mean, the last one at the end. */
  const chosen: SimulatedFrame[][] = [];
  const lastChosen = () => chosen.at(-1) ?? [];
  const deafUntil = new Map<SimulatedFrame, number>();
  let begunInVainUntil = 0;
  /** It is silent as one is that starts its application. Who pulls it then can't be told the difference. */
  const neverStarted = new Set<SimulatedFrame>();
  const warned = new Set(frames.filter(({ inBootloader }) => inBootloader));
  /** With its new firmware it has ids by which no system knows it as a frame. */
  const changesIds = frames.filter(() => below(5) === 0);
  /** In the middle of a write, after which the window has opened anew. */
  let hasCrashed = false;
  let isStopped = false;
  let selected = "";
  let startedWith = "";
  /** The paths of its bootloader, by which it stays selected. */
  const wasAt = new Map<SimulatedFrame, string[]>();
  /** It is being updated or on its way back, and meant again for as long as nothing else is selected. */
  let away: {
    frame: SimulatedFrame;
    paths: string[];
    since: number;
    homeSince: number;
    wasTold: boolean;
  } | null = null;
  function leave(frame: SimulatedFrame, path: string, isTold: boolean): void {
    const before = away?.frame === frame ? away : { paths: [], wasTold: false };
    const paths = [path, ...before.paths, ...frame.entries().map(pathOf)];
    const wasTold = isTold || before.wasTold;
    away = { frame, paths, since: performance.now(), homeSince: Infinity, wasTold };
  }
  for (const frame of frames) {
    let wasSilent = false;
    frame.manner = (command) => {
      const now = performance.now();
      const isBoot = command[0] === 0xfb;
      if (isReset(command)) selected = frame.traits.path;
      if (isBoot) wasAt.set(frame, frame.entries().map(pathOf));
      if (isBoot || isReset(command)) {
        if (lastChosen().includes(frame)) leave(frame, isReset(command) ? selected : startedWith, true);
        const isTouched = isReset(command) || isPacket(command);
        // Where the system doesn't tell the socket, a late bootloader is sent home without being known.
        const isMeant = isTouched
          ? lastChosen().includes(frame) && !isStopped
          : !isLinux || chosen.flat().includes(frame);
        const sent = `${nameOf(frame)} was sent ${command.toString("hex", 0, 3)}`;
        if (!isMeant) faults.push(sent);
        tell(sent);
      }
      const isDeaf = isBoot && now < (deafUntil.get(frame) ?? 0);
      if (isJump(command) && isDeaf) neverStarted.add(frame);
      else neverStarted.delete(frame);
      if (isDeaf) return "silent";
      if (isBegin(command)) {
        if (changesIds.includes(frame)) frame.own.vendorId = 0x0483;
        if (now < begunInVainUntil) return pick<"silent" | { afterMs: number }>(["silent", { afterMs: 1e6 }]);
      }
      // A command that is repeated gets through.
      wasSilent = !wasSilent && below(50) === 0;
      return wasSilent ? "silent" : "answer";
    };
  }

  const isListed = ({ plugged, traits }: SimulatedFrame) => plugged && traits.vendorId === 0x1101;

  function choose(): SimulatedFrame[] {
    const { connected, device } = service.getState();
    const listed = frames.filter(isListed);
    const at = (path: string | undefined) =>
      listed.filter((frame) => frame.entries().some((entry) => entry.path === path));
    if (connected) return at(device?.path);
    const [there] = [
      ...at(selected),
      ...listed.filter((frame) => wasAt.get(frame)?.includes(selected)),
      ...at(selected.replace(/-boot.*/, "")),
    ];
    // The tool may have seen it come home, or not yet.
    const isHome = away?.wasTold && !away.frame.inBootloader && away.paths.includes(selected);
    const meant = isHome ? at(away?.frame.traits.path) : [];
    if (service.firmStatus().detecting && selected === startedWith) meant.push(...lastChosen());
    const former = away && !pulled.has(away.frame) ? away : null;
    if (former?.paths.includes(selected) || (former && former.frame === there)) meant.push(former.frame);
    // Its path may have been the former's.
    if (there && (there.inBootloader || chosen.flat().includes(there))) return [...meant, there];
    const [alone, ...others] = listed;
    const isOnItsWay = former && !isListed(former.frame);
    const isMeant = alone === there || (!isOnItsWay && (alone?.inBootloader || !selected));
    return alone && isMeant && others.length === 0 ? [...meant, alone] : meant;
  }

  function watch(): void {
    const now = performance.now();
    const { doneErr, doneText } = service.firmStatus();
    selected ||= service.getState().device?.path ?? "";
    if (doneErr) for (const frame of lastChosen()) warned.add(frame);
    const [frame, ...others] = new Set(lastChosen());
    if (frame && doneText === "complete" && others.length === 0) warned.delete(frame);
    if (!away) return;
    if (!away.frame.plugged || away.frame.inBootloader) away.homeSince = Infinity;
    else away.homeSince = Math.min(away.homeSince, now);
    if (away.homeSince === Infinity) return;
    // The tool looks for it once a second at least, and longer for one that isn't listed.
    const unseenMs = away.frame.own.answersPackets ? 20_000 : 60_000;
    if (isListed(away.frame) ? now - away.homeSince < 1500 : now - away.since < unseenMs) return;
    if (away.wasTold && away.paths.includes(selected) && isListed(away.frame))
      selected = away.frame.traits.path;
    away = null;
  }

  async function pass(ms: number): Promise<void> {
    const stepMs = ms < 5000 ? Math.min(ms, 50) : 250;
    const end = performance.now() + ms;
    do {
      await vi.advanceTimersByTimeAsync(stepMs);
      watch();
    } while (performance.now() < end);
  }

  /**
   * Windows doesn't tell the socket, so what comes while a frame is away is taken for that one. So is what soon comes to
   * its socket.
   */
  async function beSure(): Promise<void> {
    const sureMs = 61_000;
    const isAway = (frame: SimulatedFrame) => !isLinux && !frame.plugged && !pulled.has(frame);
    for (let calm = 0; calm < 3; calm++) {
      await pass(1000);
      if (frames.some(isAway) || (away && performance.now() - away.since < sureMs)) calm = -1;
    }
  }

  /** The tool opens again only after its end. */
  async function reopen(): Promise<void> {
    if (desk.isOpen()) return;
    hasCrashed = false;
    const limitMs = service.isFlashing() ? Infinity : 3000;
    const closedAt = performance.now();
    let isOpen = false;
    void desk.open().then(() => {
      isOpen = true;
    });
    while (!isOpen && performance.now() - closedAt < 120_000) await pass(50);
    const tookMs = performance.now() - closedAt;
    if (!isOpen || tookMs > limitMs) faults.push(`the tool took ${tookMs} ms to end`);
  }

  const actions = {
    start(image = "image.bin") {
      // A frame that is being written stays the one that is meant.
      if (!service.isFlashing()) {
        chosen.push(choose());
        if (service.getState().connected) away = null;
        startedWith = selected;
        const [frame] = lastChosen();
        if (frame) leave(frame, selected, frame.inBootloader);
      }
      tell(`${image} is for ${lastChosen().map(nameOf).join(" or ")}`);
      isStopped = false;
      void service.firmStart(image);
    },
    startWrong: () => actions.start(pick(["damaged.bin", "foreign.bin"])),
    stop() {
      isStopped ||= service.firmStop().phase === "idle";
    },
    redetect: () => void service.redetect(),
    connect() {
      selected = pick(pick(frames).entries())?.path ?? pick(frames).traits.path;
      tell(selected);
      void service.connect(selected);
    },
    async startAnother() {
      actions.connect();
      await pass(pick([10, 1000]));
      actions.start();
    },
    pull() {
      const frame = pick(frames);
      if (neverStarted.has(frame)) warned.add(frame);
      pull(frame);
    },
    async plug() {
      const frame = pick([...pulled]);
      await beSure();
      if (frame) plugIn(frame);
    },
    /** As the computer's sleep does. */
    loseLinks() {
      for (const frame of frames) frame.failRead();
    },
    switchTouchOff: () => void service.columnSetTestTouchEn(false),
    /** Another program holds the frame for a while. */
    hold() {
      const frame = pick(frames);
      frame.refusesOpen = true;
      setTimeout(() => {
        frame.refusesOpen = false;
      }, 4000);
    },
    /** Its bootloader takes its time. */
    deafen: () => void deafUntil.set(pick(frames), performance.now() + 4000),
    beginInVain() {
      begunInVainUntil = performance.now() + pick([5000, 25_000]);
    },
    /** One frame takes another's place. */
    async swap() {
      actions.pull();
      await pass(pick([50, 1000]));
      await actions.plug();
    },
    calibrate: () => void service.calibSet("sendCal4", { pts: [{ x: below(99), y: below(99) }] }),
    /** Somebody holds a finger at each corner, or at one of them twice. */
    async saveCorners() {
      const targets = calNTargets(4, false, display);
      const held = targets.with(below(4), pick(targets));
      const pts = cal9PointFromScreen(held, display, { reverse: 0, rotation: 0 });
      if (isGrid(pts)) void service.calibSet("saveCalN", { modeKey: "4", pts });
    },
    async close() {
      desk.close();
      await reopen();
    },
    async crash() {
      const isShown = service.isFlashing() && !hasCrashed;
      desk.crash();
      hasCrashed = desk.isOpen();
      if (isShown && !desk.isOpen()) faults.push("nothing shows how the write ends");
      await reopen();
    },
  };
  const names = Object.keys(actions) as (keyof typeof actions)[];

  for (let step = 0; step < 15; step++) {
    const name = below(4) === 0 ? "start" : pick(names);
    const states = frames.map((frame) => (!frame.plugged ? "off" : frame.inBootloader ? "bootloader" : "on"));
    tell(`${name}, with the frames ${states.join(", ")}`);
    await reopen();
    await actions[name]();
    await pass(pick([0, 10, 50, 200, 1000, 4000]));
  }
  await pass(9000);
  await beSure();
  pulled.forEach(plugIn);
  await pass(2000);
  tell("the end");
  while (service.isFlashing()) await pass(1000);
  const inUse = frames.filter(({ inBootloader }) => !inBootloader);
  actions.startWrong();
  await pass(70_000);
  for (const frame of inUse) {
    if (frame.inBootloader && !warned.has(frame))
      faults.push(`${nameOf(frame)} was put out of service by a wrong file`);
  }
  desk.close();
  await reopen();
  desk.close();
  await pass(70_000);
  void service.letFramesGo();
  await pass(3000);
  for (const frame of frames) {
    if (frame.inBootloader && !warned.has(frame))
      faults.push(`${nameOf(frame)} was left in its bootloader without a word`);
    const { state, calibration } = frame.model;
    if (state.touchEn === 0) faults.push(`${nameOf(frame)} was left without touch`);
    if (calibration.live.cal4[0]!.x < 99) faults.push(`${nameOf(frame)} was left with points of a trial`);
    if (!isGrid(calibration.live.cal4)) faults.push(`${nameOf(frame)} was left without a corner`);
    if (frame.handles.size > 0) faults.push(`${nameOf(frame)} is held`);
  }
  return faults.length > 0 ? [`seed ${seed}, ${isLinux ? "Linux" : "Windows"}`, ...story, ...faults] : [];
}

test("no frame is touched but the chosen one, and none is left behind", async () => {
  vi.useFakeTimers();
  const found: string[] = [];
  for (let seed = first; seed < first + rounds && found.length === 0; seed++)
    found.push(...(await play(seed)));
  // The services still end, for which no test waits.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  expect(found).toEqual([]);
}, 600_000);
