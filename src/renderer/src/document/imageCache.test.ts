import { expect, test } from "vitest";
import { createImageCache, type Picture } from "./imageCache.ts";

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
      if (data.length > 1) throw new Error("no picture");
      return { full: picture(data, bigSide), small: picture(`small ${data}`, 100) };
    },
    maxBytes: 2 * bigBytes,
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
  expect(closed).toEqual(["b"]);
  release();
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
  expect(repaint().slice(0, 6)).toEqual([100, 100, 100, 100, 100, 100]);
  await Promise.resolve();
  expect(decoded).toEqual(all);
  expect(cache.get("h", 80)?.width).toBe(100);
});

test("pictures in view are decoded first and come back in full after their release", async () => {
  const { cache, decoded } = setUp();
  const waiting = [..."abcde"].map((data) => cache.load([data]));
  cache.hold(["e"]);
  await Promise.all(waiting);
  expect(decoded[0]).toBe("e");
  cache.hold(["a"]);
  expect(cache.get("a", bigSide)?.width).toBe(100);
  await cache.load(["a"]);
  expect(cache.get("a", bigSide)?.width).toBe(bigSide);
});

test("listeners hear of each decoding; what cannot be decoded ends the wait and is not tried again", async () => {
  const { cache, decoded } = setUp();
  let calls = 0;
  const unsubscribe = cache.subscribe(() => calls++);
  expect(cache.get("a", bigSide)).toBeUndefined();
  await cache.load(["a", "broken"]);
  await cache.load(["broken"]);
  expect(cache.get("broken", bigSide)).toBeUndefined();
  expect(calls).toBe(1);
  unsubscribe();
  await cache.load(["b"]);
  expect([calls, decoded]).toEqual([1, ["a", "broken", "b"]]);
});

test("pictures of a closed board are forgotten after a while", async () => {
  const { cache, closed, wait } = setUp();
  await cache.load(["a"]);
  wait(11 * 60_000);
  await cache.load(["b"]);
  expect(closed).toEqual(["a", "small a"]);
});
