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

export async function notify(
  body: MessageKey,
  { title = "app.name", mark = "info", args = [], button = "common.ok" }: NoticeOptions = {},
): Promise<void> {
  await ask({
    title: text(title),
    body: text(body, ...args),
    mark,
    choices: [{ id: "ok", label: text(button) }],
  });
}
