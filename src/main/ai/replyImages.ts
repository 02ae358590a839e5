import { net } from "electron";
import type { ReplyImage } from "../../shared/ai.ts";
import { withTimeout } from "../../shared/withTimeout.ts";
import { before } from "../waits.ts";
import type { ChatPage } from "./chatPage.ts";
import { createForeignView } from "./foreignView.ts";
import type { ReplyImageSource } from "./imageSources.ts";
import { pageScript } from "./pageScripts.ts";
import { fetchPublicImage } from "./publicImages.ts";
import { asReplyJpeg, maxReplyImageUrl } from "./replyJpeg.ts";

const atOnce = 3;
const drawMs = 4000;
/** For a page of our own, whose process has to start first: on a busy computer that alone takes seconds. */
const redrawMs = 20_000;

/** The host decodes only PNG and JPEG, and foreign bytes are better opened in a sandbox anyway. */
async function redraw(picture: string): Promise<unknown> {
  // The view has to be held to the end, or its page goes with it.
  const view = createForeignView("ai-pictures");
  const { webContents } = view;
  const { text } = pageScript("replyImageData", picture);
  try {
    const drawn = webContents.loadURL("data:text/html,").then(() => webContents.executeJavaScript(text));
    return await withTimeout(drawn, redrawMs);
  } finally {
    view.webContents.close();
  }
}

/** First from the page, which may have it already or fetch it as the signed-in user; else by the host. */
async function replyImageData(page: ChatPage, src: string): Promise<string | null> {
  if (src.length > maxReplyImageUrl || !/^(https?:|blob:|data:image\/)/i.test(src)) return null;
  const drawn = asReplyJpeg(await page.run(pageScript("replyImageData", src), drawMs).catch(() => null));
  if (drawn || !page.alive()) return drawn;
  const fetched = await fetchPublicImage(src, (address, options) => net.fetch(address, options));
  return fetched && asReplyJpeg(await redraw(fetched).catch(() => null));
}

/** In the order of their sources; those that can't be had are left out. */
export async function resolveReplyImages(
  page: ChatPage,
  sources: ReplyImageSource[],
  job: AbortSignal,
): Promise<ReplyImage[]> {
  const images: ReplyImage[] = [];
  for (let first = 0; first < sources.length; first += atOnce) {
    const group = sources.slice(first, first + atOnce).map(async ({ src, addresses }) => {
      const data = await replyImageData(page, src);
      return data ? [{ data, addresses }] : [];
    });
    images.push(...(await before(job, Promise.all(group))).flat());
  }
  return images;
}
