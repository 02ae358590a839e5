import { minuteStamp } from "../../../../shared/localTime.ts";
import { text } from "../../language.ts";
import { ask } from "../../ui/prompt.ts";
import type { MeetingFeature, MeetingPage } from "../feature.ts";
import { isBlank } from "./blocks.ts";
import { openProgress } from "./progress.ts";
import { transcribe } from "./transcribe.ts";

type Outcome = { path: string } | "empty" | "fail";

function tell(outcome: Outcome): Promise<unknown> {
  return ask({
    title: text("meeting.transcript.title"),
    body:
      typeof outcome === "string"
        ? text(`meeting.transcript.${outcome}`)
        : text("meeting.transcript.saved", outcome.path),
    choices: [{ id: "ok", label: text("common.ok") }],
    beside: "nothing",
  });
}

/** "AI Notes": a chat service reads the pages, and what it read becomes a Word document in the share folder. */
export function createMeetingTranscript({
  api,
  doc,
  leaveEdit,
}: Pick<MeetingPage, "api" | "doc" | "leaveEdit">): MeetingFeature {
  let busy = false;
  /** Settles when the message about the notes is read. */
  let told: Promise<void> | undefined;
  /** From here on the exit waits for that, unless somebody has given the notes up. */
  let writing = false;

  async function writeNotes(cancelled: () => boolean): Promise<Outcome> {
    const pages = doc.pages.map(({ strokes }) => [...strokes]);
    const slots = await transcribe(api, pages, cancelled);
    if (!slots || cancelled()) return "fail";
    const kept = slots.filter(({ raw, signatures }) => !isBlank(raw) || signatures.length > 0);
    if (kept.length === 0) return "empty";
    const stamp = minuteStamp();
    const { transcriptDocx } = await import("./wordDocument.ts");
    const bytes = await transcriptDocx(
      text("meeting.transcript.doc_title", stamp),
      kept,
      text("meeting.transcript.sketch_placeholder"),
      text("meeting.transcript.signatures"),
    );
    if (cancelled()) return "fail";
    writing = true;
    const path = await api.shareWriteFile(`${stamp}.docx`, bytes);
    if (path && cancelled()) await api.shareRemoveFile(path);
    return path ? { path } : "fail";
  }

  async function start(): Promise<void> {
    busy = true;
    writing = false;
    leaveEdit();
    const { cancelled, close } = openProgress(() => {
      busy = false;
      api.aiTranscribeCancel().catch(() => {});
    });
    const outcome = await writeNotes(cancelled).catch((error) => {
      console.error("[transcript]", error);
      return "fail" as const;
    });
    if (cancelled()) return;
    close();
    await tell(outcome);
    busy = false;
  }

  return {
    commands: {
      transcript() {
        if (!busy) told = start();
        return told;
      },
    },
    beforeExit: () => (busy && writing ? told : undefined),
  };
}
