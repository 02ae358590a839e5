// The bar under the chat page. Its texts come from the board's page, by way of the host.
import type { AiBarCopy, AiReadResult, AiSendWarning } from "../../../shared/ai.ts";
import { wait } from "../../../shared/wait.ts";
import "../ui/theme.css";
import "../ui/controls.css";
import "../ui/touched.ts";
import { element } from "../ui/element.ts";
import "./bar.css";

type Tone = "idle" | "success" | "failure";
type Outcome = AiReadResult["code"] | AiSendWarning;

/** For each outcome the first of these texts that there is. */
const messages: Record<Outcome, (keyof AiBarCopy)[]> = {
  done: ["done"],
  partial: ["partial", "done"],
  "empty-images": ["emptyImages"],
  generating: ["generating"],
  unconfirmed: ["unconfirmed", "emptyText"],
  "empty-text": ["emptyText"],
  fail: ["emptyText"],
  "send-unconfirmed": ["sendUnconfirmed", "unconfirmed", "emptyText"],
  "send-not-ready": ["sendNotReady", "emptyText"],
};

/** For so many seconds a warning has to be in view, or nobody may have read it. */
const readingS = 10;

const button = element("button", { id: "paste", type: "button", class: "text-button primary", dir: "auto" });
const hint = element("p", { id: "hint", role: "status", dir: "auto" });
let copy: Partial<AiBarCopy> = {};
let busy = false;
const noWarning = { text: "", read: Promise.resolve() };
/** What became of a question, if the person has to see to it. While a reply is read it waits. */
let warning = noWarning;

const messageOf = (outcome: Outcome) => messages[outcome].map((key) => copy[key]).find(Boolean) ?? "";

function say(text: string, tone: Tone): void {
  hint.textContent = text;
  hint.className = tone;
}

/** Done when the warning has been in view for long enough, or counts no longer. */
async function untilRead(): Promise<void> {
  const own = warning;
  for (let seenS = 0; seenS < readingS && own === warning; await wait(1000)) {
    if (!busy && (await window.api?.aiShown())) seenS += 1;
  }
}

/** In the place of whatever is said; a warning has to be read first. */
async function giveHint(): Promise<void> {
  const last = warning;
  await last.read;
  if (last !== warning) return;
  warning = noWarning;
  if (!busy) say(copy.hint ?? "", "idle");
}

function setBusy(now: boolean): void {
  busy = now;
  button.ariaBusy = String(now);
}

button.addEventListener("click", async () => {
  if (busy) return;
  setBusy(true);
  warning = noWarning;
  say("", "idle");
  const code = (await window.api?.aiReadReply().catch(() => null))?.code ?? "fail";
  if (warning.text) say(warning.text, "failure");
  else say(messageOf(code), code === "done" || code === "partial" ? "success" : "failure");
  setBusy(false);
});

window.api?.onAiBarCopy((texts) => {
  copy = texts;
  button.textContent = texts.paste;
  void giveHint();
});

window.api?.onAiSendWarning((outcome) => {
  warning = { ...noWarning, text: messageOf(outcome) };
  warning.read = untilRead();
  if (!busy && warning.text) say(warning.text, "failure");
});

document.body.append(button, hint);
