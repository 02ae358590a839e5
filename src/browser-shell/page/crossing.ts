import { isRecord } from "../wire.ts";

// The preload script lives in a JavaScript world of its own beside the page's. The two share only the document,
// whose events carry structured copies from one to the other. Functions and promises stay where they are; the
// other side gets a stand-in that calls back.

type Callable = (...args: unknown[]) => unknown;

/**
 * Says where a null in the parcel has to be replaced. For { read: fn } the value is { read: null }
 * and the path is ["read"]; a bare function has an empty path.
 */
interface Loan {
  path: (string | number)[];
  kind: "function" | "promise";
  id: number;
}

interface Parcel {
  value: unknown;
  loans: Loan[];
}

type Message =
  | { kind: "expose"; name: string; parcel: Parcel }
  | { kind: "call"; id: number; parcel: Parcel }
  | { kind: "answer" | "failure"; parcel: Parcel }
  | { kind: "settle"; id: number; ok: boolean; parcel: Parcel };

interface Settling {
  resolve(value: unknown): void;
  reject(reason: unknown): void;
}

/** Each side passes its own name first and the other's second. */
export function createCrossing(
  own: string,
  other: string,
  onExposed: (name: string, value: unknown) => void,
) {
  // The page may replace these later.
  const dispatch = document.dispatchEvent.bind(document);
  const Notice = CustomEvent;
  const tell = (message: Message) => dispatch(new Notice(other, { detail: message }));

  // The functions are this side's own, under ids given out here; the promises are the other
  // side's, under ids given out there. Equal numbers in the two maps have nothing to do with each
  // other.
  const functions = new Map<number, Callable>();
  const promises = new Map<number, Settling>();
  let lastId = 0;
  let answer: Message | undefined;

  function lendPromise(promise: Promise<unknown>): number {
    lastId += 1;
    const id = lastId;
    promise.then(
      (value) => tell({ kind: "settle", id, ok: true, parcel: wrap(value) }),
      (reason) => tell({ kind: "settle", id, ok: false, parcel: wrap(reason) }),
    );
    return id;
  }

  function lendFunction(callable: Callable): number {
    lastId += 1;
    functions.set(lastId, callable);
    return lastId;
  }

  function wrap(value: unknown): Parcel {
    const loans: Loan[] = [];
    const path: (string | number)[] = [];
    const inside = (key: string | number, item: unknown) => {
      path.push(key);
      const copied = copy(item);
      path.pop();
      return copied;
    };
    const copy = (item: unknown): unknown => {
      if (typeof item === "function") {
        // The path is copied, as the shared array goes on changing while the walk continues.
        loans.push({ path: [...path], kind: "function", id: lendFunction(item as Callable) });
        return null;
      }
      if (item instanceof Promise) {
        loans.push({ path: [...path], kind: "promise", id: lendPromise(item) });
        return null;
      }
      if (Array.isArray(item)) return item.map((entry, index) => inside(index, entry));
      if (!isRecord(item)) return item;
      return Object.fromEntries(Object.entries(item).map(([key, entry]) => [key, inside(key, entry)]));
    };
    return { value: copy(value), loans };
  }

  const standIn = ({ kind, id }: Loan): unknown =>
    kind === "function"
      ? (...args: unknown[]) => call(id, args)
      : new Promise((resolve, reject) => promises.set(id, { resolve, reject }));

  function unwrap({ value, loans }: Parcel): unknown {
    // The extra level lets a loan with an empty path replace the whole value. For the path ["a",
    // 0] the holder is root.value.a and the last key is 0.
    const root = { value };
    for (const loan of loans) {
      const keys = ["value", ...loan.path];
      const last = keys.pop() ?? "value";
      const holder = keys.reduce<Record<string, unknown>>(
        (record, key) => record[key] as Record<string, unknown>,
        root,
      );
      holder[last] = standIn(loan);
    }
    return root.value;
  }

  function call(id: number, args: unknown[]): unknown {
    tell({ kind: "call", id, parcel: wrap(args) });
    // The other side has already run the function and dispatched its answer. Taking and clearing
    // it at once lets calls nest: an inner call uses up its answer before the outer one's arrives.
    const given = answer;
    answer = undefined;
    if (given?.kind === "failure") throw unwrap(given.parcel);
    return given?.kind === "answer" ? unwrap(given.parcel) : undefined;
  }

  // An error thrown in an event listener doesn't reach whoever dispatched the event, so it travels
  // as a message and is thrown again in call.
  function run(id: number, args: unknown[]): Message {
    try {
      return { kind: "answer", parcel: wrap(functions.get(id)?.(...args)) };
    } catch (error) {
      return { kind: "failure", parcel: wrap(error) };
    }
  }

  document.addEventListener(own, (event) => {
    const message = (event as CustomEvent<Message>).detail;
    switch (message.kind) {
      case "expose":
        onExposed(message.name, unwrap(message.parcel));
        break;
      case "call":
        tell(run(message.id, unwrap(message.parcel) as unknown[]));
        break;
      case "settle": {
        const settling = promises.get(message.id);
        promises.delete(message.id);
        const value = unwrap(message.parcel);
        if (message.ok) settling?.resolve(value);
        else settling?.reject(value);
        break;
      }
      default:
        answer = message;
    }
  });

  return {
    expose(name: string, value: unknown): void {
      tell({ kind: "expose", name, parcel: wrap(value) });
    },
  };
}
