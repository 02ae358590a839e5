import anyPage from "../../chat-scripts/anyPage.ts?bundled";
import chatGpt from "../../chat-scripts/chatGpt/index.ts?bundled";
import doubao from "../../chat-scripts/doubao/index.ts?bundled";
import peek from "../../chat-scripts/peek/index.ts?bundled";
import type { ChatScripts } from "../../shared/chatScripts.ts";

/** A text to evaluate in a chat page. */
export interface PageScript<Result> {
  readonly text: string;
  /** Only for the compiler; never set. What an honest page answers. */
  readonly result?: Result;
}

export type ScriptResult<Name extends keyof ChatScripts> = Awaited<ReturnType<ChatScripts[Name]>>;

const bundles: Record<keyof ChatScripts, string> = {
  chatGptInstall: chatGpt,
  chatGptFocusComposer: chatGpt,
  chatGptPrepareSend: chatGpt,
  chatGptSendWhenReady: chatGpt,
  chatGptCancelSend: chatGpt,
  chatGptIsSendCurrent: chatGpt,
  chatGptIsCurrent: chatGpt,
  chatGptNativeCopy: chatGpt,
  chatGptGenerating: chatGpt,
  doubaoFocusDraft: doubao,
  doubaoDraftState: doubao,
  doubaoSend: doubao,
  doubaoEndDraft: doubao,
  doubaoRead: doubao,
  doubaoIsCurrent: doubao,
  doubaoGenerating: doubao,
  peekInstall: peek,
  peekReply: peek,
  peekImages: peek,
  focusChatInput: anyPage,
  inputContent: anyPage,
  noteComposer: anyPage,
  pastedDraft: anyPage,
  holdsDraft: anyPage,
  genericGenerating: anyPage,
  replyImageData: anyPage,
};

/** The call of one script. Its arguments go in as JSON, so that no prompt or address can become code. */
export function pageScript<Name extends keyof ChatScripts>(
  name: Name,
  ...args: Parameters<ChatScripts[Name]>
): PageScript<ScriptResult<Name>> {
  return {
    text: `(() => {${bundles[name]}\nreturn bundled.scripts.${name}(...${JSON.stringify(args)});})()`,
  };
}
