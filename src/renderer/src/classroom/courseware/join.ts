import type { ClassroomPage } from "../feature.ts";
import { type CoursewareHost, importPdf } from "./importPdf.ts";

/** What the import needs of those who open the file. */
export type CoursewareFiles = Pick<CoursewareHost, "mayReplaceWork" | "tellFailure"> & { forgetFile(): void };

/** Slides have no command of their own: "open" hands over what is a PDF. */
export function importSlidesInto(
  page: ClassroomPage,
  data: Uint8Array,
  files: CoursewareFiles,
): Promise<void> {
  const { doc, history, surface } = page;
  return importPdf(
    {
      doc,
      history,
      canvas: surface.canvas,
      color: () => page.settings.boardColor,
      layoutActive: page.boardsPlaced,
      finishWork: surface.finishWork,
      documentChanged: page.pageChanged,
      contentChanged: page.contentChanged,
      mayReplaceWork: files.mayReplaceWork,
      tellFailure: files.tellFailure,
      replaced() {
        delete doc.subBoard;
        files.forgetFile();
        history.clear();
        page.tell("onDocumentReplaced");
      },
      clearZoom: () => page.tell("onSlidesAdded"),
    },
    data,
  );
}
