// The host's services in the test's own process, each ending with its test.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { createLiveService } from "../../src/main/phones/live.ts";
import type { Places } from "../../src/main/phones/places.ts";
import { createShareService } from "../../src/main/phones/share.ts";
import { createSignService } from "../../src/main/phones/sign.ts";
import { createUploadService } from "../../src/main/phones/upload.ts";
import { setLanguage } from "../../src/renderer/src/language.ts";
import { signPageCopy, uploadCopy, viewerCopy } from "../../src/renderer/src/phones/pageCopies.ts";
import type { ShareMode } from "../../src/shared/config.ts";
import type { SignInk, UploadItem } from "../../src/shared/phone.ts";
import { startRelay } from "./relay.ts";

export const pdf = Buffer.from("%PDF-1.7 board");

/**
 * Must be called while a test runs, since the cleanup is registered with onTestFinished. The
 * services are only created here; nothing is shared until the test calls a member of `start`.
 */
export async function startServices({ language = "en", pascalCase = false } = {}) {
  // Awaited before any page copy is built, since the copy functions are called without a language.
  await setLanguage(language);
  const home = mkdtempSync(join(tmpdir(), "phones-"));
  const folder = join(home, "UserFile");
  const relay = await startRelay({ pascalCase });
  // The services get this very object and the test gets it back, so a test can replace one of its
  // functions while they run, for example to move `shareDirectory`.
  const places: Places = {
    lan: { address: () => "127.0.0.1", ensureFirewall: async () => {} },
    shareBaseUrl: () => relay.url,
    shareDirectory: async () => folder,
  };
  /** What the board's page is told. */
  const told = {
    viewers: [] as number[],
    missed: 0,
    inks: [] as SignInk[],
    signEnded: 0,
    items: [] as UploadItem[],
  };
  const share = createShareService(places);
  const live = createLiveService(places, {
    viewers: (count) => told.viewers.push(count),
    missed: () => told.missed++,
  });
  const sign = createSignService(places, {
    ink: (ink) => told.inks.push(ink),
    ended: () => told.signEnded++,
  });
  const upload = createUploadService(places);

  const start = {
    share: (mode: ShareMode = "lan") => share.startShare(pdf, "20260307-0905.pdf", mode),
    live: (mode: ShareMode = "lan") => live.startLive(mode, language, viewerCopy()),
    sign: (mode: ShareMode = "lan") => sign.startSign(mode, language, signPageCopy()),
    /** The page puts everything on the board at once, unless told otherwise. */
    upload: (place: (id: string) => unknown = (id) => upload.settleUpload(id, true)) =>
      upload.startUpload(uploadCopy(), (item) => {
        // Recorded before `place` runs, so `told` has the item even when it is settled at once.
        // Items without an id, such as `{ kind: "closed" }`, have nothing to settle.
        told.items.push(item);
        if ("id" in item) place(item.id);
      }),
  };
  const stop = {
    share: share.stopShare,
    live: live.stopLive,
    sign: sign.stopSign,
    upload: upload.stopUpload,
  };
  onTestFinished(async () => {
    // The services stop with the relay already gone, including those the test never started. The
    // folder is removed last, when they have finished with it.
    await relay.close();
    await Promise.all(Object.values(stop).map((each) => each()));
    rmSync(home, { recursive: true, force: true });
  });
  return { home, folder, relay, places, told, start, stop, share, live, sign, upload };
}
