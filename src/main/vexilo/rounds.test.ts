import { expect, test, vi } from "vitest";
import { firmwareImage } from "../../../test/boards/firmware.ts";
import { framesOf, startService } from "../../../test/boards/frameService.ts";
import { SimulatedFrame } from "../../../test/boards/simulatedFrame.ts";
import { seededNumbers } from "../../../test/support/seeded.ts";

// People press, pull and plug at random while frames are updated. ROUNDS=500 plays as many.

const rounds = Number(process.env.ROUNDS ?? 30);
const { file } = firmwareImage({ payloadLength: 400 });

vi.mock("node:fs/promises", async (importOriginal) => ({
  ...(await importOriginal<typeof import("node:fs/promises")>()),
  readFile: async () => file,
}));

const isReset = (command: Buffer) => command.toString("hex", 0, 13) === "fda8000000" + "0100000000aa550a";
const isPacket = ([id, , sub]: Buffer) => id === 0xfb && (sub === 0x01 || sub === 0x02);

/** Frames on a computer with sockets. Linux gives each the lowest free path, Windows the socket's own. */
function plugBoard(count: number, isLinux: boolean, { below, pick }: ReturnType<typeof seededNumbers>) {
  const lastIn = new Map<string, SimulatedFrame>();
  let sockets = 0;

  function createFrame(index: number): SimulatedFrame {
    const restartMs = pick([30, 700, 2500]);
    const frame = new SimulatedFrame({ descriptor: `F${index}`, stuck: below(4) === 0, restartMs });
    frame.unplug();
    Object.defineProperty(frame.own, "path", {
      get() {
        if (!isLinux) return `${frame.socket}&col03`;
        const taken = frames
          .filter((each) => each.plugged)
          .map(({ traits }) => Number.parseInt(traits.path.slice(11), 10));
        return `/dev/hidraw${[1, 2, 3, 4].find((number) => !taken.includes(number))}`;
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

async function play(seed: number): Promise<string[]> {
  const random = seededNumbers(seed * 7919 + 1);
  const startedAt = performance.now();
  const { below, pick } = random;
  const faults: string[] = [];
  const story: string[] = [];
  const tell = (what: string) => story.push(`${Math.round(performance.now() - startedAt)} ms: ${what}`);
  const isLinux = below(2) === 0;
  const { frames, pulled, pull, plugIn } = plugBoard(2 + below(2), isLinux, random);
  const nameOf = (frame: SimulatedFrame | undefined) => `F${frame ? frames.indexOf(frame) : "-"}`;
  const { service } = startService(framesOf(frames, isLinux ? "linux" : "win32"));

  /** What was chosen by each start, the last one at the end. */
  const chosen: (SimulatedFrame | undefined)[] = [];
  const deafUntil = new Map<SimulatedFrame, number>();
  const warned = new Set(frames.filter(({ inBootloader }) => inBootloader));
  let selected = "";
  /** It is being updated, and meant again for as long as nothing else is selected. */
  let away: { frame: SimulatedFrame; path: string; since: number; hasCome: boolean } | null = null;
  for (const frame of frames) {
    let wasSilent = false;
    frame.manner = (command) => {
      if (isReset(command)) {
        away = { frame, path: frame.traits.path, since: performance.now(), hasCome: false };
        selected = frame.traits.path;
      }
      const path = away?.frame === frame ? away.path : selected;
      if (command[0] === 0xfb) away = { frame, path, since: 0, hasCome: true };
      if (command[0] === 0xfb || isReset(command)) {
        const isMeant =
          isReset(command) || isPacket(command) ? chosen.at(-1) === frame : chosen.includes(frame);
        const sent = `${nameOf(frame)} was sent ${command.toString("hex", 0, 3)}`;
        if (!isMeant) faults.push(sent);
        tell(sent);
      }
      if (command[0] === 0xfb && performance.now() < (deafUntil.get(frame) ?? 0)) return "silent";
      // A command that is repeated gets through.
      wasSilent = !wasSilent && below(50) === 0;
      return wasSilent ? "silent" : "answer";
    };
  }

  function choose(): SimulatedFrame | undefined {
    const { connected, device } = service.getState();
    const plugged = frames.filter((frame) => frame.plugged);
    const at = (path: string | undefined) => plugged.find(({ traits }) => traits.path === path);
    if (connected) return at(device?.path);
    const isAway = away && !away.hasCome && !away.frame.plugged && performance.now() - away.since < 8000;
    if (away?.path === selected && (isAway || (away.frame.plugged && away.frame.inBootloader)))
      return away.frame;
    const waiting = at(selected);
    if (waiting?.inBootloader) return waiting;
    const [alone, ...others] = plugged;
    const isMeant = alone?.inBootloader || !selected || alone?.traits.path === selected;
    return isMeant && others.length === 0 ? alone : undefined;
  }

  async function pass(ms: number): Promise<void> {
    for (let past = 0; past < ms; past += 50) {
      await vi.advanceTimersByTimeAsync(50);
      const { matchErr, doneErr, phase } = service.firmStatus();
      selected ||= service.getState().device?.path ?? "";
      const isBack = away?.frame.plugged && !away.frame.inBootloader && performance.now() - away.since > 50;
      if (isBack || phase === "done") away = null;
      const last = chosen.at(-1);
      if (last && (matchErr || doneErr)) warned.add(last);
    }
  }

  /** The tool opens again only after that. */
  async function close(): Promise<void> {
    let isOver = false;
    void service.shutdown().then(() => {
      isOver = true;
    });
    for (let waited = 0; !isOver && waited < 60_000; waited += 100) await pass(100);
    if (!isOver) faults.push("the tool doesn't end");
    away = null;
  }

  const actions = {
    start() {
      // A frame that is being written stays the one that is meant.
      if (!service.isFlashing()) chosen.push(choose());
      const frame = chosen.at(-1);
      if (frame?.inBootloader) away = { frame, path: selected, since: 0, hasCome: true };
      tell(`this means ${nameOf(chosen.at(-1))}`);
      void service.firmStart("image.bin");
    },
    stop: () => void service.firmStop(),
    redetect: () => void service.redetect(),
    connect() {
      selected = pick(frames).traits.path;
      void service.connect(selected);
    },
    pull: () => pull(pick(frames)),
    async plug() {
      const frame = pick([...pulled]);
      // Windows doesn't tell the socket, so a bootloader that comes while a frame restarts is taken for that one.
      if (frame?.inBootloader && !isLinux) await pass(9000);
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
    /** One frame takes another's place. */
    async swap() {
      pull(pick(frames));
      await pass(pick([50, 1000]));
      await actions.plug();
    },
    calibrate: () => void service.calibSet("sendCal4", { pts: [{ x: below(99), y: below(99) }] }),
    close,
  };
  const names = Object.keys(actions) as (keyof typeof actions)[];

  for (let step = 0; step < 15; step++) {
    const name = below(4) === 0 ? "start" : pick(names);
    const states = frames.map((frame) => (!frame.plugged ? "off" : frame.inBootloader ? "bootloader" : "on"));
    tell(`${name}, with the frames ${states.join(", ")}`);
    await actions[name]();
    await pass(pick([50, 200, 1000, 4000]));
  }
  await pass(9000);
  pulled.forEach(plugIn);
  await pass(2000);
  await close();
  for (const frame of frames) {
    if (frame.inBootloader && !warned.has(frame))
      faults.push(`${nameOf(frame)} was left in its bootloader without a word`);
    const { state, calibration } = frame.model;
    if (state.touchEn === 0) faults.push(`${nameOf(frame)} was left without touch`);
    if (calibration.live.cal4[0]!.x < 99) faults.push(`${nameOf(frame)} was left with points of a trial`);
    if (frame.handles.size > 0) faults.push(`${nameOf(frame)} is held`);
  }
  return faults.length > 0 ? [`seed ${seed}`, ...story, ...faults] : [];
}

test("no frame is touched but the chosen one, and none is left behind", async () => {
  vi.useFakeTimers();
  for (let seed = 1; seed <= rounds; seed++) expect(await play(seed)).toEqual([]);
}, 600_000);
