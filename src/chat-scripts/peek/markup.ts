const user =
  '[class*="bg-g-send"],[class*="send_message"],[class*="user-message"],[data-testid*="user_message"]';

/** What chat pages have in common. When sites change, this is what needs mending. */
export const markup = {
  content:
    '[class*="md-box-root"],[class*="markdown"],[class*="message-content"],[class*="message_text"],[data-testid="message_text_content"],[data-testid="message_content"]',
  item: '[class*="inner-item-"],[class*="top-item-"],[data-testid="message-block-container"],[data-message-id],[class*="receive-msg"],[class*="receive_message"],[class*="bg-g-receive"]',
  userMessage: `${user},[class*="send-msg"]`,
  userBubble: `${user},[class*="send-msg-bubble"]`,
  input: 'textarea,[contenteditable]:not([contenteditable="false"])',
  control: 'button,[role="button"]',
  /** Typeset by something other than KaTeX and MathJax. */
  formula:
    '[class~="math"],[class*="math-inline"],[class*="math-display"],[class*="math-block"],[class*="formula"],[class*="equation"],[class*="latex"]',
  messageMarker: '[data-message-id],[class*="receive-msg"],[class*="message-block"],[class*="inner-item-"]',
  otherPicture: 'picture source,video,[style*="background-image"]',
  furniture: 'button,nav,aside,header,footer,[class*="avatar"]',
  decorationClass: /avatar|icon|emoji|sticker|badge|logo/i,
  suggestionClass: /suggest|follow-?up|recommend|quick-ask|guess-ask|chip/i,
  /** Captions of controls, in lower case: a line that is nothing else is dropped. */
  chromeLines:
    "复制 点赞 踩 分享 重新生成 识别成文字 copy like share regenerate 提问 课文 lesson 文解 解题 翻译 搜图 取消 快速 更多".split(
      " ",
    ),
  /** A short line that holds one of these is dropped. */
  chromePhrases: ["发消息或按住空格", "内容由豆包", "请仔细甄别", "视频生成", "图片生成", "PPT 生成"],
};
