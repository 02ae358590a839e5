// Firmware images, and which of them a bootloader takes.

/** What the steps of an update answer. */
export const RESULT = {
  OK: 0,
  WRITE_FAILED: 1,
  UNANSWERED: 38,
  NO_REPLY: 39,
  NO_LINK: 40,
  UNREADABLE: 60,
  WRONG_LENGTH: 61,
  REFUSED: 62,
  CORRUPT: 63,
  UNKNOWN_BOOTLOADER: 64,
} as const;

/** The lengths of the files that a bootloader takes. */
interface AppLengths {
  len: number;
  len1: number;
  len2: number;
}

/** All three lengths of a bootloader that isn't known. */
const UNKNOWN_LENGTH = 32767;

/** Lengths left out are the same as the first. */
type Row = [len: number, len1?: number, len2?: number];

/** By the bootloader's version word. */
const appLengths = new Map<number, Row>([
  [0x1305, [53248]],
  [0x1410, [55296]],
  [0x1507, [65536, 55296]],
  [0x1606, [131072]],
  [0x1809, [262144]],
  [0x1812, [245760]],
  [0x1910, [129024, 151552, 163830]],
  [0x2006, [200704]],
  [0x2103, [128896, 163840]],
  [0x2104, [114688, 229376]],
  [0x2105, [128768, 163830, 129024]],
  [0x2107, [128640]],
  [0x2201, [260000]],
  [0x2204, [196608]],
  [0x2301, [204544]],
  [0x2302, [259872]],
  [0x2303, [258048]],
  [0x2306, [165888]],
  [0x2307, [165880, 169984, 172288]],
  [0x2308, [259870]],
  [0x2309, [163838]],
  [0x2310, [163834, 259856]],
  [0x2404, [614400]],
  [0x2405, [259860, 165888]],
  [0x2406, [165880, 172288, 259854]],
  [0x2407, [259852]],
  [0x2502, [614392]],
  [0x2503, [614384]],
  [0x2504, [614376]],
]);

/** Bootloader 0x2311 runs on two MCUs. */
const appLengthsByMcu: Record<number, Row> = { 2: [259868], 3: [259868, 259864] };

export function resolveAppLengths(version: number, mcuType: number): AppLengths {
  const word = version & 0xffff;
  const row = word === 0x2311 ? appLengthsByMcu[mcuType] : appLengths.get(word);
  const [len, len1 = len, len2 = len] = row ?? [UNKNOWN_LENGTH];
  return { len, len1, len2 };
}

/** An image of the form that this tool writes, checked. */
export interface LegacyFirmImage {
  /** Its header's fields are stored XOR-ed with the key, and go to the bootloader as they are stored. */
  file: Buffer;
  key: number;
  writeLength: number;
  /** The payload, with zeros after it. */
  appBuf: Buffer;
}

const headerLength = 256;
const longestWrite = 917_504;
/** The first bootloaders, known by these lengths, count the payload in 16 bits. */
const shortCounted = [53248, 55296, 65536];

/** The image, or the result that refuses it. */
export function readLegacyImage(file: Buffer, { len, len1, len2 }: AppLengths): LegacyFirmImage | number {
  if (len === UNKNOWN_LENGTH) return RESULT.UNKNOWN_BOOTLOADER;
  if (![len, len1, len2].includes(file.length)) return RESULT.WRONG_LENGTH;
  const key = file.readUInt8(69);
  const header = Buffer.from(file.subarray(0, headerLength).map((byte) => byte ^ key));
  const writeLength = shortCounted.includes(len) ? header.readUInt16LE(64) : header.readUIntLE(63, 3);
  if (writeLength === 0 || writeLength > Math.min(file.length - headerLength, longestWrite))
    return RESULT.CORRUPT;
  const appBuf = Buffer.alloc(file.length);
  file.copy(appBuf, 0, headerLength, headerLength + writeLength);
  const checksum = -appBuf.reduce((sum, byte) => sum + byte, 0) & 0xffff;
  return checksum === header.readUInt16LE(66) ? { file, key, writeLength, appBuf } : RESULT.CORRUPT;
}

const QL_FW_MAGIC = "QLBL";
const QL_FW_HDR_VER = 1;
const QL_FW_HDR_SIZE = 64;

interface FirmImageHeader {
  hdrVer: number;
  hdrSize: number;
  imageSize: number;
  imageCrc: number;
}

let crcTable: Uint32Array | undefined;

function qlCrc32IsoHdlc(bytes: Uint8Array): number {
  crcTable ??= Uint32Array.from({ length: 256 }, (_, byte) => {
    let crc = byte;
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1;
    return crc;
  });
  let crc = ~0;
  for (const byte of bytes) crc = crcTable[(crc ^ byte) & 0xff]! ^ (crc >>> 8);
  return ~crc >>> 0;
}

/** Kind 1 is the newer form with a header of its own, which this tool knows but doesn't write. */
export function identifyFirmImage(file: Buffer): {
  kind: 0 | 1;
  code: number;
  header: FirmImageHeader | null;
} {
  if (file.length < QL_FW_HDR_SIZE || file.toString("latin1", 0, 4) !== QL_FW_MAGIC) {
    return { kind: 0, code: RESULT.OK, header: null };
  }
  const header = {
    hdrVer: file.readUInt16LE(4),
    hdrSize: file.readUInt16LE(6),
    imageSize: file.readUInt32LE(8),
    imageCrc: file.readUInt32LE(12),
  };
  const image = file.subarray(QL_FW_HDR_SIZE);
  const isSound =
    header.hdrVer === QL_FW_HDR_VER &&
    header.hdrSize === QL_FW_HDR_SIZE &&
    header.imageSize === image.length &&
    header.imageCrc === qlCrc32IsoHdlc(image);
  return isSound ? { kind: 1, code: RESULT.OK, header } : { kind: 1, code: RESULT.CORRUPT, header: null };
}
