import type { AiExplainResult } from "../../../../shared/ai.ts";
import { loadTable } from "../../../strings/index.ts";
import type { Point } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { text } from "../../language.ts";
import { pictureBoard } from "../../ui/asides.ts";
import { holdEscape } from "../../ui/escape.ts";
import { windowSize } from "../../ui/place.ts";
import type { MeetingFeature, MeetingPage } from "../feature.ts";
import { createExplainCard, type ExplainTurn } from "./card.ts";
import { captureBounds, pathReady } from "./geometry.ts";
import { maskFreeform } from "./mask.ts";
import { explainPayload } from "./payload.ts";
import { createSnipLayer } from "./snipLayer.ts";

type Mode = "idle" | "snip" | "open";

/** These lie over the card and don't always take Escape themselves; it is not the card's then either. */
const cardsOver = "#sign-wait, #sign-qr, #live-wait";

/** A chat page may still show the question of an earlier meeting in another language; the host takes none for an answer. */
async function knownPrompts(): Promise<string[]> {
  const tables = await Promise.allSettled((["zh", "en", "bg", "ar"] as const).map(loadTable));
  return tables.flatMap(
    (table) => (table.status === "fulfilled" && table.value["ai_answer.explain_prompt"]) || [],
  );
}

/** The boards' AI key: somebody circles a region, and a card shows what the chat service says of it. */
export function createMeetingExplain({
  api,
  leaveEdit,
  closeMore,
}: Pick<MeetingPage, "api" | "leaveEdit" | "closeMore">): MeetingFeature {
  const layer = createSnipLayer({ onPath, onCancel: () => enter("idle") });
  const card = createExplainCard(() => enter("idle"));
  let mode: Mode = "idle";
  /** Rises with every change of mode, so that a capture doesn't end up in a snip that was begun after its own. */
  let job = 0;
  let releaseEscape = () => {};

  function enter(next: Mode): void {
    if (mode === "open") {
      card.hide();
      api.aiExplainCancel().catch(() => {});
    }
    layer.hide();
    releaseEscape();
    mode = next;
    job++;
    if (next === "idle") return;
    // It may still stand over the board from signing in.
    if (next === "snip") api.aiHide().catch(() => {});
    (next === "snip" ? layer : card).show();
    releaseEscape = holdEscape(next === "snip" ? "snip" : "explanation", onEscape);
  }

  function onEscape(): void {
    const covered = [...document.querySelectorAll(cardsOver)].some((other) => other.checkVisibility());
    if (mode === "snip" || !covered) enter("idle");
  }

  function onPath(points: Point[]): void {
    const box = captureBounds(points, windowSize());
    if (!pathReady(points)) enter("open");
    else if (box) void take(points, box);
    else enter("idle");
  }

  async function take(points: Point[], box: Bounds): Promise<void> {
    const own = job;
    const shot = await pictureBoard(async () => own === job && api.aiCapture(box).catch(() => null));
    const masked = own === job && shot && (await maskFreeform(shot, box, points));
    if (own !== job) return;
    if (!masked) return enter("idle");
    const turn = card.beginTurn(masked);
    enter("open");
    const answer = await askAbout(masked, turn).catch(() => undefined);
    if (answer?.ok) turn.finish(answer.text, answer.images);
    else turn.fail();
  }

  async function askAbout(masked: string, turn: ExplainTurn): Promise<AiExplainResult | undefined> {
    const [png, prompts] = await Promise.all([explainPayload(masked), knownPrompts()]);
    if (!png || !turn.pending()) return undefined;
    const [prompt, webPrompt] = [text("ai_answer.explain_prompt"), text("ai_answer.web_explain_prompt")];
    return api.aiExplain({ prompt, webPrompt, prompts, png });
  }

  // The boards go on reporting fingers, and what they circled then would be a piece of somebody's desktop.
  api.onDesktop((away) => {
    if (away && mode === "snip") enter("idle");
  });

  return {
    commands: {
      explain() {
        closeMore();
        leaveEdit();
        enter(mode === "idle" ? "snip" : "idle");
      },
    },
    fingers: {
      snipping: () => mode === "snip",
      explaining: () => mode === "open",
      feed: (...sample) => (mode === "open" ? card : layer).feed(...sample),
      drop(contact) {
        layer.drop(contact);
        card.drop(contact);
      },
    },
  };
}
