/*
 * Runs the image cache against a fake decoder and a clock that moves by hand, so that memory
 * limits and ages can be checked without real bitmaps. Each setUp gives a fresh cache with two
 * logs: decoded lists the texts handed to the decoder in order, closed the names of released
 * pictures. Decoders start in a microtask, so whatever a test calls before its next await counts
 * towards which picture goes first.
 */
import { expect, test, vi } from "vitest";
import { createImageCache, type Picture } from "./imageCache.ts";

/**
 * Four bytes per pixel make 4,000,000 for a large picture. The limits below are then 10,000,000
 * and 24,000,000: a third full picture exceeds the first limit, and six reach the second.
 */
const bigBytes = 1000 * 1000 * 4;
const bigSide = 1000;

/** Decodes "a", "b" and so on to large pictures and nothing else; there is room for two. */
function setUp() {
  const decoded: string[] = [];
  const closed: string[] = [];
  let time = 0;
  const picture = (name: string, side: number): Picture => ({
    width: side,
    height: side,
    close: () => closed.push(name),
  });
  const cache = createImageCache<Picture>({
    async decode(data) {
      decoded.push(data);
      // Names longer than one letter stand for texts that cannot be decoded.
      if (data.length > 1) throw new Error("no picture");
      return { full: picture(data, bigSide), small: picture(`small ${data}`, 100) };
    },
    maxBytes: 2.5 * bigBytes,
    mostBytes: 6 * bigBytes,
    now: () => time,
  });
  return {
    cache,
    decoded,
    closed,
    wait(ms: number) {
      time += ms;
    },
  };
}

test("the picture painted longest ago is released, never one that is held", async () => {
  const { cache, closed, wait } = setUp();
  const release = cache.hold(["a"]);
  for (const data of ["a", "b", "c"]) {
    await cache.load([data]);
    wait(1);
  }
  // With c there are over 12,000,000 bytes. The oldest, a, is held, so b goes.
  expect(closed).toEqual(["b"]);
  release();
  // Painting a renews its time to 3, which leaves c, last used at 2, as the oldest when d arrives.
  cache.get("a", bigSide);
  await cache.load(["d"]);
  expect(closed).toEqual(["b", "c"]);
});

test("painting many released pictures takes their small copies and decodes nothing again", async () => {
  const { cache, decoded } = setUp();
  const all = [..."abcdefgh"];
  await cache.load(all);
  const repaint = () => all.map((data) => cache.get(data, 300)?.width);
  cache.subscribe(repaint);
  // Only g and h are still there in full; the others were released one by one as later pictures
  // came.
  expect(repaint().slice(0, 6)).toEqual([100, 100, 100, 100, 100, 100]);
  await Promise.resolve();
  expect(decoded).toEqual(all);
  expect(cache.get("h", 80)?.width).toBe(100);
});

test("pictures in view are decoded first and come back in full after their release", async () => {
  const { cache, decoded } = setUp();
  const waiting = [..."abcde"].map((data) => cache.load([data]));
  // Still before the decoders start, so e overtakes the four that were asked for earlier.
  cache.hold(["e"]);
  await Promise.all(waiting);
  expect(decoded[0]).toBe("e");
  cache.hold(["a"]);
  // The full picture was released meanwhile. Since a is held now, this get returns the small copy
  // and also asks for a new decoding, which the load below waits for.
  expect(cache.get("a", bigSide)?.width).toBe(100);
  await cache.load(["a"]);
  expect(cache.get("a", bigSide)?.width).toBe(bigSide);
});

test("slides that somebody turned past are not decoded; the one in view is, and then the next", async () => {
  const { cache, decoded, wait } = setUp();
  await cache.load([..."abcdefgh"]);
  decoded.length = 0;
  let release = () => {};
  // Each pair is a string taken apart into the slide in view and the one after it. The loop never
  // awaits, so the requests pile up until it ends; by then d is held, e is next, and a to c are
  // skipped because they have small copies.
  for (const [data, next] of ["ab", "bc", "cd", "de"]) {
    wait(1);
    release();
    release = cache.hold([data!]);
    cache.get(data!, bigSide);
    cache.expect([next!], [..."abcdefgh"]);
  }
  await vi.waitFor(() => expect(cache.get("e", bigSide)?.width).toBe(bigSide));
  expect(decoded).toEqual(["d", "e"]);
});

