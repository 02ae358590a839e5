import { decodeView } from "../../document/images.ts";
import { askToRestore } from "../../storage/askToRestore.ts";
import type { Keeper } from "../../storage/keeper.ts";
import { tellOpenFailed } from "../../storage/openFailed.ts";
import type { FileActions } from "./fileActions.ts";

/** Offers what the last session left, until the user has taken or declined it. */
export async function offerSession(
  keeper: Keeper,
  files: Pick<FileActions, "mayReplaceWork" | "show" | "writes">,
): Promise<void> {
  if (!(await keeper.start())) return;
  // Pictures are decoded only here: today's work, which is stored behind the last session's, must not wait for them.
  const load = () => keeper.loadLast().then((last) => last && decodeView(last));
  while (await askToRestore("common", load)) {
    // Before the look at the board: a large session takes seconds, and people write meanwhile.
    const last = await keeper.loadLast().catch(() => null);
    // One that can't be read just now is offered at the next start.
    if (!last) return tellOpenFailed();
    if (!(await files.mayReplaceWork("meeting.session.load_title"))) {
      // Or the next question would lie over the notice that the work wasn't saved.
      await files.writes.told();
      continue;
    }
    try {
      files.show(last);
      return keeper.tookLast();
    } catch {
      return tellOpenFailed();
    }
  }
  await keeper.dropLast();
}
