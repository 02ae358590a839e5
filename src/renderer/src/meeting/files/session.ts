import type { Size } from "../../../../shared/size.ts";
import type { BoardDocument, BoardPage, Stroke } from "../../document/document.ts";
import { refitPages } from "../../ink/pageFit.ts";
import { askToRestore } from "../../storage/askToRestore.ts";
import { askToSave } from "../../storage/askToSave.ts";
import { documentHasContent } from "../../storage/boardFile/index.ts";
import type { FileWrites } from "../../storage/fileWrites.ts";
import { withinPages } from "../../storage/joinSessions.ts";
import { createKeeper, type Keeper, type KeeperHost, titleOfLoss } from "../../storage/keeper.ts";
import { tellOpenFailed } from "../../storage/openFailed.ts";
import { veilPage } from "../../ui/veil.ts";
import { hasInk, isSignature, livePage, maxMeetingPages } from "../paper.ts";
import type { MeetingSurface } from "../surface.ts";

interface SessionHost {
  api: KeeperHost["api"];
  surface: Pick<MeetingSurface, "doc" | "stage" | "size">;
  /** Commits what is being written. */
  finishInk(): void;
  /** Answers whether the PDF was written. */
  saveFile(): Promise<boolean>;
  writes: FileWrites;
  beforeExit: KeeperHost["beforeExit"];
  /** Puts this on the board. */
  restore(last: BoardDocument): void;
  beforeQuit(): void;
}

/** The meeting from one start of the program to the next. */
interface MeetingSession {
  /** The canvas has another size. */
  noteCanvas(): void;
  /** Begins to keep the meeting, and offers the last one. */
  start(): Promise<void>;
  keepNow: Keeper["keepNow"];
  exit(): void;
}

/** A file keeps base width times pressure, of which the meeting pen paints twice as much. Signatures are stored as painted. */
function withMeetingPen(stroke: Stroke): Stroke {
  const { baseWidth } = stroke;
  if (!baseWidth || stroke.kind === "highlighter" || isSignature(stroke)) return stroke;
  return {
    ...stroke,
    points: stroke.points.map((point) => ({ ...point, width: 2 * baseWidth * point.pressure })),
  };
}

/** The meeting goes on on today's pages behind the last ones, of which the one shown at the exit is in view. */
function resumed(last: BoardDocument, today: readonly BoardPage[], canvas: Size): BoardDocument {
  const pages = refitPages(
    last.pages.map((page) => ({ ...page, strokes: page.strokes.map(withMeetingPen) })),
    canvas,
  );
  if (!hasInk(livePage(last))) pages.pop();
  return withinPages({ ...last, pages: [...pages, ...today] }, maxMeetingPages);
}

export function createMeetingSession(host: SessionHost): MeetingSession {
  const { doc, stage, size } = host.surface;
  const keeper = createKeeper({
    api: host.api,
    canvas: stage,
    pageCap: maxMeetingPages,
    work: () => doc,
    beforeExit: host.beforeExit,
    writes: host.writes,
    leaving(on) {
      if (on) host.finishInk();
      veilPage(on);
    },
    // There is one folder to save to, and the late file is on its way there.
    mayLoseWork: (late) =>
      askToSave(titleOfLoss(late), late?.waitOn ?? host.saveFile, { saved: late?.saved, beside: "works" }),
    beforeQuit: async () => host.beforeQuit(),
  });

  /** A session that is neither taken nor declined stays stored, with today's pages behind it. */
  async function start(): Promise<void> {
    if (!(await keeper.start())) return;
    const last = await keeper.loadLast().catch(() => undefined);
    // One that can't be read just now is offered at the next start.
    if (last === undefined) return tellOpenFailed();
    if (!last || !documentHasContent(last)) {
      keeper.tookLast();
      return last ? undefined : tellOpenFailed();
    }
    if (!(await askToRestore("meeting.session"))) return keeper.dropLast();
    host.finishInk();
    host.restore(resumed(last, doc.pages, size()));
    keeper.tookLast();
  }

  return { noteCanvas: keeper.noteCanvas, start, keepNow: keeper.keepNow, exit: () => void keeper.exit() };
}
