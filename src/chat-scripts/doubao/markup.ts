/**
 * The selectors and path patterns by which Doubao's page is read. The action bar both locates the
 * copy button and is left out of a reply's content, and a copy button counts as disabled while
 * loading too. "/", "/chat" and "/chat/" are home paths; "/chat/12" is a conversation.
 */
const actionBar = '[data-testid="message_action_bar"]';
const disabled = ':disabled,[aria-disabled="true"],[data-disabled="true"]';

/** All that the scripts know of Doubao's page. When the site changes, this is what needs mending. */
export const markup = {
  composerRoot: '[data-testid="chat_input_input"]',
  composerInput: 'textarea,[contenteditable="true"]',
  send: 'button[data-testid="chat_input_send_button"][data-chat-action="send"]',
  stop: 'button[data-chat-action="stop"],button[data-testid="chat_input_stop_button"],button[aria-label="停止生成"]',
  block: '[data-testid="message-block-container"]',
  reply: '[data-testid="receive_message"]',
  messageId: "data-message-id",
  copy: `${actionBar} button[data-testid="message_action_copy"]`,
  disabled,
  copyDisabled: `${disabled},[data-loading="true"]`,
  controls: `${actionBar},button,[role="button"]`,
  picture: 'img,[style*="background-image"]',
  furniture: `button,nav,aside,header,footer,${actionBar},[class*="avatar"]`,
  homePath: /^(\/chat)?\/?$/,
  chatPath: /^\/chat\/[^/]+\/?$/,
};
