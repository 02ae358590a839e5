import { EventEmitter } from "node:events";
import type { Device } from "node-hid";
import { type Contact, keyReport, outlineEnd, outlineReports, touchReports } from "./reports.ts";

export interface BoardTraits {
  path: string;
  vendorId: number;
  productId: number;
  product: string;
  release: number;
  /** Its answer to the descriptor query; an empty one makes it no writing board. */
  descriptor: string;
  interactive: boolean;
  position: number;
  widthMm: number;
  heightMm: number;
  checksum: number;
}

/** How a board treats a command. */
export type Manner = "answer" | "acknowledge" | "wrong" | "silent" | { afterMs: number };

/** What a board sees of a program that has opened it. */
class OpenBoard extends EventEmitter {
  private readonly board: SimulatedBoard;
  constructor(board: SimulatedBoard) {
    super();
    this.board = board;
  }
  async write(command: Buffer): Promise<number> {
    if (!this.board.handles.has(this)) throw new Error("device has been closed");
    this.board.take(Buffer.from(command));
    return command.length;
  }
  async close(): Promise<void> {
    this.board.handles.delete(this);
    this.removeAllListeners();
  }
}

/** A writing board without its hardware: it is listed, opened, read and written like a real one. */
export class SimulatedBoard {
  readonly traits: BoardTraits;
  readonly handles = new Set<OpenBoard>();
  /** Every command received, oldest first. */
  readonly commands: Buffer[] = [];
  plugged = true;
  /** Where it is plugged in, on a system that tells that. */
  socket: string | null = null;
  /** Another program holds it, or the user has no right to it. */
  refusesOpen = false;
  /** It takes this long to open. */
  openMs = 0;
  sendsOutlines = false;
  lamp: number | null = null;
  manner: (command: Buffer) => Manner = () => "answer";

  constructor(traits: Partial<BoardTraits> = {}) {
    this.traits = {
      path: "/dev/hidraw1",
      vendorId: 0x1101,
      productId: 0x0021,
      product: "Wall board",
      release: 0x0102,
      descriptor: "WB-86",
      interactive: true,
      position: 1,
      widthMm: 1600,
      heightMm: 900,
      checksum: 0xbeef,
      ...traits,
    };
  }

  /** Its entries in the system's list: three collections of the writing interface and a second interface. */
  entries(): Device[] {
    if (!this.plugged) return [];
    const { path, vendorId, productId, product, release } = this.traits;
    const entry = { path, vendorId, productId, product, release, interface: 0 };
    return [entry, entry, entry, { ...entry, path: `${path}-keys`, interface: 1 }];
  }

  async open(): Promise<OpenBoard> {
    if (this.openMs > 0) await new Promise((resolve) => setTimeout(resolve, this.openMs));
    if (!this.plugged || this.refusesOpen) {
      throw new Error(`cannot open device with path ${this.traits.path}`);
    }
    const handle = new OpenBoard(this);
    this.handles.add(handle);
    return handle;
  }

  send(...reports: Uint8Array[]) {
    for (const report of reports) {
      for (const handle of this.handles) handle.emit("data", Buffer.from(report));
    }
  }

  touch(contacts: Contact[], pressure = 0) {
    this.send(...touchReports(contacts, pressure));
  }

  outline(contactId: number, vertices: { x: number; y: number }[]) {
    this.send(...outlineReports(contactId, vertices));
  }

  endOutline(contactId: number) {
    this.send(outlineEnd(contactId));
  }

  press(action: number) {
    this.send(keyReport(action), keyReport(action, false));
  }

  /** The next read fails; the library tells it once, with a text, and reads no more. */
  failRead() {
    const failing = [...this.handles];
    this.handles.clear();
    for (const handle of failing) handle.emit("error", "could not read from HID device");
  }

  unplug() {
    this.plugged = false;
    this.sendsOutlines = false;
    this.failRead();
  }

  plug() {
    this.plugged = true;
  }

  take(command: Buffer) {
    this.commands.push(command);
    const manner = this.manner(command);
    if (manner === "silent") return;
    const answer = this.obey(command);
    if (!answer) return;
    if (manner === "acknowledge") answer.fill(0).set([0xfd, 0xfe, 0x81]);
    if (manner === "wrong") answer[2] = command[2]!;
    const afterMs = typeof manner === "object" ? manner.afterMs : 0;
    setTimeout(() => this.send(answer), afterMs);
  }

  protected obey(command: Buffer): Buffer | null {
    const answer = Buffer.alloc(64);
    answer.set([0xfd, command[1]!, (command[2]! + 0x80) & 0xff]);
    const { traits } = this;
    switch (command.readUInt16BE(1)) {
      case 0xa301:
        answer[3] = Buffer.byteLength(traits.descriptor);
        answer.write(traits.descriptor, 5);
        break;
      case 0xa900:
        answer[5] = traits.interactive ? 1 : 0;
        answer[6] = traits.position;
        answer.writeUInt16LE(traits.widthMm, 12);
        answer.writeUInt16LE(traits.heightMm, 14);
        answer.writeUInt16LE(traits.checksum, 16);
        break;
      case 0xa500:
        answer.writeUInt16LE(traits.widthMm, 52);
        answer.writeUInt16LE(traits.heightMm, 54);
        break;
      case 0xa901:
        traits.position = command[5]!;
        break;
      case 0xa90c:
        this.lamp = command[5]!;
        break;
      case 0xa818:
        this.sendsOutlines = command[5] === 1 && command[6] === 1;
        break;
    }
    return answer;
  }
}
