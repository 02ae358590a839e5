// Structured copies of messages between the host and its pages. A message is a line of JSON, with marks for what
// JSON cannot hold; bytes follow it as messages of their own, and how many there are stands in front of the JSON.

type Mark =
  | ["undefined"]
  | ["number" | "bigint", string]
  | ["date", number]
  | ["map" | "set" | "record", unknown]
  | ["error", string, string]
  | ["bytes", string, number];

/**
 * A mark is an object with this one key, as {"$":["date",0]}. A record that has such a key of its
 * own is wrapped in a "record" mark, or it would be read back as one.
 */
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

/**
 * Cuts the name out of a tag, so "[object Map]" gives "Map". Unlike instanceof, this also holds
 * for objects made in another realm.
 */
const kindOf = (value: object) => Object.prototype.toString.call(value).slice(8, -1);

/** Own properties are all that is copied of a record, whatever class made it. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && kindOf(value) === "Object";

export interface Packed {
  text: string;
  bytes: Uint8Array[];
}

/** Throws for what cannot be copied, as functions and promises. */
export function pack(message: unknown): Packed {
  const bytes: Uint8Array[] = [];
  let marked = false;

  function mark(...mark: Mark): unknown {
    marked = true;
    return { [markKey]: mark };
  }

  function copyObject(value: object): unknown {
    if (Array.isArray(value)) return value.map(copy);
    if (ArrayBuffer.isView(value)) {
      // No bytes are copied here: the entry looks at the view's own stretch of its buffer, so a
      // change made before sending is sent too. As push returns the new length, one less is the
      // index that the mark carries.
      const index = bytes.push(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) - 1;
      return mark("bytes", kindOf(value), index);
    }
    if (value instanceof ArrayBuffer)
      return mark("bytes", "ArrayBuffer", bytes.push(new Uint8Array(value)) - 1);
    if (value instanceof Date) return mark("date", value.getTime());
    // Spread into pairs and copied as an array, so keys and values may themselves hold what needs
    // a mark.
    if (value instanceof Map) return mark("map", copy([...value]));
    if (value instanceof Set) return mark("set", copy([...value]));
    if (value instanceof Error) return mark("error", value.name, value.message);
    if (!isRecord(value)) throw new Error("An object could not be cloned.");
    const record = Object.fromEntries(Object.entries(value).map(([key, item]) => [key, copy(item)]));
    // The items are copied already. { $: 1 } becomes {"$":["record",{"$":1}]}.
    return markKey in record ? mark("record", record) : record;
  }

  function copy(value: unknown): unknown {
    switch (typeof value) {
      case "string":
      case "boolean":
        return value;
      case "number":
        // JSON would turn NaN and the infinities into null, and -0 into 0.
        if (Number.isFinite(value) && !Object.is(value, -0)) return value;
        return mark("number", Object.is(value, -0) ? "-0" : String(value));
      case "undefined":
        return mark("undefined");
      case "bigint":
        return mark("bigint", String(value));
      case "object":
        return value === null ? null : copyObject(value);
      default:
        throw new Error("An object could not be cloned.");
    }
  }

  const json = JSON.stringify(copy(message));
  // [new Uint8Array(3)] gives the text 1[{"$":["bytes","Uint8Array",0]}] and one entry of bytes.
  // With marks but no bytes the number is 0, which still tells the receiver to look for marks.
  return { text: marked ? `${bytes.length}${json}` : json, bytes };
}

/**
 * Undoes what pack did. The bytes have to be complete and in the order of their indexes, since the
 * marks refer to them by position.
 */
function restore(json: string, bytes: ArrayBuffer[]): unknown {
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
        // Goes straight to the items: revive would take the record's own key for a mark.
        return values(mark[1] as object);
      case "error":
        // Only name and message travel, so the stack is that of this place.
        return Object.assign(new Error(mark[2]), { name: mark[1] });
      case "bytes": {
        const [, kind, index] = mark;
        const buffer = bytes[index] ?? new ArrayBuffer();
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

  return revive(JSON.parse(json));
}

/** Puts arriving messages together again. */
export function createUnpacker(receive: (message: unknown) => void): (data: string | ArrayBuffer) => void {
  // The text that waits for its bytes, and how many are still to come. Nothing in the bytes tells
  // whose they are, so they must arrive right after their text and in order.
  let json = "";
  let missing = 0;
  let bytes: ArrayBuffer[] = [];
  return (data) => {
    if (typeof data === "string") {
      // Messages are arrays; without a number in front they hold nothing special.
      const start = data.indexOf("[");
      if (start === 0) {
        receive(JSON.parse(data));
        return;
      }
      json = data.slice(start);
      missing = Number(data.slice(0, start));
    } else {
      bytes.push(data);
      missing -= 1;
    }
    // A text that starts with 0 has nothing to wait for and goes on at once.
    if (missing > 0) return;
    const whole = bytes;
    // Emptied before the message is handed on, so the next one starts afresh even if restoring or
    // receiving this one throws.
    bytes = [];
    receive(restore(json, whole));
  };
}
