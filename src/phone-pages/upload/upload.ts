import { maxTextLength, type UploadPageData } from "../../shared/phone.ts";
import { part, say } from "../page.ts";
import { failureOf, fill, type Outcome, type Sender, sendFiles, sendImages } from "./batch.ts";

export function start({ copy, expireMs }: UploadPageData): void {
  const expiresAt = Date.now() + expireMs;
  /** By this the host knows what is sent again because its answer was lost. */
  const phone = Math.random().toString(36).slice(2);
  let expired = false;

  function expire(): Outcome {
    expired = true;
    part("main").hidden = true;
    part("expired").hidden = false;
    return { is: "expired" };
  }

  async function post(body: Blob | string, headers: Record<string, string>): Promise<Outcome> {
    // The page's timer stands still while the phone shows its camera.
    if (expired || Date.now() >= expiresAt) return expire();
    const request = { method: "POST", headers: { ...headers, "X-Phone": phone }, body };
    const response = await fetch(location.href, request).catch(() => null);
    if (!response) return { is: "unanswered" };
    if (response.ok) return { is: "sent" };
    if (response.status === 410) return expire();
    const reason = await response.text().catch(() => "");
    return { is: "refused", message: fill(copy.failStatus, response.status, reason) };
  }

  const senderFor = (line: string): Sender => ({
    copy,
    post,
    tell: (text, look) => say(part(line), text, look),
  });

  function offer(button: string, line: string, send: typeof sendFiles): void {
    const chooser = part<HTMLInputElement>(`${button}-chooser`);
    part(button).addEventListener("click", () => chooser.click());
    chooser.addEventListener("change", () => {
      const chosen = Array.from(chooser.files ?? []);
      // So that the same file can be chosen again.
      chooser.value = "";
      void send(senderFor(line), chosen);
    });
  }
  offer("album", "image-status", sendImages);
  offer("camera", "image-status", sendImages);
  offer("files", "file-status", sendFiles);

  const box = part<HTMLTextAreaElement>("text");
  const sendText = part<HTMLButtonElement>("send-text");
  box.maxLength = maxTextLength;
  sendText.addEventListener("click", async () => {
    const { tell } = senderFor("text-status");
    const text = box.value.trim();
    if (!text) return tell(copy.needText, "err");
    tell(copy.uploading);
    // A second tap would put it on the board twice.
    sendText.disabled = true;
    const outcome = await post(text, { "Content-Type": "text/plain; charset=utf-8" });
    sendText.disabled = false;
    if (outcome.is !== "sent") return tell(failureOf(outcome, copy), "err");
    box.value = "";
    tell(copy.textSuccess, "ok");
  });

  if (expireMs > 0) setTimeout(expire, expireMs);
  else expire();
}
