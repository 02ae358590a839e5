interface ImageOptions {
  /** The usual one fits bootloader 0x1606, which the simulator and the simulated frames have. */
  fileLength?: number;
  payloadLength?: number;
  hardware?: string;
}

/** A sound firmware file, and the bytes that a frame holds after it was written. */
export function firmwareImage({
  fileLength = 131_072,
  payloadLength = 3000,
  hardware = "TF",
}: ImageOptions = {}) {
  const key = 0x5a;
  // What follows the payload in the file is not to be written.
  const file = Buffer.from(Array.from({ length: fileLength }, (_, at) => (at * 31 + (at >> 8)) % 251));
  const payload = Buffer.from(file.subarray(256, 256 + payloadLength));
  const header = Buffer.alloc(256);
  header.writeUIntLE(payloadLength, 63, 3);
  header.writeUInt16LE((0x10000 - (payload.reduce((sum, byte) => sum + byte, 0) % 0x10000)) % 0x10000, 66);
  header.write(hardware.padEnd(20), 70, "latin1");
  file.set(header.map((byte) => byte ^ key));
  return { file, payload };
}