test("listeners hear of each decoding; what cannot be decoded ends the wait and is not tried again", async () => {
  const { cache, decoded } = setUp();
  let calls = 0;
  const unsubscribe = cache.subscribe(() => calls++);
  expect(cache.get("a", bigSide)).toBeUndefined();
  await cache.load(["a", "broken"]);
  await cache.load(["broken"]);
  expect(cache.get("broken", bigSide)).toBeUndefined();
  // Two requests for a share one decoding and one call; the failed picture causes none.
  expect(calls).toBe(1);
  unsubscribe();
  await cache.load(["b"]);
  expect([calls, decoded]).toEqual([1, ["a", "broken", "b"]]);
});

test("of more pictures on a page than there is memory for, the last are shown by their small copies", async () => {
  const { cache, closed } = setUp();
  const all = [..."abcdefghij"];
  const release = cache.hold(all);
  await cache.load(all);
  const sides = (data: string[]) => data.map((one) => cache.get(one, bigSide)?.width);
  // Held pictures are not released, so the upper limit decides: before the seventh decoding six
  // full and six small pictures take 24,240,000 bytes, and from then on only small copies are
  // kept.
  expect(sides(all)).toEqual([1000, 1000, 1000, 1000, 1000, 1000, 100, 100, 100, 100]);
  expect(closed).toEqual([..."ghij"]);
  // Without this x would come back small as well, since the held pictures fill the upper limit.
  release();
  await cache.load(["x"]);
  expect(sides(["x"])).toEqual([1000]);
});

test("pictures of a closed board are forgotten after a while", async () => {
  const { cache, closed, wait } = setUp();
  await cache.load(["a"]);
  // Memory has room for both, so only the age of a, 11 minutes against a limit of 10, makes it go.
  wait(11 * 60_000);
  await cache.load(["b"]);
  expect(closed).toEqual(["a", "small a"]);
});

test("pictures that may be asked for next are decoded ahead, of all others a small copy, and nobody is told", async () => {
  const { cache, decoded, wait } = setUp();
  let told = 0;
  cache.subscribe(() => told++);
  wait(1);
  const release = cache.hold(["c"]);
  cache.get("c", bigSide);
  cache.expect(["d"], [..."abcdefgh"]);
  await vi.waitFor(() => expect(decoded).toHaveLength(8));
  expect(decoded.slice(0, 2)).toEqual(["c", "d"]);
  // Only c was asked for through get; d and the rest were merely expected. This is checked before
  // sides, whose get calls could themselves ask for a picture.
  expect(told).toBe(1);
  const sides = () => [..."abcdefgh"].map((data) => cache.get(data, bigSide)?.width);
  await vi.waitFor(() => expect(sides()).toEqual([100, 100, 1000, 1000, 100, 100, 100, 100]));
  // Small copies of what the lesson still has outlast any pause.
  wait(60 * 60_000);
  release();
  await cache.load(["x"]);
  expect(sides()[7]).toBe(100);
  // Eight from before and x: the small copies were still there, so nothing was decoded twice.
  expect(decoded).toHaveLength(9);
});

test("a picture that a page took over and shows is not replaced by the decoding for its small copy", async () => {
  const { cache, decoded, closed } = setUp();
  const shown: Picture = { width: bigSide, height: bigSide, close: () => closed.push("shown") };
  cache.remember("a", shown);
  cache.expect([], ["a"]);
  await vi.waitFor(() => expect(cache.get("a", 80)?.width).toBe(100));
  // The decoding yields a second full picture, and that one is closed, not the one taken over.
  expect([decoded, closed]).toEqual([["a"], ["a"]]);
  expect(cache.get("a", bigSide)).toBe(shown);
});
