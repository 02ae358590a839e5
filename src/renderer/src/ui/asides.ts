/*
 * A notice beside which people work may stand for the rest of the lesson. So it lies aside: at the top of the board, and
 * in no picture of it. Only at the exit it has to be read.
 *   const release = lieAside(notice, answer);                    // when it shows
 *   release();                                                   // when it has gone
 *   const png = await pictureBoard(() => api.aiCapture(rect));   // without it
 */
import { nextFrames } from "./frames.ts";

/** The notices that stand, and what answers each. */
const notices = new Map<HTMLElement, () => void>();
/** The program ends, and waits for whoever reads what it tells. */
let ending = false;

export function lieAside(notice: HTMLElement, answer: () => void): () => void {
  notices.set(notice, answer);
  notice.classList.toggle("aside", !ending);
  return () => notices.delete(notice);
}

/** At the exit: what stands there by then has been read, and what comes after it lies in front until it is. */
export function tellInFront(on: boolean): void {
  ending = on;
  for (const [notice, answer] of notices) {
    if (on) answer();
    else notice.classList.add("aside");
  }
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
