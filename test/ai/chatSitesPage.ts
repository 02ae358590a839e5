// What runs in the stand-in chat pages: one chat, in the markup of each of four sites.

export type SiteName = "chatgpt" | "doubao" | "plain" | "loose";

/** A line of the streamed reply. The last one has the text for the copy button. */
export interface ReplyPiece {
  html: string;
  copied?: string;
}

type ComposerState = "empty" | "uploading" | "filled" | "generating";

interface Site {
  /** The elements with the messages and with the composer. */
  parts?: [string, string];
  composer: string;
  buttons(state: ComposerState): string;
  /** A question and its answer; with the classes `question`, `answer` and `actions`. */
  exchange(id: number): string;
  actions: string;
  /** Where the first message takes the page. */
  route?: string;
}

const sites: Record<SiteName, Site> = {
  chatgpt: {
    composer: '<div id="prompt-textarea" class="input" contenteditable="true" role="textbox"></div>',
    buttons: (state) =>
      ({
        empty: '<button type="button" aria-label="Start Voice">Voice</button>',
        uploading: '<progress></progress><button aria-label="Send prompt">Send</button>',
        filled: '<button aria-label="Send prompt">Send</button>',
        generating: '<button type="button" aria-label="Stop streaming">Stop</button>',
      })[state],
    exchange: (id) => `
      <div data-virtualized-turn><div data-turn-key="q${id}">
        <div class="question user-message" data-message-author-role="user"></div></div></div>
      <div data-virtualized-turn><div data-turn-key="a${id}"><div data-talvt-turn-state data-message-id="${id}">
        <div class="answer markdown"></div><div class="actions"></div></div></div></div>`,
    actions:
      '<div class="turn-action-controls" data-markdown-copy><button aria-label="Copy">Copy</button></div>',
    route: "/c/",
  },
  doubao: {
    composer: '<div data-testid="chat_input_input"><textarea class="input"></textarea></div>',
    buttons: (state) =>
      state === "generating"
        ? '<button type="button" data-chat-action="stop">停止</button>'
        : `<button data-testid="chat_input_send_button" data-chat-action="send" ${state === "filled" ? "" : "disabled"}>发送</button>`,
    exchange: (id) => `
      <div data-testid="message-block-container"><div class="question bg-g-send"></div>
        <div data-message-id="${id}"><div data-testid="receive_message">
          <div class="answer flow-markdown-body"></div><div class="actions"></div></div></div></div>`,
    actions:
      '<div data-testid="message_action_bar"><button data-testid="message_action_copy">复制</button></div>',
    route: "/chat/",
  },
  plain: {
    composer: '<textarea class="input"></textarea>',
    buttons: (state) =>
      state === "generating" ? '<button type="button">Stop generating</button>' : "<button>Send</button>",
    exchange: (id) => `
      <div class="question user-message" data-message-id="q${id}"></div>
      <div data-message-id="a${id}"><div class="answer markdown"></div><div class="actions"></div></div>`,
    actions: "<button>Copy</button>",
  },
  /** Has no form, short captions, and a list of messages. */
  loose: {
    parts: ["ol", "section"],
    composer: '<div class="input" contenteditable="true"></div>',
    buttons: (state) =>
      ({
        empty: "",
        uploading: '<i role="progressbar">…</i><button type="button">Send</button>',
        filled: '<button type="button">Send</button>',
        generating: '<button type="button">Stop</button>',
      })[state],
    exchange: (id) => `
      <li class="question user-message" data-message-id="q${id}"></li>
      <li data-message-id="a${id}"><div class="answer markdown"></div>
        <p>Source: <a href="https://example.org">An encyclopedia</a></p><div class="actions"></div></li>`,
    actions: "<button>Copy</button>",
  },
};

declare global {
  /** How long each picture takes. */
  var uploadMs: number;
  /** The page has all pictures at once that are on their way. */
  var finishUploads: () => void;
  interface Storage {
    /** Once it is set, the page keeps the picture that was pasted last over a reload. */
    draft?: string;
    /**
     * The address of a picture that the page shows beside its input, like one that has its messages there. It is
     * another at each load.
     */
    message?: string;
  }
}

const fragment = (html: string) => document.createRange().createContextualFragment(html);

async function* lines(response: Response): AsyncGenerator<string> {
  const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader();
  let rest = "";
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    const parts = (rest + chunk.value).split("\n");
    rest = parts.pop()!;
    yield* parts;
  }
}

