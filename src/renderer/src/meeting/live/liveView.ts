/*
 * Runs the live view from the toolbar button to its end. `begin` marks the view as on, asks the
 * host for a link behind a wait card, and then starts a broadcast whose packets go out through the
 * host. While `running` is set, the meeting's events are passed on to that broadcast; otherwise
 * they do nothing. `stop` undoes all of it and also cleans up after a start that failed or was
 * given up.
 */
import { withLang } from "../../../../shared/phone.ts";
import { currentPage } from "../../document/pages.ts";
import { currentLanguage, text } from "../../language.ts";
import { viewerCopy } from "../../phones/pageCopies.ts";
import { element } from "../../ui/element.ts";
import { createFailure } from "../../ui/notice.ts";
import { createWaitCard } from "../../ui/waitCard.ts";
import type { MeetingFeature, MeetingPage } from "../feature.ts";
import { type Broadcast, startBroadcast } from "./broadcast.ts";
import { createLiveCard } from "./liveCard.ts";

const title = "meeting.live.title";

/** Lets phones watch the page in view, from the toolbar's button until the card's "Stop view". */
export function createMeetingLive(page: MeetingPage): MeetingFeature {
  const { api, liveBadge } = page;
  const wait = createWaitCard("live-wait");
  const card = createLiveCard({ copy, stop });
  const failure = createFailure();
  const badgeLabel = element("span", { id: "live-badge-label" });
  /** Until the host has answered, also when the start was given up. */
  let starting = false;
  // Set only while a broadcast runs; its absence is what turns the event handlers below into
  // no-ops.
  let running: { url: string; broadcast: Broadcast } | undefined;
  let viewers = 0;

  const stopService = () => void api.liveStop().catch(() => {});

  function showViewers(count: number): void {
    viewers = Math.max(0, count);
    badgeLabel.textContent = text("meeting.status.live_count", viewers);
    card.setViewers(viewers);
  }

  // Each start and each end also sets the count back to zero, so that no number from an earlier
  // view remains.
  function mark(on: boolean): void {
    showViewers(0);
    page.setOn("live", on);
    liveBadge.hidden = !on;
  }

  /** Settles with the viewers' link once the card has it. */
  async function makeLink(): Promise<string | undefined> {
    // Both are read once, before the wait, so that the host, the link and the card's title agree
    // even if a setting changes meanwhile.
    const [mode, language] = [page.shareMode(), currentLanguage()];
    const link = await api.liveStart(mode, language, viewerCopy());
    if (!link.ok || !link.url) return undefined;
    const url = withLang(link.url, language);
    await card.setLink(url, mode);
    return url;
  }

  async function begin(): Promise<void> {
    let dropped = false;
    starting = true;
    failure.forget();
    mark(true);
    wait.show(title, () => {
      dropped = true;
      // The host then answers at once, instead of when a silent relay has timed out.
      stopService();
    });
    // An error ends as `undefined`, just like an answer without a link, so both take the path
    // through `stop` below.
    const url = await makeLink().catch((error) => void console.error("[live]", error));
    wait.hide();
    starting = false;
    if (url && !dropped) {
      const broadcast = startBroadcast({
        send: (packet) => api.livePublish(packet),
        // Looked up at each snapshot, so after a page turn the viewers get the page then in view.
        strokes: () => currentPage(page.doc).strokes,
        size: page.size,
        color: page.color,
      });
      running = { url, broadcast };
      card.show();
      return;
    }
    // Nothing is running yet at this point, but the badge, the toolbar and the host's service must
    // still be reset. A start that the user gave up ends without a failure message.
    stop();
    if (!dropped) await failure.tell("message.start_fail", { title, mark: "error", button: "dialog.ok" });
  }

  function stop(): void {
    running?.broadcast.end();
    running = undefined;
    card.hide();
    mark(false);
    stopService();
  }

  function copy(): void {
    if (running) api.copyText(running.url).catch(() => {});
  }

  function toggle(): void {
    // A second press brings back a closed card, and during a start it does nothing, so two starts
    // never overlap.
    if (running) card.show();
    else if (!starting) void begin();
  }

  liveBadge.append(badgeLabel);
  liveBadge.addEventListener("click", toggle);
  api.onLiveViewers(showViewers);
  api.onLiveMissed(() => running?.broadcast.renew());

  return {
    commands: { live: toggle },
    noteStroke: (stroke) => running?.broadcast.noteStroke(stroke),
    eraseEnd(dirty) {
      if (dirty) running?.broadcast.settled();
    },
    settled: () => running?.broadcast.settled(),
    recolor: () => running?.broadcast.recolor(),
    layout: () => running?.broadcast.measure(),
    // Writes the same count again, as its words are looked up through `text` each time.
    apply: () => showViewers(viewers),
  };
}
