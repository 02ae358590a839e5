import type { AiPlacementResult, AiReadResult, AiReply, ReplyImage } from "../../shared/ai.ts";
import { formatBoardText } from "../../shared/boardText/index.ts";
import { withTimeout } from "../../shared/withTimeout.ts";
import type { ReplyCandidate } from "./readers.ts";

const placementMs = 10_000;
/** What models write when they only repeat the form of an answer. */
const placeholders = new Set(["讲解写在这里", "Write the explanation here", "Обяснението е тук"]);

interface PendingPlacement {
  id: number;
  current(): Promise<boolean>;
  finish(result: AiPlacementResult | null): void;
}

export type Publisher = ReturnType<typeof createPublisher>;

/** Hands a reply to the board's page and waits until that has placed it; `send` is false without a board. */
export function createPublisher(send: (reply: AiReply) => boolean) {
  let lastId = 0;
  let pending: PendingPlacement | null = null;

  return {
    async publish(candidate: ReplyCandidate, images: ReplyImage[]): Promise<AiReadResult["code"]> {
      const { includeImages, onlyImages, sources, current } = candidate;
      const boardText = formatBoardText(candidate.text, includeImages);
      const hasText = boardText !== "" && !placeholders.has(boardText);
      const empty = onlyImages || sources.length > 0 ? "empty-images" : "empty-text";
      if (!hasText && images.length === 0) return empty;

      const text = hasText ? candidate.text : { shown: "" };
      lastId += 1;
      const placed = new Promise<AiPlacementResult | null>((finish) => {
        pending = { id: lastId, current, finish };
      });
      try {
        if (!send({ id: lastId, text, images, includeImages })) return "fail";
        const result = await withTimeout(placed, placementMs).catch(() => null);
        if (!result) return "unconfirmed";
        if (!result.text && result.images === 0) return empty;
        return result.images < sources.length ? "partial" : "done";
      } finally {
        pending = null;
      }
    },

    /** The board asks right before it changes its page; a no ends the wait. */
    async isCurrent(id: unknown): Promise<boolean> {
      const asked = pending;
      if (!asked || asked.id !== id) return false;
      const current = await asked.current().catch(() => false);
      if (!current) asked.finish(null);
      return current && pending === asked;
    },

    placed(id: unknown, result: AiPlacementResult): void {
      if (pending && pending.id === id) pending.finish(result);
    },

    abandon: () => pending?.finish(null),
  };
}
