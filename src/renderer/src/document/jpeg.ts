/*
 * Packs a picture as a JPEG whose colours can be as sharp as its shapes. The platform's own JPEGs have that only at
 * full quality, which takes four times the room. All tables are those of the standard, the steps at a quality of 92 %.
 */

/** Of the blocks that are packed by themselves, in pixels. */
const side = 8;

/** The steps to which a block's frequencies are rounded, those of brightness and those of colour. */
const steps = [
  [
    [3, 2, 2, 3, 4, 6, 8, 10],
    [2, 2, 2, 3, 4, 9, 10, 9],
    [2, 2, 3, 4, 6, 9, 11, 9],
    [2, 3, 4, 5, 8, 14, 13, 10],
    [3, 4, 6, 9, 11, 17, 16, 12],
    [4, 6, 9, 10, 13, 17, 18, 15],
    [8, 10, 12, 14, 16, 19, 19, 16],
    [12, 15, 15, 16, 18, 16, 16, 16],
  ].flat(),
  [
    [3, 3, 4, 8, 16, 16, 16, 16],
    [3, 3, 4, 11, 16, 16, 16, 16],
    [4, 4, 9, 16, 16, 16, 16, 16],
    [8, 11, 16, 16, 16, 16, 16, 16],
    Array<number>(32).fill(16),
  ].flat(),
] as const;

/** A block's places from the lowest frequency to the highest, which is the order of the file. */
const zigzag = Array.from({ length: side * side }, (_, place) => place).sort((a, b) => {
  const [diagonal, other] = [a, b].map((place) => (place >> 3) + (place & 7)) as [number, number];
  return diagonal - other || (diagonal % 2 === 0 ? b - a : a - b);
});

const bytes = (hex: string) => Array.from(hex.matchAll(/\S\S/g), ([pair]) => Number.parseInt(pair, 16));

/** How many codes of 1, 2, … 16 bits there are, then what they stand for. */
const levelCodes = bytes("00010501010101010100000000000000000102030405060708090a0b");
const detailCodes = bytes(
  `0002010303020403050504040000017d
  01020300041105122131410613516107227114328191a1082342b1c11552d1f02433627282090a161718191a25262728
  292a3435363738393a434445464748494a535455565758595a636465666768696a737475767778797a83848586878889
  8a92939495969798999aa2a3a4a5a6a7a8a9aab2b3b4b5b6b7b8b9bac2c3c4c5c6c7c8c9cad2d3d4d5d6d7d8d9dae1e2
  e3e4e5e6e7e8e9eaf1f2f3f4f5f6f7f8f9fa`,
);

/** By what it stands for: a code and its length in bits. */
function readCodes(table: readonly number[]) {
  const [codes, lengths] = [new Uint16Array(256), new Uint8Array(256)];
  let [code, next] = [0, 16];
  for (let length = 1; length <= 16; length++) {
    for (let left = table[length - 1]!; left > 0; left--) {
      codes[table[next]!] = code++;
      lengths[table[next++]!] = length;
    }
    code <<= 1;
  }
  return { codes, lengths };
}

/** Turns eight values into their frequencies, each times a factor of its own. */
function transform(block: Float32Array, at: number, step: number): void {
  const first = block[at]!;
  const second = block[at + step]!;
  const third = block[at + 2 * step]!;
  const fourth = block[at + 3 * step]!;
  const fifth = block[at + 4 * step]!;
  const sixth = block[at + 5 * step]!;
  const seventh = block[at + 6 * step]!;
  const eighth = block[at + 7 * step]!;

  const outer = first + eighth + fourth + fifth;
  const inner = second + seventh + third + sixth;
  const even = first + eighth - fourth - fifth;
  const turned = (second + seventh - third - sixth + even) * Math.SQRT1_2;
  block[at] = outer + inner;
  block[at + 4 * step] = outer - inner;
  block[at + 2 * step] = even + turned;
  block[at + 6 * step] = even - turned;

  const edge = first - eighth;
  const low = fourth - fifth + third - sixth;
  const high = second - seventh + edge;
  const middle = (third - sixth + second - seventh) * Math.SQRT1_2;
  const shared = (low - high) * 0.382683433;
  const lower = 0.5411961 * low + shared;
  const higher = 1.306562965 * high + shared;
  block[at + 5 * step] = edge - middle + lower;
  block[at + 3 * step] = edge - middle - lower;
  block[at + step] = edge + middle + higher;
  block[at + 7 * step] = edge + middle - higher;
}
const factors = [1, 1.387039845, 1.306562965, 1.175875602, 1, 0.785694958, 0.5411961, 0.275899379];
/** What a frequency is multiplied by, in the order of the file. */
const [light, sharpColor] = steps.map((table) =>
  Float32Array.from(
    zigzag,
    (place) => 1 / (table[place]! * factors[place >> 3]! * factors[place & 7]! * side),
  ),
) as [Float32Array, Float32Array];
/** Half as sharp both ways, as the colours of an ordinary JPEG: nobody sees more in a photograph. */
const softColor = sharpColor.map((scale, index) => ((zigzag[index]! & 0b100_100) === 0 ? scale : 0));

