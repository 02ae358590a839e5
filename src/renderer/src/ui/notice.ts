/*
 * A notice is a prompt with one button, under the program's name unless it has a title of its own.
 *   await notify("message.cannot_delete_last_page", { mark: "blocked" });
 *   await notify("message.export_no_content", { title: "message.export_fail", mark: "warning" });
 */
import { type MessageKey, text } from "../language.ts";
import { ask, type PromptMark } from "./prompt.ts";

export interface NoticeOptions {
  title?: MessageKey;
  mark?: PromptMark;
  /** What fills the body's places. */
  args?: readonly (string | number)[];
  button?: MessageKey;
}

/** By their texts. A key that is pressed again and again must not pile one notice on the other. */
const waiting = new Map<string, Promise<unknown>>();

export async function notify(
  body: MessageKey,
  { title = "app.name", mark = "info", args = [], button = "common.ok" }: NoticeOptions = {},
): Promise<void> {
  const notice = { title: text(title), body: text(body, ...args) };
  const key = JSON.stringify(notice);
  const choices = [{ id: "ok", label: text(button) }];
  const shown = waiting.get(key) ?? ask({ ...notice, mark, choices }).finally(() => waiting.delete(key));
  waiting.set(key, shown);
  await shown;
}
