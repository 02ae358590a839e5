/** What the cache needs of a decoded picture; an ImageBitmap in the page. */
export interface Picture {
  readonly width: number;
  readonly height: number;
  close(): void;
}

/** A picture, and a small copy that is enough for thumbnails; the same record twice when it is small itself. */
export interface Sizes<Decoded> {
  full: Decoded;
  small: Decoded;
}

interface ImageCacheHost<Decoded extends Picture> {
  decode(data: string): Promise<Sizes<Decoded>>;
  /** How much all pictures may take, unless more are held. */
  maxBytes: number;
  /** How much they may take even then. A small file can hold more than any computer: of the rest small copies have to do. */
  mostBytes: number;
  now(): number;
}

/**
 * Decoded pictures by the text that they come from. Large ones are released when they take too much memory, the
 * one painted longest ago first. A small copy of each stays, so that thumbnails of a hundred slides never need
 * them decoded anew.
 */
interface ImageCache<Decoded extends Picture> {
  /** The picture to paint with a longer side of so many device pixels. What is missing is being decoded. */
  get(data: string, side: number): Decoded | undefined;
  /** Takes over a picture that is decoded already. */
  remember(data: string, picture: Decoded): void;
  /** Ends when the pictures are decoded as far as they can be. Of those that nobody holds a small copy may do. */
  load(data: readonly string[]): Promise<void>;
  /**
   * Names the pictures that may be asked for next, which are decoded after those in view, and all there are. When
   * nothing else is to be decoded, small copies of them are made in this order.
   */
  expect(next: readonly string[], all: readonly string[]): void;
  /** Keeps the pictures until the returned function is called, and decodes them before others. */
  hold(data: readonly string[]): () => void;
  /** Calls the listener after each decoding until the returned function is called. */
  subscribe(listener: () => void): () => void;
}

interface Entry<Decoded> {
  full?: Decoded | undefined;
  small?: Decoded | undefined;
  failed?: boolean;
  decoding?: Promise<void> | undefined;
  /** Somebody has asked for it and is told when it is there. */
  asked?: boolean;
  usedAt: number;
}

const decodersAtOnce = 2;
/** Pictures that nobody has asked for since belong to deleted items or closed boards. */
const forgetAfterMs = 10 * 60_000;

function onlySmall<Decoded extends Picture>({ full, small }: Sizes<Decoded>): Sizes<Decoded> {
  if (full !== small) full.close();
  return { full: small, small };
}

export function createImageCache<Decoded extends Picture>(
  host: ImageCacheHost<Decoded>,
): ImageCache<Decoded> {
  const entries = new Map<string, Entry<Decoded>>();
  const holds = new Set<readonly string[]>();
  const waiting = new Map<string, () => void>();
  const listeners = new Set<() => void>();
  let next: readonly string[] = [];
  let expected = new Set<string>();
  let ahead: string[] = [];
  let decoders = 0;

  function isHeld(data: string): boolean {
    return [...holds].some((held) => held.includes(data));
  }

  /** The lowest comes first. */
  function rank(data: string): number {
    if (isHeld(data)) return 0;
    return next.includes(data) ? 1 : 2;
  }

  function use(data: string): Entry<Decoded> {
    const entry = entries.get(data) ?? { usedAt: 0 };
    entry.usedAt = host.now();
    entries.set(data, entry);
    return entry;
  }

  function usedBytes(): number {
    const pictures = [...entries.values()].flatMap(({ full, small }) => [...new Set([full, small])]);
    return pictures.reduce((sum, picture) => sum + (picture ? picture.width * picture.height * 4 : 0), 0);
  }

  function tidy(): void {
    const idle = [...entries]
      .filter(([data, { decoding }]) => !decoding && !isHeld(data))
      .sort(([, a], [, b]) => a.usedAt - b.usedAt);
    let bytes = usedBytes();
    for (const [data, entry] of idle) {
      const { full, small, usedAt } = entry;
      if (full && full !== small && bytes > host.maxBytes) {
        bytes -= full.width * full.height * 4;
        full.close();
        entry.full = undefined;
      }
      if (host.now() - usedAt > forgetAfterMs && !expected.has(data)) {
        entry.full?.close();
        small?.close();
        entries.delete(data);
      }
    }
  }

  /** What the entry has already stays, since a page may be showing it. */
  function keep(entry: Entry<Decoded>, { full, small }: Sizes<Decoded>): void {
    if (entry.full) full.close();
    else entry.full = full;
    if (small === full) entry.small = entry.full;
    else if (entry.small) small.close();
    else entry.small = small;
  }

  async function decode(data: string, entry: Entry<Decoded>): Promise<void> {
    if (entry.small && rank(data) === 2) {
      // Somebody has turned past it.
      entry.decoding = undefined;
      entry.asked = false;
      return;
    }
    decoders++;
    try {
      const sizes = await host.decode(data);
      keep(entry, usedBytes() < host.mostBytes ? sizes : onlySmall(sizes));
      entry.decoding = undefined;
      tidy();
    } catch {
      entry.failed = true;
    } finally {
      decoders--;
      entry.decoding = undefined;
      startDecoders();
    }
    if (!entry.asked) return;
    entry.asked = false;
    if (entry.full) for (const listener of listeners) listener();
  }

  function startDecoders(): void {
    while (decoders < decodersAtOnce && waiting.size > 0) {
      const [data, start] = [...waiting].sort(([a], [b]) => rank(a) - rank(b))[0]!;
      waiting.delete(data);
      start();
    }
    if (decoders === 0) decodeAhead();
  }

  function decodeAhead(): void {
    for (let data = ahead.shift(); data !== undefined; data = ahead.shift()) {
      // What nobody has painted yet is the first to be released.
      const entry = entries.get(data) ?? { usedAt: 0 };
      entries.set(data, entry);
      if (!entry.small && request(data, entry)) return;
    }
  }

  function request(data: string, entry: Entry<Decoded>): Promise<void> | undefined {
    if ((entry.full && entry.small) || entry.failed) return undefined;
    entry.decoding ??= new Promise((resolve) => {
      waiting.set(data, () => resolve(decode(data, entry)));
      // After the paint that asks for it, when it is known which pictures are held.
      queueMicrotask(startDecoders);
    });
    return entry.decoding;
  }

  function ask(data: string, entry: Entry<Decoded>): Promise<void> | undefined {
    entry.asked = true;
    return request(data, entry);
  }

  return {
    get(data, side) {
      const entry = use(data);
      const { full, small } = entry;
      if (small && side <= Math.max(small.width, small.height)) return small;
      // Pictures that nobody holds may have been released; painting them again must not drive out others in turn.
      if (!full && (!small || isHeld(data))) ask(data, entry);
      return full ?? small;
    },

    remember(data, picture) {
      const entry = use(data);
      if (entry.full) picture.close();
      else entry.full = picture;
      tidy();
    },

    async load(data) {
      await Promise.all(
        data.map((one) => {
          const entry = use(one);
          return entry.full ? undefined : ask(one, entry);
        }),
      );
    },

    expect(soon, all) {
      next = soon;
      expected = new Set(all);
      ahead = [...all];
      for (const data of next) {
        const entry = use(data);
        if (!entry.full) request(data, entry);
      }
      queueMicrotask(startDecoders);
    },

    hold(data) {
      holds.add(data);
      return () => {
        holds.delete(data);
        tidy();
      };
    },

    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}
