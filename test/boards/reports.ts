/** Raw 64-byte reports as a writing board sends them. Positions are 0 to 1 of the board. */

const reportLength = 64;
/**
 * Six records of 10 bytes from byte 1 on end at byte 60, which leaves byte 61 for the count and 62
 * to 63 for the pressure.
 */
const contactsInReport = 6;
/**
 * Fourteen vertices of 4 bytes from byte 8 on end at byte 63, the last of the report.
 */
const verticesInReport = 14;
const coordMax = 32767;

export interface Contact {
  id: number;
  /** Default true. */
  pressed?: boolean;
  x: number;
  y: number;
  /** In 0.1 mm; default 30. */
  width?: number;
  height?: number;
}

/**
 * The first argument lands in byte 1, behind 0xfd; bytes that aren't given stay 0.
 */
function report(...bytes: number[]): Buffer {
  const built = Buffer.alloc(reportLength);
  built.set([0xfd, ...bytes]);
  return built;
}

/**
 * Position 0.5 becomes 16384 and 1 becomes 32767; a negative one makes writeUInt16LE throw.
 */
const raw = (position: number) => Math.round(position * coordMax);

/** One frame; more than six contacts take several reports. */
export function touchReports(contacts: Contact[], pressure = 0): Buffer[] {
  const reports: Buffer[] = [];
  for (let first = 0; first < contacts.length; first += contactsInReport) {
    const built = report();
    contacts.slice(first, first + contactsInReport).forEach((contact, record) => {
      const at = 1 + record * 10;
      built[at] = contact.pressed === false ? 0x00 : 0x07;
      built[at + 1] = contact.id;
      built.writeUInt16LE(raw(contact.x), at + 2);
      built.writeUInt16LE(raw(contact.y), at + 4);
      built.writeUInt16LE(contact.width ?? 30, at + 6);
      built.writeUInt16LE(contact.height ?? contact.width ?? 30, at + 8);
    });
    // Only the first report of a frame tells the total: eight contacts give two reports, with 8
    // and then 0 in this byte.
    if (first === 0) built[61] = contacts.length;
    built.writeUInt16LE(pressure, 62);
    reports.push(built);
  }
  return reports;
}

/**
 * Every part repeats the total and tells where it starts: 20 vertices give the headers 20, 0, 14
 * and 20, 14, 6. No vertices give no report.
 */
export function outlineReports(contactId: number, vertices: { x: number; y: number }[]): Buffer[] {
  const reports: Buffer[] = [];
  for (let first = 0; first < vertices.length; first += verticesInReport) {
    const part = vertices.slice(first, first + verticesInReport);
    const built = report(0x17, contactId, vertices.length, first, part.length);
    part.forEach(({ x, y }, index) => {
      built.writeUInt16LE(raw(x), 8 + index * 4);
      built.writeUInt16LE(raw(y), 10 + index * 4);
    });
    reports.push(built);
  }
  return reports;
}

export const outlineEnd = (contactId: number) => report(0x10, contactId);

export function keyReport(action: number, pressed = true): Buffer {
  const built = report(0xab, 0x02, 0x0a);
  built[5] = pressed ? 1 : 0;
  built[28] = 1;
  built[29] = action;
  return built;
}
