/*
 * Prepares a page before its own scripts run: it guards keys, zooming and closing, then runs the
 * preload script, if there is one, with a small substitute for Electron's modules. The script's
 * ipcRenderer talks to the host over a web socket, where events go to listeners by channel and
 * answers find their request by id. What the script exposes goes through the crossing into the
 * page's world.
 */
import type { ContextBridge, IpcRenderer, IpcRendererEvent } from "electron";
import type { PreloadSettings, ToHost, ToPage } from "../messages.ts";
import type { Part } from "../part.ts";
import { createUnpacker, type Packed, pack } from "../wire.ts";
import { createCrossing } from "./crossing.ts";
import { createWebUtils } from "./webUtils.ts";

/** The preload script as a CommonJS module. */
type Preload = (require: (name: string) => unknown, module: object, exports: object, process: object) => void;

type PageListener = (event: IpcRendererEvent, ...args: unknown[]) => void;

function connect(address: string, receive: (message: ToPage) => void): (message: ToHost) => void {
  const socket = new WebSocket(address);
  // The default, a Blob, could be read only asynchronously, while the unpacker gets its data at
  // once.
  socket.binaryType = "arraybuffer";
  const unpack = createUnpacker((message) => receive(message as ToPage));
  socket.onmessage = ({ data }) => unpack(data);

  // Holds what is said before the socket opens, to be sent in the same order then. Undefined means
  // that the socket has opened.
  let early: Packed[] | undefined = [];
  const send = ({ text, bytes }: Packed) => {
    // The text and its bytes go out in one uninterrupted run, so no other message can come between
    // them.
    socket.send(text);
    for (const each of bytes) socket.send(each as Uint8Array<ArrayBuffer>);
  };
  socket.onopen = () => {
    early?.forEach(send);
    early = undefined;
  };
  return (message) => {
    const packed = pack(message);
    if (early) early.push(packed);
    // As in Electron, nobody hears what a closing window still says.
    else if (socket.readyState === WebSocket.OPEN) send(packed);
  };
}

function createIpcRenderer(address: string): Part<IpcRenderer> {
  const listeners = new Map<string, PageListener[]>();
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let lastId = 0;

  // Of a listener added twice, the later entry goes first. Adding and removing both store a new
  // array, so an event being delivered still goes through the list as it was.
  const remove = (channel: string, listener: PageListener) => {
    const kept = [...(listeners.get(channel) ?? [])];
    const index = kept.lastIndexOf(listener);
    if (index >= 0) kept.splice(index, 1);
    listeners.set(channel, kept);
    return ipcRenderer;
  };
  const add = (channel: string, listener: PageListener) => {
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
    return ipcRenderer;
  };

  // The callback uses ipcRenderer, which is assigned only further down; that works because socket
  // messages can't arrive before this function has returned.
  const tell = connect(address, (message) => {
    if (message[0] === "event") {
      const [, channel, args] = message;
      for (const listener of listeners.get(channel) ?? []) {
        listener({ sender: ipcRenderer } as IpcRendererEvent, ...args);
      }
      return;
    }
    const request = requests.get(message[1]);
    requests.delete(message[1]);
    if (message[0] === "result") request?.resolve(message[2]);
    else request?.reject(new Error(message[2]));
  });

  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => tell(["send", channel, args]),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise<unknown>((resolve, reject) => {
        lastId += 1;
        tell(["invoke", lastId, channel, args]);
        // The answer can't come before this line, as socket events wait for running code to
        // finish. If sending throws, the promise rejects and no entry stays behind.
        requests.set(lastId, { resolve, reject });
      }),
    on: add,
    off: remove,
    removeListener: remove,
  } as IpcRenderer;
  return ipcRenderer;
}

/** A key may go on to the page only when the host says so, which is why this request holds the page. */
function judgeKeys(address: string): void {
  const judge = (event: KeyboardEvent) => {
    // Events made by scripts, such as those from dispatchEvent, aren't put to the host.
    if (!event.isTrusted) return;
    const { key, code, repeat, isComposing, shiftKey, ctrlKey, altKey, metaKey, location } = event;
    const input = {
      type: event.type === "keydown" ? "keyDown" : "keyUp",
      key,
      code,
      isAutoRepeat: repeat,
      isComposing,
      shift: shiftKey,
      control: ctrlKey,
      alt: altKey,
      meta: metaKey,
      location,
      modifiers: [],
    };
    const request = new XMLHttpRequest();
    // The false makes the request synchronous. After an await the event would already have run its
    // course, and preventDefault would come too late.
    request.open("GET", `${address}?${encodeURIComponent(JSON.stringify(input))}`, false);
    request.send();
    // Just this one answer stops the key; with any other text it goes on to the page.
    if (request.responseText !== "refused") return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("keydown", judge, true);
  addEventListener("keyup", judge, true);
}

/** Plus, minus and zero, on the number pad too, by the codes that Chromium goes by in every layout. */
const zoomKeys = new Set([187, 189, 48, 107, 109, 96]);

/** A browser zooms by these, and remembers it; Electron doesn't. */
function forbidZoom(): void {
  // A wheel event has no keyCode, so control or meta alone makes it a zoom. Of keys, 189 with
  // control counts, but not with alt held as well.
  const zooms = (event: KeyboardEvent | WheelEvent) =>
    (event.ctrlKey || event.metaKey) &&
    !event.altKey &&
    (!("keyCode" in event) || zoomKeys.has(event.keyCode));
  const forbid = (event: KeyboardEvent | WheelEvent) => {
    // The page's listeners still get the event, unlike a key that the host refuses; only the
    // browser's own reaction is dropped.
    if (zooms(event)) event.preventDefault();
  };
  addEventListener("keydown", forbid, true);
  // Chromium treats wheel listeners on the window as passive unless told otherwise, and
  // preventDefault does nothing in those.
  addEventListener("wheel", forbid, { capture: true, passive: false });
}

/** Runs before the page's own scripts, in a world apart from them. */
export function startPreload(settings: PreloadSettings, preload: Preload | null): void {
  if (settings.keysAddress) judgeKeys(settings.keysAddress);
  forbidZoom();
  // Asks before the window closes from outside; the host then decides.
  addEventListener("beforeunload", (event) => event.preventDefault());
  // Without a preload script there is neither a socket nor a crossing, but the guards above stay
  // in force.
  if (!preload) return;

  const crossing = createCrossing(`${settings.crossing}-preload`, `${settings.crossing}-page`, () => {});
  const contextBridge = { exposeInMainWorld: crossing.expose } satisfies Part<ContextBridge>;
  const ipcRenderer = createIpcRenderer(settings.address);
  const electron = { contextBridge, ipcRenderer, webUtils: createWebUtils(ipcRenderer) };
  const require = (name: string) => {
    if (name === "electron") return electron;
    throw new Error(`The browser shell has no module "${name}" for preload scripts`);
  };
  const module = { exports: {} };
  const { versions, platform } = settings;
  try {
    // As in CommonJS, exports is the same object as module.exports at the start. The last argument
    // stands in for Node's process and holds just these four entries.
    preload(require, module, module.exports, { contextIsolated: true, type: "renderer", versions, platform });
  } catch (error) {
    // The error ends here, so the page still loads, with whatever the script had exposed before it
    // failed.
    console.error("Unable to load the preload script", error);
  }
}
