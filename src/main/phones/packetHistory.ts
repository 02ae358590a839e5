const maxHistory = 20_000;
const blockBytes = 2 ** 20;

/** Holds frames one behind the other, so that thousands of them are sent in a few pieces and never copied again. */
interface Block {
  bytes: Buffer;
  start: number;
  end: number;
}

/** What a viewer who comes late has to be told: the last style, and the drawing since it was last replaced. */
export function createPacketHistory() {
  let style: Buffer | undefined;
  let blocks: Block[] = [];
  /** Of the frames in the blocks. */
  let lengths: number[] = [];

  function append(frame: Buffer): void {
    let block = blocks.at(-1);
    if (!block || block.end + frame.length > block.bytes.length) {
      block = { bytes: Buffer.allocUnsafeSlow(Math.max(blockBytes, frame.length)), start: 0, end: 0 };
      blocks.push(block);
    }
    block.end += frame.copy(block.bytes, block.end);
    lengths.push(frame.length);
  }

  function dropOldest(): void {
    const [block] = blocks;
    if (!block) return;
    block.start += lengths.shift() ?? 0;
    if (block.start === block.end) blocks.shift();
  }

  return {
    /** Keeps the frame in which the packet was sent. */
    remember(packet: string, frame: Buffer): void {
      const kind = /^\{"t":"(\w+)"/.exec(packet)?.[1];
      if (kind === "style") style = frame;
      if (kind === "clear" || kind === "snapBegin") [blocks, lengths] = [[], []];
      if (kind === "snapBegin" || kind === "snapEnd" || kind === "hidf" || kind === "stroke") append(frame);
      if (lengths.length > maxHistory) dropOldest();
    },
    replay(): Buffer[] {
      const drawing = blocks.map(({ bytes, start, end }) => bytes.subarray(start, end));
      return style ? [style, ...drawing] : drawing;
    },
  };
}
