import type { Session } from "electron";
import { isOwnPage } from "./appFiles.ts";

/**
 * Our own pages may record the screen and the microphone; nobody gets anything else. Before Electron 45 the screen is
 * asked for by another name, so it can't be recorded there.
 */
export function isPermitted(permission: string, address: string, media: readonly string[]): boolean {
  const wanted =
    permission === "display-capture" ||
    (permission === "media" && media.length > 0 && media.every((kind) => kind === "audio"));
  return wanted && isOwnPage(address);
}

export function restrictPermissions(session: Session): void {
  session.setPermissionCheckHandler((_contents, permission, _origin, { requestingUrl, mediaType }) =>
    isPermitted(permission, requestingUrl ?? "", mediaType ? [mediaType] : []),
  );
  session.setPermissionRequestHandler((_contents, permission, reply, details) => {
    const media = "mediaTypes" in details ? (details.mediaTypes ?? []) : [];
    reply(isPermitted(permission, details.requestingUrl, media));
  });
}
