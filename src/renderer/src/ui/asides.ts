/*
 * A notice beside which people work may stand for the rest of the lesson. So it lies aside: at the top of the board, and
 * in no picture of it. Only at the exit it has to be read.
 *   const release = lieAside(notice, answer, failure);           // when it shows
 *   release();                                                   // when it has gone
 *   const png = await pictureBoard(() => api.aiCapture(rect));   // without it
 */
import { nextFrames } from "./frames.ts";

/** A failure that was told less long ago may not have been read. */
const readingMs = 10_000;

interface Notice {
  answer(): void;
  /** When it can be taken for read, though nobody has answered it. */
  read: number;
}

/** Those that stand. */
const notices = new Map<HTMLElement, Notice>();
/** The program ends, and waits for whoever reads what it tells. */
let ending = false;

export function lieAside(notice: HTMLElement, answer: () => void, failure: boolean): () => void {
  notices.set(notice, { answer, read: performance.now() + (failure ? readingMs : 0) });
  notice.classList.toggle("aside", !ending);
  return () => notices.delete(notice);
}

/** At the exit: what has been read is answered. The rest lies in front until it is, and so does what comes after. */
export function tellInFront(on: boolean): void {
  ending = on;
  for (const [notice, { answer, read }] of notices) {
    if (on && read <= performance.now()) answer();
    else notice.classList.toggle("aside", !on);
  }
  // On a small display the AI window would lie over them.
  if (on && notices.size > 0) void window.api?.aiHide().catch(() => {});
}

/** Has a picture taken of the screen, once what the page has just hidden has left it. */
export async function pictureBoard<Picture>(take: () => Promise<Picture>): Promise<Picture> {
  const { classList } = document.body;
  classList.add("pictured");
  try {
    await nextFrames();
    return await take();
  } finally {
    classList.remove("pictured");
  }
}
