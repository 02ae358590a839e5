import type * as electron from "electron";
import type { Session, WebContents } from "electron";
import { captureHandlers } from "./displayCapture.ts";
import { engine } from "./engine.ts";
import type { Part } from "./part.ts";

type CheckHandler = Parameters<Session["setPermissionCheckHandler"]>[0];
type RequestHandler = Parameters<Session["setPermissionRequestHandler"]>[0];

interface Partition {
  session: Session;
  check: CheckHandler;
  request: RequestHandler;
  /** Chromium's own name for the storage; none for the default one. */
  context: Promise<string | undefined>;
}

const partitions = new Map<string, Partition>();
const bySession = new Map<Session, Partition>();

function openPartition(name: string): Partition {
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
  } satisfies Part<Session>;
  const partition: Partition = {
    session: members as unknown as Session,
    check: null,
    request: null,
    context: name
      ? engine()
          .chromium.browser.send("Target.createBrowserContext")
          .then(({ browserContextId }) => browserContextId)
      : Promise.resolve(undefined),
  };
  bySession.set(partition.session, partition);
  return partition;
}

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

export const contextOf = (owner: Session): Promise<string | undefined> =>
  bySession.get(owner)?.context ?? Promise.resolve(undefined);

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
  const requestingUrl = contents.getURL();
  const browserContextId = await partition.context;

  const isGranted = async ({ permission, media }: (typeof permissions)[number]): Promise<boolean> => {
    const details = { isMainFrame: true, requestingUrl };
    const mediaType = media ? { mediaType: media } : {};
    if (check && !check(contents, permission, requestingUrl, { ...details, ...mediaType })) return false;
    if (!request) return true;
    return new Promise((resolve) =>
      request(contents, permission, resolve, { ...details, ...(media ? { mediaTypes: [media] } : {}) }),
    );
  };
  const refused: Permission[] = [];
  await Promise.all(
    permissions.map(async (each) => {
      const granted = await isGranted(each);
      if (!granted) refused.push(each.permission);
      if (!each.name) return;
      await engine().chromium.browser.send("Browser.setPermission", {
        permission: { name: each.name },
        setting: granted ? "granted" : "denied",
        ...(browserContextId ? { browserContextId } : {}),
      });
    }),
  );
  return refused;
}
