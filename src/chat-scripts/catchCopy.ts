import { longestCopiedText } from "../shared/chatScripts.ts";

const patienceMs = 1200;

/**
 * Presses a page's own copy button and catches the text that it means to put on the clipboard, which stays as it is.
 * Null when none came; undefined, with nothing pressed, when the clipboard's operations can't be replaced.
 */
export async function catchCopy(button: HTMLElement): Promise<string | null | undefined> {
  const clipboard: Clipboard | undefined = navigator.clipboard;
  if (!clipboard) return undefined;

  let settle: (text: string | null) => void;
  const caught = new Promise<string | null>((resolve) => {
    settle = resolve;
  });
  const writeText = async (value: unknown) => {
    const text = String(value ?? "");
    if (text.trim()) settle(text.slice(0, longestCopiedText));
  };
  const write = async (items: ClipboardItems) => {
    const item = [...items].find(({ types }) => types.includes("text/plain"));
    if (item) await writeText(await (await item.getType("text/plain")).text());
  };

  const restores: (() => void)[] = [];
  const listening = new AbortController();
  const timer = setTimeout(() => settle(null), patienceMs);
  try {
    for (const [name, value] of Object.entries({ writeText, write })) {
      if (typeof Reflect.get(clipboard, name) !== "function") continue;
      const own = Object.getOwnPropertyDescriptor(clipboard, name);
      if (!Reflect.defineProperty(clipboard, name, { value, configurable: true, writable: true })) continue;
      restores.unshift(() =>
        own ? Reflect.defineProperty(clipboard, name, own) : Reflect.deleteProperty(clipboard, name),
      );
    }
    if (restores.length === 0) return undefined;
    // What a person copies meanwhile isn't the reply.
    for (const type of ["pointerdown", "keydown"]) {
      addEventListener(type, (event) => event.isTrusted && settle(null), {
        capture: true,
        signal: listening.signal,
      });
    }
    button.click();
    return await caught;
  } finally {
    clearTimeout(timer);
    listening.abort();
    for (const restore of restores) restore();
  }
}
