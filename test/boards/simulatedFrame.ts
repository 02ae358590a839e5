import { createFrameModel } from "../../src/main/vexilo/simulator/model.ts";
import { type BoardTraits, SimulatedBoard } from "./simulatedBoard.ts";

export interface FrameTraits extends BoardTraits {
  /** Its bootloader's version word. */
  bootVersion: number;
  mcuType: number;
  /** Older bootloaders take packets in silence. */
  answersPackets: boolean;
  /** Its bootloader refuses images that are made for another. */
  hardware: string;
  /** It has lost its application and waits in its bootloader. */
  stuck: boolean;
  /** How long it is off the bus when it restarts. */
  restartMs: number;
  /** No other frame has the same, unless it is given. */
  mcuId: number;
}

/** Commands of the writing board, which the tool's simulator doesn't know or answers alike for all. */
const boardCommands = new Set([0xa301, 0xa900, 0xa901, 0xa90c]);
const mcuIdCommand = 0xa813;
let framesMade = 0;

/**
 * A touch frame below the link: a writing board that also obeys the test tool. After the reset it leaves the bus and
 * comes back as a bootloader, under another path. That erases the application at the begin, keeps what it is sent,
 * and starts it only if the checksum is right.
 */
export class SimulatedFrame extends SimulatedBoard {
  readonly model = createFrameModel();
  readonly own: FrameTraits;
  inBootloader = false;
  /** What the bootloader has been sent since it last erased; null while the application is the factory's. */
  flashed: Buffer | null = null;
  /** Somebody pulls the plug when this packet arrives. */
  pulledAtPacket: number | null = null;
  #announced: { length: number; checksum: number } | null = null;
  #hasApplication: boolean;
  #restarting: NodeJS.Timeout | undefined;
  readonly #factoryCalibration = this.model.calibration.live;

  constructor(traits: Partial<FrameTraits> = {}) {
    super({ product: "Touch frame", descriptor: "TF-86", ...traits });
    const usual = { bootVersion: 0x1606, mcuType: 1, answersPackets: true, hardware: "TF" };
    this.own = { ...usual, stuck: false, restartMs: 30, mcuId: ++framesMade, ...this.traits };
    this.#hasApplication = !this.own.stuck;
    this.#become(this.own.stuck);
  }

  override entries() {
    return super.entries().slice(0, this.inBootloader ? 1 : undefined);
  }

  override plug() {
    this.#become(!this.#hasApplication);
  }

  override unplug() {
    clearTimeout(this.#restarting);
    super.unplug();
  }

  /** One of the keys at its edge goes down (1), moves (2) or comes up (3). */
  touchKey(index: number, status: number) {
    this.report(0xab, 0x02, 0, 0, status, index);
  }

  print(text: string) {
    this.report(0xfa, ...Buffer.from(text));
  }

  /** Sends a report of its own, given from byte 1 on. */
  report(...bytes: number[]) {
    const report = Buffer.alloc(64);
    report.set([0xfd, ...bytes]);
    this.send(report);
  }

  #become(bootloader: boolean) {
    const { path, vendorId, productId, release, bootVersion } = this.own;
    const identity = bootloader
      ? { path: `${path}-boot`, vendorId: 0x1101, productId: 0xffff, release: bootVersion }
      : { path, vendorId, productId, release };
    Object.assign(this.traits, identity);
    this.inBootloader = bootloader;
    this.#announced = null;
    this.plugged = true;
    // What wasn't saved went with the power.
    const { calibration, state } = this.model;
    calibration.live = calibration.lastSave ?? this.#factoryCalibration;
    Object.assign(state, { touchEn: 1, ledOn: 1 });
  }

  /** Its answer still gets out. */
  #restart(asBootloader: boolean) {
    this.#restarting = setTimeout(() => {
      this.unplug();
      this.#restarting = setTimeout(() => this.#become(asBootloader), this.own.restartMs);
    }, 5);
  }

  protected override obey(command: Buffer): Buffer | null {
    if ((command[0] === 0xfb) !== this.inBootloader) return null;
    if (this.inBootloader) return this.#obeyBootloader(command);
    const name = command.readUInt16BE(1);
    if (name === 0xa800 && command.readUInt16BE(5) === 0xaa55) this.#restart(false);
    if (name === 0xa800 && command.toString("hex", 5, 13) === "0100000000aa550a") this.#restart(true);
    const asBoard = super.obey(command);
    if (boardCommands.has(name)) return asBoard;
    const answer = this.model.handleCommand(command);
    if (name === mcuIdCommand) answer?.set([1, 0, this.own.mcuId], 3);
    return answer;
  }

  #obeyBootloader(command: Buffer): Buffer | null {
    const answer = Buffer.alloc(64);
    answer.set([0xfb, 0xa0, command[2]! + 0x80]);
    switch (command[2]) {
      case 0x00:
        answer[5] = this.own.mcuType;
        if (this.own.answersPackets) answer.set([0xaa, 0x55, 1], 10);
        break;
      case 0x01:
        answer[5] = this.#begin(command) ? 1 : 0;
        break;
      case 0x02:
        return this.#keep(command) && this.own.answersPackets ? answer : null;
      case 0x03: {
        const sum = this.flashed?.reduce((total, byte) => total + byte, 0) ?? 0;
        if (this.#announced) this.#hasApplication = (sum + this.#announced.checksum) % 0x10000 === 0;
        this.#restart(!this.#hasApplication);
      }
    }
    return answer;
  }

  #begin(command: Buffer): boolean {
    const plain = Buffer.from(command.map((byte) => byte ^ command[5]!));
    if (command[32] !== 0xaa || plain.toString("latin1", 9, 29).trimEnd() !== this.own.hardware) return false;
    this.#announced = { length: plain.readUIntLE(33, 3), checksum: plain.readUInt16LE(6) };
    this.flashed = Buffer.alloc(this.#announced.length, 0xff);
    this.#hasApplication = false;
    return true;
  }

  #keep(packet: Buffer): boolean {
    const index = packet.readUInt16LE(4);
    if (index === this.pulledAtPacket) {
      this.pulledAtPacket = null;
      this.unplug();
      return false;
    }
    if (!this.#announced || !this.flashed || packet[6] !== 56) return false;
    packet.copy(this.flashed, index * 56, 8);
    return true;
  }
}
