import { expect, test } from "vitest";
import { firmwareImage } from "../../../../test/boards/firmware.ts";
import { readLegacyImage, resolveAppLengths } from "./image.ts";

test.each([
  [0x1507, 1, 55_296, 3000],
  [0x1507, 1, 65_536, 3000],
  [0x1910, 1, 163_830, 63],
  [0x2311, 3, 259_864, 63],
  [0x2311, 2, 259_864, 61],
])(
  "bootloader %i on MCU %i reads a file of %i bytes that counts in 16 bits as %i",
  (version, mcu, fileLength, read) => {
    const { file } = firmwareImage({ fileLength, payloadLength: 3000 });
    file.copyWithin(64, 63, 65);
    const image = readLegacyImage(file, resolveAppLengths(version, mcu));
    expect(typeof image === "number" ? image : image.writeLength).toBe(read);
  },
);
