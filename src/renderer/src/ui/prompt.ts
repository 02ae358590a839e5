/*
 * Every question and notice is one prompt, answered by the id of a choice. It is modal, unless people may go on with
 * their work beside it.
 *   const answer = await ask({ title: text("app.name"), body: text("dialog.unsaved_prompt"), mark: "question",
 *     choices: [{ id: "save", label: text("dialog.save_btn") }, { id: "cancel", label: text("common.cancel") }] });
 */
import { appIcon } from "./appIcon.ts";
import { lieAside } from "./asides.ts";
import "./controls.css";
import { element } from "./element.ts";
import { holdEscape } from "./escape.ts";
import { keepFocus, offerFocus } from "./focus.ts";
import { fluentIcon, isIconKey } from "./icons.ts";
import { onPressBeside } from "./pressOutside.ts";
import "./prompt.css";

export type PromptMark = "info" | "question" | "warning" | "error" | "success" | "blocked";

/** A press beside the card answers as Escape does, or neither does anything, or it works as if there were no card. */
export type PressBeside = "answers" | "nothing" | "works";

export interface PromptOptions {
  title: string;
  body: string;
  mark?: PromptMark | "none";
  /** The buttons in their order. */
  choices: readonly { id: string; label: string }[];
  /** Without it a failure lets people work, since their next stroke would answer it before anybody has read it. */
  beside?: PressBeside | undefined;
  /** Id of the button that has the focus at first, else the first button. */
  focus?: string;
  /** The work that an answer begins: the question stays on the screen until it has settled. */
  during?(id: string): Promise<unknown> | undefined;
  /** Gets the way to answer from elsewhere, for example by a touch on a board. */
  bind?(finish: (id: string) => void): void;
}

const tellsFailure = ({ mark }: PromptOptions) => mark === "error" || mark === "warning";

const besideOf = (options: PromptOptions): PressBeside =>
  options.beside ?? (tellsFailure(options) ? "works" : "answers");

/** Nothing waits for its answer, at least until the exit. */
const staysAside = (options: PromptOptions) => besideOf(options) === "works" && options.choices.length === 1;

export function ask(options: PromptOptions): Promise<string> {
  if (!staysAside(options)) return withAiAside(() => present(options));
  const answer = present(options);
  void uncover(answer);
  return answer;
}

/** Each lets the AI window back that a notice has put aside: several may come at once. */
const putAside: (() => void)[] = [];

/** On a small display an AI window that is open lies over all of a notice. */
async function uncover(answer: Promise<string>): Promise<void> {
  if (!(await window.api?.aiShown().catch(() => false))) return;
  const wanted = new Promise<void>((resolve) => void putAside.push(resolve));
  await withAiAside(() => Promise.race([answer, wanted]));
}

/** Somebody is about to open the AI window, and doesn't wait for the answer to a notice that has put it aside. */
export function wantAi(): void {
  for (const letBack of putAside.splice(0)) letBack();
}

/** The window of AI answers floats above the page, and would cover what the work shows there. */
export async function withAiAside<Result>(work: () => Promise<Result>): Promise<Result> {
  const aside = await settles(window.api?.aiSuspend());
  try {
    return await work();
  } finally {
    if (aside) await settles(window.api?.aiResume());
  }
}

async function settles(request: Promise<void> | undefined): Promise<boolean> {
  try {
    await request;
    return request !== undefined;
  } catch {
    return false;
  }
}

export function promptCard(title: string, message: Node[], buttons: Node[]): HTMLElement {
  const icon = element("img", { class: "prompt-app", src: appIcon, alt: "" });
  icon.addEventListener("error", () => icon.remove());
  const card = element(
    "section",
    { class: "prompt-card", role: "alertdialog", "aria-modal": "true", "aria-label": title, tabindex: -1 },
    element("header", { class: "prompt-title" }, icon, element("h2", {}, title)),
    element("div", { class: "prompt-message" }, ...message),
    element("footer", { class: "prompt-actions" }, ...buttons),
  );
  // The keys stay where they are: with the first button, or with whoever types beside the card.
  card.addEventListener("mousedown", (event) => event.preventDefault());
  return card;
}

/** Who taps twice within this time has not read what the first tap has brought up, as the card beneath another. */
export const doubleTapMs = 400;
let lastAnswer = Number.NEGATIVE_INFINITY;

export function present(options: PromptOptions): Promise<string> {
  const { choices, mark = "info" } = options;
  const beside = besideOf(options);
  const modal = beside !== "works";
  const buttons = choices.map(({ id, label }) =>
    element("button", { type: "button", class: "text-button", "data-choice": id }, label),
  );
  const message = [...(mark === "none" ? [] : [promptMark(mark)]), element("p", {}, options.body)];
  const card = promptCard(options.title, message, buttons);
  const backdrop = element("div", { id: "prompt-backdrop" }, card);
  if (!modal) card.ariaModal = null;
  const first = buttons.find((button) => button.dataset.choice === options.focus) ?? buttons[0];
  first?.classList.add("primary");

  return new Promise((resolve) => {
    const since = performance.now();
    let answered = false;
    function finish(id: string): void {
      if (answered) return;
      answered = true;
      lastAnswer = performance.now();
      const work = options.during?.(id);
      if (!work) {
        close(id);
        return;
      }
      for (const button of buttons) button.disabled = true;
      work.catch(() => {}).then(() => close(id));
    }
    function close(id: string): void {
      releaseEscape();
      releaseFocus();
      releaseAside();
      backdrop.remove();
      resolve(id);
    }
    const dismiss = () => {
      if (beside !== "nothing") finish(dismissal(choices.map((choice) => choice.id)));
    };

    document.body.append(backdrop);
    const releaseAside = staysAside(options) ? lieAside(backdrop, dismiss, tellsFailure(options)) : () => {};
    const releaseEscape = holdEscape(modal ? "prompt" : "notice", dismiss);
    const releaseFocus = (modal ? keepFocus : offerFocus)(card, first);
    for (const button of buttons) {
      button.addEventListener("click", ({ pointerType }) => {
        const second = since < lastAnswer && performance.now() - lastAnswer < doubleTapMs;
        if (!second || !pointerType) finish(button.dataset.choice ?? "");
      });
    }
    // From the next turn on, so that the press that asked does not answer as well.
    if (beside === "answers") setTimeout(() => onPressBeside(backdrop, dismiss));
    options.bind?.(finish);
  });
}

/** The answer of Escape and of a press beside the card. */
function dismissal(ids: string[]): string {
  return ["cancel", "ok"].find((id) => ids.includes(id)) ?? ids.at(-1) ?? "cancel";
}

/** A letter, or the key of a glyph. */
const marks: Record<PromptMark, string> = {
  info: "i",
  question: "?",
  error: "!",
  warning: "warning",
  success: "check",
  blocked: "dismiss",
};

function promptMark(mark: PromptMark): HTMLElement {
  const sign = marks[mark];
  return element(
    "span",
    { class: `prompt-mark ${mark}`, "aria-hidden": "true" },
    isIconKey(sign) ? fluentIcon(sign) : sign,
  );
}
