import { maxPages } from "../../document/pages.ts";
import { boardBox, isBoardSize } from "../../document/zoom.ts";
import { type MessageKey, text } from "../../language.ts";
import { documentHasContent } from "../../storage/boardFile/index.ts";
import { type Failure, notify } from "../../ui/notice.ts";
import { ask, withAiAside } from "../../ui/prompt.ts";
import { openCoursewareProgress } from "./progress.ts";
import { addSlides, type ImportHost, type ImportPlan, roomFor } from "./slideImport.ts";

export interface CoursewareHost extends Omit<ImportHost, "report" | "cancel"> {
  /** Its layout size is the board area. */
  canvas: HTMLCanvasElement;
  color(): string;
  layoutActive(): boolean;
  /** True when the work on the board may go. */
  mayReplaceWork(title: MessageKey): Promise<boolean>;
  tellFailure: Failure["tell"];
  /** The slides have taken the place of the lesson: nothing leads back to it. */
  replaced(): void;
  clearZoom(): void;
}

const usualSize = { width: 1920, height: 1080 };

/** Where the slides go; nowhere when the user thinks better of it. */
async function askForPlan(host: CoursewareHost): Promise<ImportPlan | undefined> {
  const answer = documentHasContent(host.doc)
    ? await ask({
        title: text("message.courseware_opening"),
        body: text("message.courseware_existing"),
        mark: "question",
        choices: [
          { id: "append", label: text("message.courseware_append") },
          { id: "replace", label: text("message.courseware_replace") },
          { id: "cancel", label: text("common.cancel") },
        ],
      })
    : "append";
  const replace = answer === "replace";
  if (replace ? !(await host.mayReplaceWork("message.courseware_opening")) : answer !== "append")
    return undefined;
  const area = boardBox(host.canvas);
  return {
    replace,
    keepWritingPage: replace && host.layoutActive(),
    size: isBoardSize(area) ? area : usualSize,
    boardColor: host.color(),
  };
}

/** The work behind the progress dialog; answers what is to be told once that has closed. */
async function importSlides(host: CoursewareHost, data: Uint8Array, plan: ImportPlan) {
  const { report, cancel, close } = openCoursewareProgress();
  const warn = (body: MessageKey) =>
    host.tellFailure(body, { title: "message.courseware_import_fail", mark: "warning" });
  const opening = import("./pdfPages.ts").then(({ openPdf }) => openPdf(data));
  try {
    const added = await addSlides({ ...host, report, cancel }, opening, plan);
    if (cancel.aborted) return undefined;
    const { count } = await opening;
    if (count < 1) return () => warn("message.courseware_empty");
    if (plan.replace && added > 0) host.replaced();
    host.clearZoom();
    host.documentChanged();
    if (added === count) return undefined;
    return () =>
      host.tellFailure("message.courseware_truncated", { args: [maxPages, added], beside: "works" });
  } catch (error) {
    console.warn("[courseware]", error);
    return cancel.aborted ? undefined : () => warn("message.courseware_import_fail");
  } finally {
    close();
    opening.then((slides) => slides.close()).catch(() => {});
  }
}

/** Makes every page of a PDF a page of the board, to be written on. */
export async function importPdf(host: CoursewareHost, data: Uint8Array): Promise<void> {
  // Around the questions too: during a wait between them and the slides, phones would put things on the pages that go.
  const tell = await withAiAside(async () => {
    const plan = await askForPlan(host);
    if (!plan) return undefined;
    if (roomFor(host.doc, plan) > 0) return importSlides(host, data, plan);
    return () => notify("message.max_pages_reached", { args: [maxPages] });
  });
  void tell?.();
}
