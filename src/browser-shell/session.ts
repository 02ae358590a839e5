/*
 * Maps Electron's partitions to the places where Chromium keeps their storage, and opens pages
 * there. A name leads to one partition record, whose session is the object that the program sees.
 * The session's setters only note permission handlers and a user agent in that record; openPageOf
 * and applyPermissions read them later. So a user agent that is set once a page has opened doesn't
 * reach that page, while permission handlers are read anew each time applyPermissions runs.
 */
import { EventEmitter } from "node:events";
import type * as electron from "electron";
import type { Rectangle, Session, WebContents, WebPreferences } from "electron";
import type { Chromium, PageTarget } from "./chromium.ts";
import { captureHandlers } from "./displayCapture.ts";
import { engine } from "./engine.ts";
import { createEvent } from "./events.ts";
import type { Part } from "./part.ts";

type CheckHandler = Parameters<Session["setPermissionCheckHandler"]>[0];
type RequestHandler = Parameters<Session["setPermissionRequestHandler"]>[0];

interface Partition {
  session: Session;
  check: CheckHandler;
  request: RequestHandler;
  /**
   * A promise, so that a session can be handed out at once and its handlers set while the storage
   * is still opening. Each partition opens its storage once, and its pages wait for the same one.
   */
  storage: Promise<Storage>;
  /** Pages of the default partition keep Chromium's own. */
  userAgent?: string;
}

interface Storage {
  chromium: Chromium;
  /** Chromium's own name for a storage that is only in memory. */
  context: { browserContextId?: string };
}

/**
 * "persist:mail" gets the Chromium that launchFor answers for "mail", "mail" gets a new context in
 * the shared Chromium, and the empty name gets the shared Chromium without a context id. A bare
 * "persist:" counts as the second kind, since the pattern wants at least one character after the
 * colon.
 */
async function openStorage(name: string): Promise<Storage> {
  const { chromium, launchFor } = engine();
  const lasting = /^persist:(.+)/.exec(name)?.[1];
  if (lasting) return { chromium: await launchFor(lasting), context: {} };
  return { chromium, context: name ? await chromium.browser.send("Target.createBrowserContext") : {} };
}

const partitions = new Map<string, Partition>();
/**
 * Leads back from the session object, which is what windows and their contents hold, to the record
 * behind it.
 */
const bySession = new Map<Session, Partition>();

function openPartition(name: string): Partition {
  // These functions read partition only when they are called, by which time the constant below has
  // its value.
  const members = {
    setPermissionCheckHandler(handler: CheckHandler): void {
      partition.check = handler;
    },
    setPermissionRequestHandler(handler: RequestHandler): void {
      partition.request = handler;
    },
    setDisplayMediaRequestHandler(handler): void {
      captureHandlers.set(partition.session, handler);
    },
    setSpellCheckerEnabled(): void {},
    setSpellCheckerLanguages(): void {},
    getUserAgent: () => partition.userAgent ?? engine().chromium.userAgent,
    setUserAgent(userAgent: string): void {
      partition.userAgent = userAgent;
    },
  } satisfies Part<Session>;
  const partition: Partition = {
    session: Object.assign(new EventEmitter(), members) as unknown as Session,
    check: null,
    request: null,
    storage: openStorage(name),
    ...(name ? { userAgent: `${engine().chromium.userAgent} Electron/0.0.0` } : {}),
  };
  bySession.set(partition.session, partition);
  return partition;
}

/**
 * One name gives the same record each time, so handlers set through one fromPartition call also
 * hold for pages that name the partition in their preferences.
 */
function findPartition(name: string): Partition {
  const partition = partitions.get(name) ?? openPartition(name);
  partitions.set(name, partition);
  return partition;
}

export const session = {
  get defaultSession() {
    return findPartition("").session;
  },
  fromPartition: (name: string) => findPartition(name).session,
} satisfies Partial<typeof electron.session>;

/** Opens the page of a window or a view, in the storage that its preferences name. */
export function openPageOf(preferences: WebPreferences, { x, y, width, height }: Rectangle) {
  // A session object wins over a partition name. One that openPartition didn't make isn't in the
  // map, so then the name decides, or the default partition if there is none.
  const partition =
    (preferences.session && bySession.get(preferences.session)) ?? findPartition(preferences.partition ?? "");
  const page = partition.storage.then(async ({ chromium, context }): Promise<PageTarget> => {
    const opened = await chromium.openPage({ left: x, top: y, width, height, ...context });
    const { userAgent } = partition;
    // Goes out before the page is handed on, and so ahead of the commands that the caller sends to
    // it. A failure here doesn't keep the page from opening.
    if (userAgent) opened.session.send("Emulation.setUserAgentOverride", { userAgent }).catch(() => {});
    return opened;
  });
  return { session: partition.session, page };
}

type Permission = Parameters<NonNullable<RequestHandler>>[1];

/** With Chromium's name for those that it can be told of; the page's own side refuses the others. */
const permissions: { name?: string; permission: Permission; media?: "audio" | "video" }[] = [
  { name: "microphone", permission: "media", media: "audio" },
  { name: "camera", permission: "media", media: "video" },
  { name: "clipboard-read", permission: "clipboard-read" },
  { name: "geolocation", permission: "geolocation" },
  { name: "midi", permission: "midi" },
  { name: "notifications", permission: "notifications" },
  { permission: "clipboard-sanitized-write" },
  { permission: "display-capture" },
  { permission: "fullscreen" },
];

/**
 * Chromium can't ask at the moment of a request, so the program's handlers answer when the page loads.
 * Answers what they refuse.
 */
export async function applyPermissions(contents: WebContents): Promise<Permission[]> {
  const partition = bySession.get(contents.session);
  if (!partition) return [];
  const { check, request } = partition;
  const requestingUrl = contents.mainFrame.url;
  const { chromium, context } = await partition.storage;
  // One event, sent ahead of any real download, asks for all of them. Listeners run before emit
  // returns, so they must prevent it at once; an answer after an await comes too late.
  const download = createEvent({});
  partition.session.emit("will-download", download);
  if (download.defaultPrevented) {
    await chromium.browser.send("Browser.setDownloadBehavior", { behavior: "deny", ...context });
  }

  // The check handler comes first, and its refusal is final: the request handler isn't asked then.
  // Without either handler everything is granted.
  const isGranted = async ({ permission, media }: (typeof permissions)[number]): Promise<boolean> => {
    const details = { isMainFrame: true, requestingUrl };
    const mediaType = media ? { mediaType: media } : {};
    if (check && !check(contents, permission, requestingUrl, { ...details, ...mediaType })) return false;
    if (!request) return true;
    // The handler gets resolve itself as its callback and may call it later, but it must call it,
    // since applyPermissions and the page's first load wait for every answer.
    return new Promise((resolve) =>
      request(contents, permission, resolve, { ...details, ...(media ? { mediaTypes: [media] } : {}) }),
    );
  };
  // Filled in the order in which the answers arrive. If both microphone and camera are refused,
  // "media" stands in it twice.
  const refused: Permission[] = [];
  await Promise.all(
    permissions.map(async (each) => {
      const granted = await isGranted(each);
      if (!granted) refused.push(each.permission);
      // Chromium's setting holds for all pages, and an inline one, which gets nothing anyway, would take their microphone.
      if (!each.name || requestingUrl.startsWith("data:")) return;
      await chromium.browser.send("Browser.setPermission", {
        permission: { name: each.name },
        setting: granted ? "granted" : "denied",
        ...context,
      });
    }),
  );
  return refused;
}
