import { join } from "node:path";
import { app, net, type WebContents } from "electron";
import type { AiAskRequest, AiBarCopy, AiCatalog } from "../../shared/ai.ts";
import type { RequestChannel } from "../../shared/channelKinds.ts";
import { channels } from "../../shared/channels.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { asText } from "../../shared/json.ts";
import { answer, answerPage, push } from "../channels.ts";
import { addressInUse } from "../config/chatServices.ts";
import { windowIcon } from "../icons.ts";
import type { Host } from "../service.ts";
import { isWebAddress } from "./addresses.ts";
import { captureRegion } from "./capture.ts";
import { createCatalog } from "./catalog.ts";
import { createClassroomFlows } from "./classroom.ts";
import { createMeetingFlows } from "./meeting.ts";
import { createPublisher } from "./publisher.ts";
import {
  readAsk,
  readCopy,
  readCustom,
  readExplain,
  readPlacement,
  readRect,
  readTranscribe,
} from "./requests.ts";
import { createSender } from "./send.ts";
import { createAiWindow } from "./window.ts";
import { createWork } from "./work.ts";

/** The board's first frames come first. */
const warmDelayMs = 400;

const noCatalog: AiCatalog = { selected: "doubao", custom: [] };
const notOk = { ok: false } as const;

/** Answers from chat pages. Whoever may not ask, asks wrongly or asks too late gets a neutral answer. */
export function registerAi({ board, config, edition, quitting, add }: Host): void {
  const running = () => !quitting();
  const work = createWork();
  const catalog = createCatalog(join(app.getPath("userData"), "ai-models.json"), config);
  const window = createAiWindow({
    board: board.window,
    icon: windowIcon(edition),
    portal: config.aiPortal,
    portalUrl: catalog.portalUrl,
    running,
  });
  const publisher = createPublisher((reply) => {
    const owner = board.window();
    if (owner) push(owner, channels.onAiReply, reply);
    return owner !== null;
  });
  const send = createSender(board.isTyping);
  const classroom = createClassroomFlows(window, send, publisher, work);
  const meeting = createMeetingFlows(window, send);
  const gate = createJobQueue();
  /** Dialogs that the board's page has open. */
  let pageHolds = 0;

  /** Whatever fails is refused. */
  const attempt = <Result>(
    job: AbortSignal,
    refusal: NoInfer<Result>,
    steps: (job: AbortSignal) => Promise<Result>,
  ): Promise<Result> =>
    steps(job).catch((error) => {
      if (!job.aborted) console.error("[ai]", error instanceof Error ? error.message : error);
      return refusal;
    });

  /**
   * Jobs on the window run one at a time, so that two never meet on the clipboard or in the page. One that its signal
   * has ended gives way to the next at once.
   */
  const lock: typeof attempt = (job, refusal, steps) =>
    attempt(job, refusal, () =>
      gate(() => {
        job.throwIfAborted();
        return steps(job);
      }),
    );

  /** A handler gets unchecked arguments, and refuses them by answering null. */
  function answerBoard<Args extends unknown[], Result>(
    channel: RequestChannel<Args, Result>,
    neutral: NoInfer<Result>,
    handler: NoInfer<(...args: unknown[]) => Promise<Result> | Result | null>,
    when = running,
  ): void {
    const fromBoard = (sender: WebContents) => sender === board.window()?.webContents;
    answerPage(
      channel,
      (sender, ...args) => (fromBoard(sender) && when() ? handler(...args) : null) ?? neutral,
    );
  }
  const always = () => true;

  /** At once, whatever holds the lock, and not again later, when a snip may have hidden it. */
  const showWindow = (copy: AiBarCopy | null) => window.show(copy).then(always, () => false);

  async function showSelected(copy: AiBarCopy | null): Promise<boolean> {
    const job = work.onThisPortal();
    const shown = showWindow(copy);
    await lock<unknown>(job, null, window.openSelected);
    return shown;
  }

  async function changeModel(change: () => Promise<void>): Promise<void> {
    work.invalidatePortal();
    await change();
    if (window.isShown()) await showSelected(null);
  }

  async function sendAsk(ask: AiAskRequest, job: AbortSignal): Promise<boolean> {
    const portal = work.onThisPortal();
    classroom.noteQuestion(portal);
    const shown = showWindow(ask.copy);
    const asked = await lock(job, false, async () => {
      await shown;
      return classroom.sendAsk(ask, job);
    });
    if (asked || !job.aborted) return asked;
    // Who has chosen another model meanwhile misses no page, but maybe the question. Otherwise it has waited in vain.
    window.bar()?.warn(portal.aborted ? "send-unconfirmed" : "send-not-ready");
    return true;
  }

  function releasePageHold(): void {
    if (pageHolds === 0) return;
    pageHolds -= 1;
    window.holds.releaseForDialog();
  }

  answerBoard(channels.aiCatalog, noCatalog, catalog.list, always);
  answerBoard(channels.aiSelect, undefined, (id) => changeModel(() => catalog.select(asText(id))));
  answerBoard(channels.aiDeleteCustom, undefined, (id) =>
    typeof id === "string" ? changeModel(() => catalog.remove(id)) : null,
  );
  const saveCustom = (value: unknown) => {
    const input = readCustom(value);
    return input && catalog.save(input);
  };
  answerBoard(channels.aiSaveCustom, notOk, saveCustom, always);

  answer(channels.aiShown, window.isShown);
  // A page that loads may hold the lock for many seconds, and boards rest until the window has made way for a snip.
  answerBoard(channels.aiHide, undefined, window.hide, always);
  answerBoard(channels.aiOpen, false, (copy) => showSelected(readCopy(copy)));
  answerBoard(channels.aiShowPage, false, (value) => {
    const address = asText(value).trim();
    if (!isWebAddress(address)) return null;
    work.invalidatePortal();
    return lock(work.onThisPortal(), false, (job) => window.showPage(addressInUse(address), job));
  });
  answerBoard(channels.aiSuspend, undefined, () => {
    pageHolds += 1;
    window.holds.holdForDialog();
  });
  answerBoard(channels.aiResume, undefined, releasePageHold, always);

  answerBoard(channels.aiCapture, null, (value) => {
    const [rect, owner] = [readRect(value), board.window()];
    // At once as well: later the region may show something else.
    return rect && owner && captureRegion(window, owner, rect, running).catch(() => null);
  });
  answerBoard(channels.aiAsk, false, (value) => {
    const ask = readAsk(value);
    return ask && sendAsk(ask, work.asQuestion());
  });
  answerPage(channels.aiReadReply, async (sender) => {
    if (!window.bar()?.isSender(sender) || quitting()) return { code: "fail" };
    // A question that waits doesn't hold it up.
    return { code: await attempt(work.onThisPortal(), "fail", classroom.readReply) };
  });
  // The reading waits for these two.
  answerBoard(channels.aiReplyCurrent, false, publisher.isCurrent);
  const placed = (id: unknown, value: unknown) => {
    const result = readPlacement(value);
    if (result) publisher.placed(id, result);
  };
  answerBoard(channels.aiReplyPlaced, undefined, placed, always);

  answerBoard(channels.aiTranscribe, notOk, (value) => {
    const [batch, portal] = [readTranscribe(value), work.onThisPortal()];
    return batch && lock(work.asNotes(), notOk, (job) => meeting.transcribeBatch(batch, job, portal));
  });
  answerBoard(channels.aiTranscribeCancel, undefined, work.cancelNotes, always);
  answerBoard(channels.aiExplain, notOk, (value) => {
    const shot = readExplain(value);
    return shot && lock(work.invalidateExplain(), notOk, (job) => meeting.explainShot(shot, job));
  });
  answerBoard(channels.aiExplainCancel, undefined, () => void work.invalidateExplain(), always);

  function warm(): void {
    // Without a network there would only be a page of error to keep ready.
    if (net.isOnline()) window.warm(work.onThisPortal()).catch(() => {});
  }

  function dropWork(): void {
    work.invalidatePortal();
    work.cancelNotes();
    publisher.abandon();
  }

  add({
    onBoardOpened() {
      if (!edition.meeting) board.window()?.once("show", () => setTimeout(warm, warmDelayMs));
    },
    onBoardPageGone() {
      dropWork();
      while (pageHolds > 0) releasePageHold();
    },
    onDialog: (open) => (open ? window.holds.holdForDialog() : window.holds.releaseForDialog()),
    onDesktop: (away) => (away ? window.holds.holdForDesktop() : window.holds.releaseForDesktop()),
    stop() {
      dropWork();
      window.close();
    },
  });
}