function head(width: number, height: number): Uint8Array<ArrayBuffer> {
  const segment = (marker: number, ...data: number[]) => [
    0xff,
    marker,
    (data.length + 2) >> 8,
    (data.length + 2) & 255,
    ...data,
  ];
  const size = [height >> 8, height & 255, width >> 8, width & 255];
  return Uint8Array.of(
    ...[0xff, 0xd8],
    ...segment(0xe0, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0),
    ...steps.flatMap((table, index) => segment(0xdb, index, ...zigzag.map((place) => table[place]!))),
    ...segment(0xc0, 8, ...size, 3, 1, 0x11, 0, 2, 0x11, 1, 3, 0x11, 1),
    ...segment(0xc4, 0x00, ...levelCodes),
    ...segment(0xc4, 0x10, ...detailCodes),
    ...segment(0xda, 3, 1, 0, 2, 0, 3, 0, 0, 63, 0),
  );
}

/**
 * Takes the rows of an opaque picture from the top down, in RGBA and a multiple of 8 at a time but for the last, with a
 * function that tells where the colours have to be sharp.
 */
export function createJpeg(width: number, height: number) {
  const parts = [head(width, height)];
  const [levels, details] = [readCodes(levelCodes), readCodes(detailCodes)];
  /** One row of blocks, of which a value takes 27 bits at most, and twice the bytes if all are 255. */
  const row = new Uint8Array(Math.ceil(width / side) * 3 * side * side * 7 + 8);
  let length = 0;
  let bits = 0;
  let waiting = 0;

  function write(value: number, count: number): void {
    bits = (bits << count) | value;
    waiting += count;
    while (waiting >= 8) {
      waiting -= 8;
      const byte = (bits >> waiting) & 255;
      row[length++] = byte;
      // Otherwise it would begin a marker.
      if (byte === 255) row[length++] = 0;
    }
    bits &= (1 << waiting) - 1;
  }

  /** A number as the count of its bits, coded together with the zeros before it, and the bits. */
  function writeNumber({ codes, lengths }: typeof levels, zeros: number, value: number): void {
    const size = 32 - Math.clz32(Math.abs(value));
    const symbol = 16 * zeros + size;
    write(codes[symbol]!, lengths[symbol]!);
    if (size > 0) write(value < 0 ? value + (1 << size) - 1 : value, size);
  }

  function writeBlock(block: Float32Array, scale: Float32Array, levelBefore: number): number {
    for (let at = 0; at < side * side; at += side) transform(block, at, 1);
    for (let at = 0; at < side; at++) transform(block, at, side);
    const level = Math.round(block[0]! * scale[0]!);
    writeNumber(levels, 0, level - levelBefore);
    let zeros = 0;
    for (let index = 1; index < side * side; index++) {
      const value = Math.round(block[zigzag[index]!]! * scale[index]!);
      if (value === 0) {
        zeros++;
        continue;
      }
      for (; zeros > 15; zeros -= 16) write(details.codes[0xf0]!, details.lengths[0xf0]!);
      writeNumber(details, zeros, value);
      zeros = 0;
    }
    if (zeros > 0) write(details.codes[0]!, details.lengths[0]!);
    return level;
  }

  const [lights, blues, reds] = [new Float32Array(64), new Float32Array(64), new Float32Array(64)];
  let [lightLevel, blueLevel, redLevel] = [0, 0, 0];

  return {
    add(rows: Uint8ClampedArray, isSharp: (x: number, y: number) => boolean): void {
      const count = rows.length / (4 * width);
      for (let top = 0; top < count; top += side) {
        for (let left = 0; left < width; left += side) {
          for (let place = 0; place < side * side; place++) {
            // A block that reaches over the edge goes on with the last pixel.
            const x = Math.min(left + (place & 7), width - 1);
            const at = 4 * (Math.min(top + (place >> 3), count - 1) * width + x);
            const r = rows[at]!;
            const b = rows[at + 2]!;
            const y = 0.299 * r + 0.587 * rows[at + 1]! + 0.114 * b;
            lights[place] = y - 128;
            blues[place] = (b - y) / 1.772;
            reds[place] = (r - y) / 1.402;
          }
          const color = isSharp(left, top) ? sharpColor : softColor;
          lightLevel = writeBlock(lights, light, lightLevel);
          blueLevel = writeBlock(blues, color, blueLevel);
          redLevel = writeBlock(reds, color, redLevel);
        }
        parts.push(row.slice(0, length));
        length = 0;
      }
    },
    finish(): Blob {
      write(0x7f, 7);
      parts.push(row.slice(0, length), Uint8Array.of(0xff, 0xd9));
      return new Blob(parts, { type: "image/jpeg" });
    },
  };
}
