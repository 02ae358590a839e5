import type { KeyboardInputEvent } from "electron";
import type { PageTarget } from "./chromium.ts";

const modifierBits: Record<string, number> = { alt: 1, control: 2, meta: 4, shift: 8 };

/** What the program last put on the clipboard, by media type. */
let held: Record<string, Buffer> = {};

export function holdForPaste(content: Record<string, Buffer>): void {
  held = content;
}

export const heldText = (): string | undefined => held["text/plain"]?.toString();

function keyOf(keyCode: string) {
  if (keyCode === "Return" || keyCode === "Enter")
    return { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13 };
  if (!/^[A-Z]$/.test(keyCode)) throw new Error(`The browser shell has no key "${keyCode}"`);
  return { key: keyCode.toLowerCase(), code: `Key${keyCode}`, windowsVirtualKeyCode: keyCode.charCodeAt(0) };
}

/** Done in a world of its own, where the page can neither see nor change it. It takes a secure page. */
async function fillClipboard({ id, session }: PageTarget, content: typeof held): Promise<void> {
  const entries = Object.entries(content).map(([type, bytes]) => [type, bytes.toString("base64")]);
  const world = await session.send("Page.createIsolatedWorld", { frameId: id, worldName: "clipboard" });
  await session.send("Runtime.evaluate", {
    contextId: world.executionContextId,
    expression: `navigator.clipboard.write([new ClipboardItem(Object.fromEntries(${JSON.stringify(entries)}.map(
      ([type, text]) => [type, new Blob([Uint8Array.fromBase64(text)], { type })])))])`,
    awaitPromise: true,
    userGesture: true,
  });
}

/** Keys and pastes that the program plays to a page. They arrive trusted, and in their order. */
export function createPageInput(page: Promise<PageTarget>) {
  let played: Promise<unknown> = Promise.resolve();
  function play(step: (target: PageTarget) => Promise<unknown>): void {
    played = played.then(async () => step(await page)).catch(() => {});
  }

  return {
    /** A script comes after the input that was sent before it. */
    played: () => played,

    /** As in Electron, a key that goes down types nothing. */
    key({ type, keyCode, modifiers = [] }: KeyboardInputEvent): void {
      const event = {
        type: type === "keyUp" ? ("keyUp" as const) : ("rawKeyDown" as const),
        modifiers: modifiers.reduce((bits, name) => bits | (modifierBits[name] ?? 0), 0),
        ...keyOf(keyCode),
      };
      play(({ session }) => session.send("Input.dispatchKeyEvent", event));
    },

    selectAll(): void {
      play(({ session }) =>
        session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: ["selectAll"] }),
      );
    },

    /** As in Electron, the page gets what the clipboard holds when it comes to the paste. */
    paste(): void {
      play(async (target) => {
        await fillClipboard(target, held);
        await target.session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: ["paste"] });
      });
    },
  };
}
