import { disabled, sendLabels, stopLabels, uploadMarker } from "../signs.ts";

/** All that the scripts know of ChatGPT's page. When the site changes, this is what needs mending. */
export const markup = {
  composers: ["#prompt-textarea", '[contenteditable="true"][role="textbox"],textarea'],
  disabled,
  modal: 'dialog[open],[role="dialog"][aria-modal="true"]',
  turn: "[data-virtualized-turn] [data-turn-key]",
  turnKey: "data-turn-key",
  answerBar: ".turn-action-controls[data-markdown-copy]",
  replyGroup: "[data-talvt-turn-state]",
  code: "pre,code",
  userMessage: '[data-message-author-role="user"],[data-turn="user"],[data-testid^="user-message"]',
  uploadMarker,
  sendButtonArt: 'button[aria-label="发送"],button[aria-label="Send"]',
  furniture: 'nav,aside,header,footer,dialog,[role="dialog"],[aria-hidden="true"]',
  decorationClass: /(^|[\s_-])(avatar|icon|emoji|badge|logo)($|[\s_-])/i,
  /** Whole labels, in lower case. */
  labels: {
    send: sendLabels,
    stop: stopLabels,
    voice: ["开始语音", "start voice", "start voice mode", "open voice mode"],
    copy: ["复制", "copy", "copy response"],
    newChat: ["新聊天", "新建聊天", "新对话", "new chat", "new conversation"],
  },
  watchedAttributes: [
    "data-turn-key",
    "data-virtualized-turn",
    "data-markdown-copy",
    "aria-label",
    "hidden",
    "src",
    "disabled",
    "aria-disabled",
    "aria-busy",
    "data-uploading",
    "data-upload-status",
    "data-state",
  ],
};
