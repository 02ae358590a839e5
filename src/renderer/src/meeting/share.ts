/*
 * Builds the share card that hands over the meeting's PDF and exposes it as a feature: the `share`
 * command starts the card, and `apply` passes straight through to it.
 */
import { placeAcrossThumbs } from "../phones/qrCard.ts";
import { createShare } from "../phones/shareCard.ts";
import { appIcon } from "../ui/appIcon.ts";
import type { MeetingFeature, MeetingPage } from "./feature.ts";
import { meetingPaper } from "./paper.ts";

/** Hands the meeting's PDF to a phone by a QR code. */
export function createMeetingShare(page: MeetingPage): MeetingFeature {
  const card = createShare({
    doc: page.doc,
    // Pages get the meeting paper as their colour, with no grid.
    color: () => meetingPaper,
    grid: () => "none",
    mode: page.shareMode,
    commit() {},
    pdf: page.pdf,
    emptyTitle: "message.share_fail",
    icon: appIcon,
    place: placeAcrossThumbs,
  });
  return { commands: { share: () => void card.start() }, apply: card.apply };
}
