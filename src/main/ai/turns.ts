import type { InputContent } from "../../shared/chatScripts.ts";
import { asText } from "../../shared/json.ts";
import { wait } from "../../shared/wait.ts";
import type { ChatPage } from "./chatPage.ts";
import type { Outcome } from "./composers.ts";
import { pageScript } from "./pageScripts.ts";
import { isWriting } from "./readers.ts";
import { longestWaitMs, poll } from "./replyWaits.ts";
import { asRecord } from "./requests.ts";

/** A page gives only its latest reply, so the next question leaves it for so long to who wants to copy it. */
const copyMs = 10_000;
/** Some pages show it late that they have begun to answer what a person has sent. */
const signMs = 2000;
const followMs = 500;
/** While nobody waits for the page, it may be busy for long and isn't taken for one that hangs. */
const busyMs = 22_000;

async function inputContent(page: ChatPage): Promise<InputContent | null> {
  const { words, pictures } = asRecord(await page.run(pageScript("inputContent")));
  return typeof pictures === "number" ? { words: asText(words), pictures } : null;
}

/**
 * A page that answers has emptied its input: words that stand there are the teacher's next ones, also when nobody follows
 * the reply. Pictures may be the page's own, or left there by a question.
 */
async function contentBefore(page: ChatPage): Promise<InputContent | null> {
  const now = await inputContent(page);
  return now && (await isWriting(page)) ? { ...now, words: "" } : now;
}

/** When each of the classroom's questions may go into the chat page, in which the teacher writes as well. */
export function createTurns() {
  /** What the input held when a question last had nothing to wait for. Whatever else comes there is the teacher's. */
  let old: Promise<InputContent | null> = Promise.resolve(null);
  /** The latest question's: the choice of its model, and when the page is free for another, as far as is known. */
  let turn = { model: new AbortController().signal, freeAt: 0 };

  const isFree = () => performance.now() >= turn.freeAt;
  function keepFor(ms: number): void {
    turn.freeAt = Math.max(turn.freeAt, performance.now() + ms);
  }

  async function holdsDraft(page: ChatPage): Promise<boolean> {
    const [before, now] = [await old, await inputContent(page)];
    // Some build their input late, with the draft that they have kept.
    if (!before) old = Promise.resolve(now);
    if (!before || !now) return false;
    return (now.words !== "" && now.words !== before.words) || now.pictures > before.pictures;
  }

  /** What keeps a question from the page: a reply that is being written, and words of the teacher's in the input. */
  async function look(page: ChatPage): Promise<{ writing: boolean; drafted: boolean }> {
    // One that doesn't answer at once may be busy with writing.
    const writing = await isWriting(page).catch(() => (page.url() ? "silent" : false));
    if (writing) keepFor(copyMs);
    const drafted = writing !== "silent" && (await holdsDraft(page).catch(() => false));
    if (drafted) keepFor(signMs);
    return { writing: writing !== false, drafted };
  }

  /** So it is known since when the reply is whole. */
  async function follow(page: ChatPage): Promise<void> {
    for (const own = turn; own === turn && !isFree(); await wait(followMs)) {
      if (await isWriting(page, busyMs).catch(() => false)) keepFor(copyMs);
    }
  }

  return {
    holdsDraft,

    /** As soon as a question is asked, which may be long before its turn. */
    noteQuestion(page: ChatPage | null, model: AbortSignal): void {
      if (model !== turn.model) turn = { model, freeAt: 0 };
      if (isFree()) old = page ? contentBefore(page).catch(() => null) : Promise.resolve(null);
    },

    /**
     * Until the page is free for a question, or its time is over. False when the teacher's words keep it from there even
     * then, or for a minute in which he sees them and could send them.
     */
    async waitForTurn(
      page: ChatPage,
      isSeen: () => boolean,
      time: AbortSignal,
      job: AbortSignal,
    ): Promise<boolean> {
      let [seenMs, lastLook] = [0, performance.now()];
      const comes = await poll(page, Number.POSITIVE_INFINITY, job, async () => {
        const { writing, drafted } = await look(page);
        const now = performance.now();
        if (!drafted) seenMs = 0;
        else if (!writing && isSeen()) seenMs += now - lastLook;
        lastLook = now;
        if (drafted) return time.aborted || seenMs >= longestWaitMs ? false : undefined;
        return isFree() || (writing && time.aborted) || undefined;
      });
      return comes !== false;
    },

    /** Has the page for as long as the question is on its way into it. */
    async take(page: ChatPage, send: () => Promise<Outcome>): Promise<Outcome> {
      const own = { ...turn, freeAt: Number.POSITIVE_INFINITY };
      turn = own;
      const outcome = await send().finally(() => {
        own.freeAt = 0;
      });
      if (outcome === "sent" && own === turn) {
        keepFor(copyMs);
        void follow(page);
      }
      return outcome;
    },

    noteCopied(): void {
      // The next question may already be on its way.
      if (turn.freeAt < Number.POSITIVE_INFINITY) turn.freeAt = 0;
    },
  };
}