function obeyTheTest(): void {
  new EventSource("/orders").onmessage = async ({ data }) => {
    const { id, code } = JSON.parse(data);
    const outcome = await (async () => new Function(`return (${code})`)())().then(
      (value) => ({ value }),
      (error) => ({ error: String(error) }),
    );
    await fetch(`/outcome?${id}`, { method: "POST", body: JSON.stringify(outcome) });
  };
}

export function startChat(name: SiteName): void {
  const site = sites[name];
  const [messages, composer] = site.parts ?? ["main", "form"];
  window.uploadMs = 400;
  document.body.innerHTML = `<nav><button aria-label="New chat">New chat</button> ${name}</nav><${messages}></${messages}>
    <${composer}><div class="previews"></div>${site.composer}<div class="buttons"></div></${composer}>`;
  const find = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].pop()!;
  const [main, form, input, previews, buttons] = [messages, composer, ".input", ".previews", ".buttons"].map(
    find,
  ) as [HTMLElement, HTMLElement, HTMLElement, HTMLElement, HTMLElement];
  const field = input instanceof HTMLTextAreaElement ? "value" : "innerText";
  const typed = (): string => Reflect.get(input, field);
  let files: Blob[] = [];
  const uploads = new Set<() => void>();
  let generating = false;
  let exchanges = 0;

  function state(): ComposerState {
    if (generating) return "generating";
    if (uploads.size > 0) return "uploading";
    return typed().trim() || files.length > 0 ? "filled" : "empty";
  }

  function update(): void {
    buttons.innerHTML = site.buttons(state());
  }

  async function send(): Promise<void> {
    const canSend = !["generating", "empty"].includes(state()) && !buttons.querySelector(":disabled");
    if (!canSend) return;
    const text = typed();
    // A picture that is still on its way stays for the next message.
    const attached = files;
    const shown = previews.querySelectorAll("img:not(.coming)");
    files = [];
    if (localStorage.draft) localStorage.draft = "";
    Reflect.set(input, field, "");
    if (site.route && !main.firstChild) history.pushState(null, "", site.route + crypto.randomUUID());
    main.append(fragment(site.exchange(++exchanges)));
    const [answer, actions] = [find(".answer"), find(".actions")];
    find(".question").append(text, ...shown);
    generating = true;
    update();

    const images = await Promise.all(attached.map(async (file) => (await file.bytes()).toBase64()));
    const response = await fetch("/send", { method: "POST", body: JSON.stringify({ text, images }) });
    for await (const line of lines(response)) {
      const { html, copied }: ReplyPiece = JSON.parse(line);
      answer.replaceChildren(fragment(html));
      if (copied === undefined) continue;
      await Promise.allSettled(
        [...answer.querySelectorAll("img")].map(
          (image) =>
            image.complete || new Promise((done) => Object.assign(image, { onload: done, onerror: done })),
        ),
      );
      actions.innerHTML = site.actions;
      actions.querySelector("button")!.onclick = () =>
        name === "chatgpt"
          ? navigator.clipboard.write([
              new ClipboardItem({ "text/plain": new Blob([copied], { type: "text/plain" }) }),
            ])
          : navigator.clipboard.writeText(copied);
    }
    main.scrollTop = main.scrollHeight;
    generating = false;
    update();
  }

  function upload(file: Blob): void {
    const preview = Object.assign(new Image(), { src: URL.createObjectURL(file), className: "coming" });
    previews.append(preview);
    const finish = () => {
      if (uploads.delete(finish)) files.push(file);
      preview.className = "";
      update();
    };
    uploads.add(finish);
    update();
    setTimeout(finish, window.uploadMs);
  }

  window.finishUploads = () => {
    for (const finish of uploads) finish();
  };
  input.oninput = update;
  input.onpaste = async (event) => {
    for (const file of event.clipboardData?.files ?? []) {
      event.preventDefault();
      upload(file);
      if (localStorage.draft !== undefined) localStorage.draft = (await file.bytes()).toBase64();
    }
  };
  input.onkeydown = (event) => {
    if (event.key !== "Enter" || event.shiftKey) return;
    event.preventDefault();
    void send();
  };
  form.onsubmit = (event) => {
    event.preventDefault();
    void send();
  };
  if (site.parts) buttons.onclick = () => void send();
  find("nav button").onclick = () => {
    main.replaceChildren();
    history.pushState(null, "", "/");
  };
  update();
  if (localStorage.message) {
    form.prepend(Object.assign(new Image(), { src: `${localStorage.message}?${crypto.randomUUID()}` }));
  }
  if (localStorage.draft)
    upload(new Blob([Uint8Array.fromBase64(localStorage.draft)], { type: "image/png" }));
  obeyTheTest();
}
