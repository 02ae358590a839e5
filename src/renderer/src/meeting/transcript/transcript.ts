import { minuteStamp } from "../../../../shared/localTime.ts";
import { text } from "../../language.ts";
import { createFailure } from "../../ui/notice.ts";
import { createWaitCard } from "../../ui/waitCard.ts";
import type { MeetingFeature, MeetingPage } from "../feature.ts";
import { isBlank } from "./blocks.ts";
import { transcribe } from "./transcribe.ts";
import "./transcript.css";

type Outcome = [ending: "empty" | "fail"] | [ending: "saved", path: string];

const title = "meeting.transcript.title";

/**
 * "AI Notes": a chat service reads the pages, and what it read becomes a Word document in the share folder. That takes
 * minutes, so people write on meanwhile, and also when they are told how it ended.
 */
export function createMeetingTranscript({
  api,
  doc,
  leaveEdit,
}: Pick<MeetingPage, "api" | "doc" | "leaveEdit">): MeetingFeature {
  const wait = createWaitCard("transcript", "meeting.transcript.progress");
  const notice = createFailure();
  let busy = false;
  /** Settles when the message about the notes is read. */
  let told: Promise<void> | undefined;
  /** Has the exit wait no longer. */
  let letGo = () => {};

  async function writeNotes(cancelled: () => boolean): Promise<Outcome> {
    const pages = doc.pages.map(({ strokes }) => [...strokes]);
    const slots = await transcribe(api, pages, cancelled);
    if (!slots || cancelled()) return ["fail"];
    const kept = slots.filter(({ raw, signatures }) => !isBlank(raw) || signatures.length > 0);
    if (kept.length === 0) return ["empty"];
    const stamp = minuteStamp();
    const { transcriptDocx } = await import("./wordDocument.ts");
    const bytes = await transcriptDocx(
      text("meeting.transcript.doc_title", stamp),
      kept,
      text("meeting.transcript.sketch_placeholder"),
      text("meeting.transcript.signatures"),
    );
    if (cancelled()) return ["fail"];
    const path = await api.shareWriteFile(`${stamp}.docx`, bytes);
    if (path && cancelled()) await api.shareRemoveFile(path);
    return path ? ["saved", path] : ["fail"];
  }

  async function start(): Promise<void> {
    let cancelled = false;
    busy = true;
    notice.forget();
    leaveEdit();
    const cancel = () => {
      cancelled = true;
      busy = false;
      api.aiTranscribeCancel().catch(() => {});
      letGo();
    };
    // Whoever presses Escape on the board means what he has just opened there, not the work of minutes.
    wait.show(title, cancel, { byEscape: false });
    const [ending, ...args] = await writeNotes(() => cancelled).catch((error): Outcome => {
      console.error("[transcript]", error);
      return ["fail"];
    });
    if (cancelled) return;
    wait.hide();
    busy = false;
    await notice.tell(`meeting.transcript.${ending}`, { title, args, beside: "works" });
  }

  return {
    commands: {
      transcript() {
        if (!busy) told = start();
        return told;
      },
    },
    async beforeExit() {
      if (!busy) return false;
      const givenUp = new Promise<void>((resolve) => {
        letGo = resolve;
      });
      // The host must not end the program before the meeting is stored as it is then.
      api.holdExit(true);
      await Promise.race([told, givenUp]);
      api.holdExit(false);
      return true;
    },
  };
}
