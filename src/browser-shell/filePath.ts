import type { PageTarget } from "./chromium.ts";
import { filePathChannel, type ToHost, type ToPage } from "./messages.ts";

async function pathOfFile(page: Promise<PageTarget>, globalName: string): Promise<string> {
  const { id: frameId, session } = await page;
  // A world that exists already is found by its name.
  const world = await session.send("Page.createIsolatedWorld", { frameId, worldName: "preload" });
  const { result } = await session.send("Runtime.evaluate", {
    expression: `globalThis[${JSON.stringify(globalName)}]`,
    contextId: world.executionContextId,
  });
  return (await session.send("DOM.getFileInfo", { objectId: result.objectId ?? "" })).path;
}

/** The host's half of `webUtils.getPathForFile`; false for a message that is meant for the program. */
export function answerFilePath(
  page: Promise<PageTarget>,
  message: ToHost,
  answer: (message: ToPage) => void,
): boolean {
  if (message[0] !== "invoke" || message[2] !== filePathChannel) return false;
  const [, id, , [globalName]] = message;
  pathOfFile(page, String(globalName))
    .catch(() => "")
    .then((path) => answer(["result", id, path]));
  return true;
}
