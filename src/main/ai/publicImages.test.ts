import { expect, test, vi } from "vitest";
import { fetchPublicImage } from "./publicImages.ts";

const allowed = "https://p3.byteimg.com/a.webp";
const picture = (body: BodyInit, headers: Record<string, string> = {}, status = 200) =>
  new Response(body, { status, headers: { "content-type": "image/webp; q=1", ...headers } });

test("a picture is fetched without credentials or redirects", async () => {
  const fetch = vi.fn(async () => picture("abc"));
  expect(await fetchPublicImage(allowed, fetch)).toBe("data:image/webp;base64,YWJj");
  expect(fetch).toHaveBeenCalledWith(
    allowed,
    expect.objectContaining({ credentials: "omit", redirect: "error" }),
  );
});

test.each([
  "http://p3.byteimg.com/a.png",
  "https://p3.byteimg.com:443/a.png",
  "https://me@p3.byteimg.com/a.png",
  "https://notbyteimg.com/a.png",
  "https://th.bing.com.example.org/a.png",
  "https://127.0.0.1\\.byteimg.com/a.png",
])("%s is never asked for", async (address) => {
  const fetch = vi.fn();
  expect(await fetchPublicImage(address, fetch)).toBeNull();
  expect(fetch).not.toHaveBeenCalled();
});

test.each([
  ["an error", () => picture("abc", {}, 404)],
  ["an SVG", () => picture("<svg/>", { "content-type": "image/svg+xml" })],
  ["one that declares too much", () => picture("abc", { "content-length": "7000000" })],
  [
    "one without end",
    () => picture(new ReadableStream({ pull: (to) => to.enqueue(new Uint8Array(2 ** 20)) })),
  ],
])("%s is refused", async (_name, respond) => {
  expect(await fetchPublicImage(allowed, async () => respond())).toBeNull();
});
