import type { BoardApi } from "../../../../shared/channels.ts";
import type { Stroke } from "../../document/document.ts";
import { createPage, deletePage } from "../../document/pages.ts";
import { text } from "../../language.ts";
import { ask, doubleTapMs } from "../../ui/prompt.ts";
import { isFrozen, livePage, maxMeetingPages } from "../paper.ts";
import type { MeetingSurface } from "../surface.ts";
import { createCollect } from "./collect.ts";
import type { Hint } from "./hint.ts";
import { createThumbPanel } from "./thumbPanel.ts";

interface PagesHost {
  api: Pick<BoardApi, "loadPreviewWidth" | "savePreviewWidth">;
  surface: MeetingSurface;
  hint: Hint;
  /** Commits what is being written. */
  finishInk(): void;
  paint(): void;
  onOpenChange(open: boolean): void;
  /** After every change of the pages. */
  onSettled(): void;
  editing(): boolean;
  /** Another page is in view. */
  onPageChanged(): void;
  /** Clear has taken these off the page. */
  onCleared(strokes: readonly Stroke[]): void;
}

/** The live page, the history pages before it, and the panel of their thumbnails. */
export interface MeetingPages {
  thumbs: HTMLElement;
  showLive(): void;
  /** Somebody writes or erases, so Clear was not meant. */
  noteInk(): void;
  /** Collects the live page and adds an empty one; the view stays on the page just collected. */
  newPage(): void;
  turn(direction: -1 | 1): void;
  /** Empties the live page at the second press, but not at a double tap: nothing brings the ink back. */
  clear(): void;
  openThumbs(): void;
  closeThumbs(): void;
  toggleThumbs(): void;
  refreshThumbs(): void;
  /** Ends a waiting Clear, the hint and a flight. */
  quiet(): void;
}

const confirmMs = 5000;

export function createMeetingPages(host: PagesHost): MeetingPages {
  const { surface, hint } = host;
  const { doc } = surface;
  const liveIndex = () => doc.pages.length - 1;
  const panel = createThumbPanel({
    ...host,
    goTo,
    remove: (index) => void removePage(index),
    onOpenChange(open) {
      if (!open) collect.cancel();
      host.onOpenChange(open);
    },
  });
  const collect = createCollect(surface, panel);
  /** While Clear waits for its second press. */
  let armed: { since: number; lapse: ReturnType<typeof setTimeout> } | undefined;

  function disarm(): void {
    if (!armed) return;
    clearTimeout(armed.lapse);
    armed = undefined;
    hint.hide();
  }

  function settle(): void {
    host.paint();
    host.onSettled();
  }

  function show(index: number): void {
    disarm();
    doc.pageIndex = index;
    host.onPageChanged();
    settle();
  }

  function goTo(index: number) {
    if (!(index in doc.pages)) return;
    collect.cancel();
    if (index === doc.pageIndex) return panel.scrollCurrent();
    host.finishInk();
    show(index);
  }

  async function removePage(index: number): Promise<void> {
    const page = doc.pages[index];
    const removable = () => isFrozen(doc) && doc.pages[doc.pageIndex] === page;
    if (!removable()) return;
    collect.cancel();
    const answer = await ask({
      title: text("meeting.page.delete_title"),
      body: text("meeting.page.delete_confirm", index + 1),
      mark: "question",
      choices: [
        { id: "ok", label: text("dialog.ok") },
        { id: "cancel", label: text("dialog.cancel") },
      ],
    });
    if (answer !== "ok" || !removable()) return;
    host.finishInk();
    deletePage(doc, doc.pageIndex);
    show(doc.pageIndex);
  }

  return {
    thumbs: panel.root,

    showLive() {
      collect.cancel();
      if (!isFrozen(doc)) return;
      surface.dropLive();
      show(liveIndex());
    },

    noteInk: disarm,

    newPage() {
      disarm();
      collect.cancel();
      host.finishInk();
      const index = liveIndex();
      if (livePage(doc).strokes.length === 0) {
        if (!isFrozen(doc)) hint.show(text("meeting.page.already_new"));
      } else if (doc.pages.length >= maxMeetingPages) {
        hint.show(text("meeting.page.full", maxMeetingPages));
      } else {
        if (isFrozen(doc)) host.onPageChanged();
        doc.pageIndex = index;
        doc.pages.push(createPage());
        settle();
        collect.begin(index);
      }
    },

    turn(direction) {
      collect.cancel();
      goTo(doc.pageIndex + direction);
      panel.reveal();
      panel.hideSoon();
    },

    clear() {
      if (armed && performance.now() - armed.since < doubleTapMs) return;
      const page = livePage(doc);
      const confirmed = armed !== undefined;
      disarm();
      if (isFrozen(doc)) {
        if (!host.editing()) hint.show(text("meeting.clear.kept"));
      } else if (page.strokes.length === 0) {
        hint.show(text("meeting.clear.empty"));
      } else if (!confirmed) {
        hint.show(text("meeting.clear.again"), confirmMs);
        const lapse = setTimeout(() => {
          armed = undefined;
        }, confirmMs);
        armed = { since: performance.now(), lapse };
      } else {
        const removed = page.strokes;
        page.strokes = [];
        host.onCleared(removed);
        surface.dropLive();
        settle();
      }
    },

    openThumbs: panel.open,
    closeThumbs: panel.close,
    toggleThumbs: () => (panel.root.hidden ? panel.open() : panel.close()),
    refreshThumbs: panel.refresh,

    quiet() {
      disarm();
      hint.hide();
      collect.cancel();
    },
  };
}
