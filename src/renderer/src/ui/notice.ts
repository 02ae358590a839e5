/*
 * A notice is a prompt with one button, under the program's name unless it has a title of its own.
 *   await notify("message.cannot_delete_last_page", { mark: "blocked" });
 *   await notify("message.export_no_content", { title: "message.export_fail", mark: "warning" });
 */
import { type MessageKey, text } from "../language.ts";
import { ask, type PromptOptions } from "./prompt.ts";

export interface NoticeOptions extends Pick<PromptOptions, "mark" | "beside" | "bind"> {
  title?: MessageKey;
  /** What fills the body's places. */
  args?: readonly (string | number)[];
  button?: MessageKey;
}

/** By their texts. A key that is pressed again and again must not pile one notice on the other. */
const waiting = new Map<string, Promise<unknown>>();

export async function notify(
  body: MessageKey,
  { title = "app.name", args = [], button = "common.ok", bind, ...options }: NoticeOptions = {},
): Promise<void> {
  const notice = { title: text(title), body: text(body, ...args) };
  const key = JSON.stringify(notice);
  const choices = [{ id: "ok", label: text(button) }];

  function show(): Promise<unknown> {
    const shown = ask({
      ...options,
      ...notice,
      choices,
      bind: (finish) =>
        bind?.((id) => {
          gone();
          finish(id);
        }),
    }).finally(gone);
    // The same may be told again before the one that is answered has settled.
    function gone(): void {
      if (waiting.get(key) === shown) waiting.delete(key);
    }
    waiting.set(key, shown);
    return shown;
  }
  await (waiting.get(key) ?? show());
}

/**
 * What work tells that has failed. It stays until somebody has read it, or has the work done again.
 *   const failure = createFailure();
 *   failure.forget();   // the work begins
 *   void failure.tell("message.start_fail", { title: "meeting.live.title", mark: "error" });
 */
export interface Failure {
  /** Settles when it has gone. Who waits for that keeps people from trying again. */
  tell: typeof notify;
  forget(): void;
}

export function createFailure(): Failure {
  let forget = () => {};
  return {
    tell: (body, options) =>
      notify(body, {
        ...options,
        bind(finish) {
          forget = () => finish("ok");
        },
      }),
    forget: () => forget(),
  };
}
