// Structured copies of messages between the host and its pages: JSON, with marks for what JSON cannot hold.
// Messages with bytes are binary: the length of the JSON, the JSON, then the bytes.

type Mark =
  | ["undefined"]
  | ["number" | "bigint", string]
  | ["date", number]
  | ["map" | "set" | "record", unknown]
  | ["error", string, string]
  | ["bytes", string, number, number];

const markKey = "$";

const views = {
  Uint8Array,
  Uint8ClampedArray,
  Int8Array,
  Uint16Array,
  Int16Array,
  Uint32Array,
  Int32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
};
const isViewName = (name: string): name is keyof typeof views => name in views;

const kindOf = (value: object) => Object.prototype.toString.call(value).slice(8, -1);

/** Own properties are all that is copied of a record, whatever class made it. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && kindOf(value) === "Object";

class Packer {
  parts: Uint8Array[] = [];
  size = 0;
  marked = false;

  mark(...mark: Mark): unknown {
    this.marked = true;
    return { [markKey]: mark };
  }

  bytes(kind: string, buffer: ArrayBufferLike, offset: number, length: number): unknown {
    const start = this.size;
    this.parts.push(new Uint8Array(buffer, offset, length));
    this.size += length;
    return this.mark("bytes", kind, start, length);
  }

  object(value: object): unknown {
    if (Array.isArray(value)) return value.map((item) => this.pack(item));
    if (ArrayBuffer.isView(value)) {
      return this.bytes(kindOf(value), value.buffer, value.byteOffset, value.byteLength);
    }
    if (value instanceof Date) return this.mark("date", value.getTime());
    if (value instanceof Map) return this.mark("map", this.pack([...value]));
    if (value instanceof Set) return this.mark("set", this.pack([...value]));
    if (value instanceof Error) return this.mark("error", value.name, value.message);
    if (value instanceof ArrayBuffer) return this.bytes("ArrayBuffer", value, 0, value.byteLength);
    if (!isRecord(value)) throw new Error("An object could not be cloned.");
    const copy = Object.fromEntries(Object.entries(value).map(([key, item]) => [key, this.pack(item)]));
    return markKey in copy ? this.mark("record", copy) : copy;
  }

  pack(value: unknown): unknown {
    switch (typeof value) {
      case "string":
      case "boolean":
        return value;
      case "number":
        if (Number.isFinite(value) && !Object.is(value, -0)) return value;
        return this.mark("number", Object.is(value, -0) ? "-0" : String(value));
      case "undefined":
        return this.mark("undefined");
      case "bigint":
        return this.mark("bigint", String(value));
      case "object":
        return value === null ? null : this.object(value);
      default:
        throw new Error("An object could not be cloned.");
    }
  }
}

/** Throws for what cannot be copied, as functions and promises. */
export function pack(value: unknown): string | Uint8Array<ArrayBuffer> {
  const packer = new Packer();
  const packed = packer.pack(value);
  const json = JSON.stringify(packed);
  if (!packer.marked) return json;
  const text = new TextEncoder().encode(json);
  const message = new Uint8Array(4 + text.length + packer.size);
  new DataView(message.buffer).setUint32(0, text.length);
  message.set(text, 4);
  let at = 4 + text.length;
  for (const part of packer.parts) {
    message.set(part, at);
    at += part.length;
  }
  return message;
}

export function unpack(message: string | Uint8Array): unknown {
  if (typeof message === "string") return JSON.parse(message);
  const textEnd = 4 + new DataView(message.buffer, message.byteOffset).getUint32(0);
  const bytes = message.subarray(textEnd);

  const values = (record: object) =>
    Object.fromEntries(Object.entries(record).map(([key, item]) => [key, revive(item)]));

  function unmark(mark: Mark): unknown {
    switch (mark[0]) {
      case "undefined":
        return undefined;
      case "number":
        return Number(mark[1]);
      case "bigint":
        return BigInt(mark[1]);
      case "date":
        return new Date(mark[1]);
      case "map":
        return new Map(revive(mark[1]) as [unknown, unknown][]);
      case "set":
        return new Set(revive(mark[1]) as unknown[]);
      case "record":
        return values(mark[1] as object);
      case "error":
        return Object.assign(new Error(mark[2]), { name: mark[1] });
      case "bytes": {
        const [, kind, start, length] = mark;
        const { buffer } = new Uint8Array(bytes.subarray(start, start + length));
        if (isViewName(kind)) return new views[kind](buffer);
        return kind === "DataView" ? new DataView(buffer) : buffer;
      }
    }
  }

  function revive(value: unknown): unknown {
    if (typeof value !== "object" || value === null) return value;
    if (Array.isArray(value)) return value.map(revive);
    return markKey in value ? unmark(value[markKey] as Mark) : values(value);
  }

  return revive(JSON.parse(new TextDecoder().decode(message.subarray(4, textEnd))));
}
