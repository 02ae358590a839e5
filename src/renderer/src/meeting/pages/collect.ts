/*
 * Animates a page into its thumbnail. `begin` paints a picture of the page in view, reveals the
 * panel and hides the thumbnail's own picture, then `fly` waits until the thumbnail has a size and
 * sends the picture there. Landing, giving up and `cancel` all end in `uncover`, which shows the
 * thumbnail again and lets the panel hide.
 */
import { currentPage } from "../../document/pages.ts";
import { paintPageThumb } from "../../export/thumbnails.ts";
import { element } from "../../ui/element.ts";
import { createPageCollect } from "../../ui/pageCollect.ts";
import { meetingPaper } from "../paper.ts";
import type { MeetingSurface } from "../surface.ts";
import type { ThumbPanel } from "./thumbPanel.ts";

/** Shows the page in view flying into its thumbnail. */
interface Collect {
  begin(index: number): void;
  cancel(): void;
}

/** In dip. */
const widestShot = 1280;
const landingTries = 5;

export function createCollect({ doc, stage, size }: MeetingSurface, panel: ThumbPanel): Collect {
  const flyer = createPageCollect(stage);
  let frame = 0;
  /** The thumbnail, which stays empty until the picture has arrived. */
  let landing: HTMLElement | undefined;

  function renderShot(): HTMLCanvasElement {
    const { width, height } = size();
    const shot = element("canvas");
    // A canvas 1920 wide is scaled by 2/3 to 1280; a narrower one is never enlarged.
    const scale = Math.min(1, widestShot / width);
    paintPageThumb(
      shot,
      currentPage(doc),
      meetingPaper,
      "none",
      width,
      height,
      width * scale,
      height * scale,
    );
    return shot;
  }

  function uncover(): void {
    // Makes a second call harmless, for example a `cancel` long after the landing.
    if (!landing) return;
    landing.classList.remove("collect-hidden");
    landing = undefined;
    panel.hideSoon();
  }

  function fly(shot: HTMLCanvasElement, tries: number): void {
    // The revealed panel may not be laid out yet, so a thumbnail under 2 pixels is measured again
    // in the next frame, five times at most.
    frame = requestAnimationFrame(() => {
      const box = landing?.getBoundingClientRect();
      const { left, top, width, height } = stage.getBoundingClientRect();
      if (box && Math.min(box.width, box.height) >= 2) {
        // The flight's coordinates count from the stage's corner, not the window's.
        const to = { x: box.left - left, y: box.top - top, w: box.width, h: box.height };
        flyer.fly(shot, { x: 0, y: 0, w: width, h: height }, to, uncover);
      } else if (tries > 1) fly(shot, tries - 1);
      else uncover();
    });
  }

  return {
    begin(index) {
      if (Math.min(size().width, size().height) < 2) return;
      const shot = renderShot();
      panel.reveal();
      landing = panel.picture(index);
      landing?.classList.add("collect-hidden");
      fly(shot, landingTries);
    },
    cancel() {
      cancelAnimationFrame(frame);
      flyer.cancel();
      uncover();
    },
  };
}
