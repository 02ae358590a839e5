/*
 * Builds the four phone services on one shared set of places and ties them to the channels of the
 * app's pages. Requests from pages go straight to the services' functions; what phones cause comes
 * back as pushes, to the pages in general for live and signing, and for uploads to the window that
 * started them. One stop function closes everything and is handed to the host.
 */
import { stat } from "node:fs/promises";
import { shell } from "electron";
import { channels } from "../../shared/channels.ts";
import { answer, answerWindow, listen, push } from "../channels.ts";
import { pushToPages } from "../pageWindows.ts";
import type { Host } from "../service.ts";
import { createFirewall } from "./firewall.ts";
import { primaryLanIpv4 } from "./lanAddress.ts";
import { createLiveService } from "./live.ts";
import type { Places } from "./places.ts";
import { createShareService } from "./share.ts";
import { createSignService } from "./sign.ts";
import { createUploadService } from "./upload.ts";

/** The system would run a program that it is told to open, and phones can upload one. */
async function openFolder(path: string): Promise<void> {
  // A path that can't be read gives null and is ignored just like a file, so nothing is opened and
  // the caller gets no error.
  const found = await stat(path).catch(() => null);
  if (found?.isDirectory()) await shell.openPath(path);
}

export function registerPhones({ edition, config, add }: Host): void {
  const places: Places = {
    lan: {
      address: primaryLanIpv4,
      ensureFirewall: createFirewall({
        platform: process.platform,
        executable: process.execPath,
        ruleName: `${edition.name} LAN`,
      }),
    },
    shareBaseUrl: config.shareBaseUrl,
    shareDirectory: config.shareDirectory,
  };

  const share = createShareService(places);
  answer(channels.shareStart, share.startShare);
  answer(channels.shareProbe, share.probeShare);
  // The wrapper keeps an argument of the request from landing in the optional interfaces
  // parameter.
  answer(channels.lanAddress, () => primaryLanIpv4());
  answer(channels.shareStop, share.stopShare);
  answer(channels.shareWriteFile, share.writeShareDoc);
  answer(channels.shareRemoveFile, share.removeShareDoc);

  const live = createLiveService(places, {
    viewers: (count) => pushToPages(channels.onLiveViewers, count),
    missed: () => pushToPages(channels.onLiveMissed),
  });
  answer(channels.liveStart, live.startLive);
  answer(channels.livePublish, live.publish);
  answer(channels.liveStop, live.stopLive);

  const sign = createSignService(places, {
    ink: (ink) => pushToPages(channels.onSignInk, ink),
    ended: () => pushToPages(channels.onSignEnded),
  });
  answer(channels.signStart, sign.startSign);
  answer(channels.signStop, sign.stopSign);

  const upload = createUploadService(places);
  answerWindow(channels.uploadStart, (window, copy) =>
    upload.startUpload(copy, (item) => {
      // Items can arrive long after the start, when the window may be gone, so this is checked for
      // each one.
      if (window && !window.isDestroyed()) push(window, channels.onUpload, item);
    }),
  );
  listen(channels.uploadSettled, upload.settleUpload);
  answer(channels.uploadStop, upload.stopUpload);
  answer(channels.uploadOpenFolder, openFolder);

  async function stop(): Promise<void> {
    // All four stops are called before any is waited for, so a slow one doesn't hold up the
    // others.
    await Promise.all([share.stopShare(), live.stopLive(), sign.stopSign(), upload.stopUpload()]);
  }
  // The page that takes a crashed one's place has no card by which to close a link.
  add({ stop, onBoardPageGone: () => void stop() });
}
