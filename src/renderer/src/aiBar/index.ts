// The bar under the chat page. Its texts come from the board's page, by way of the host.
import type { AiBarCopy, AiReadResult, AiSendWarning } from "../../../shared/ai.ts";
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

const button = element("button", { id: "paste", type: "button", class: "text-button primary", dir: "auto" });
const hint = element("p", { id: "hint", role: "status", dir: "auto" });
let copy: Partial<AiBarCopy> = {};
let busy = false;
/** What became of the latest question, if the person has to see to it. While a reply is read it waits. */
let warning = "";

const messageOf = (outcome: Outcome) => messages[outcome].map((key) => copy[key]).find(Boolean) ?? "";

function say(text: string, tone: Tone): void {
  hint.textContent = text;
  hint.className = tone;
}

function setBusy(now: boolean): void {
  busy = now;
  button.ariaBusy = String(now);
}

button.addEventListener("click", async () => {
  if (busy) return;
  setBusy(true);
  warning = "";
  say("", "idle");
  const code = (await window.api?.aiReadReply().catch(() => null))?.code ?? "fail";
  if (warning) say(warning, "failure");
  else say(messageOf(code), code === "done" || code === "partial" ? "success" : "failure");
  setBusy(false);
});

window.api?.onAiBarCopy((texts) => {
  copy = texts;
  button.textContent = texts.paste;
  warning = "";
  if (!busy) say(texts.hint, "idle");
});

window.api?.onAiSendWarning((outcome) => {
  warning = messageOf(outcome);
  if (!busy && warning) say(warning, "failure");
});

document.body.append(button, hint);
