import type { PageText } from "../../document/document.ts";

const doubleTapMs = 550;
/** A hand that taps lifts within this time, and slips less far than this, in px of the screen. */
const tapMs = 250;
const tapSlip = 10;
/** Who holds on longer can move things by a hair. Fingers and pens tremble. */
const mouseSlip = 0.5;
const fingerSlip = 3;

type Report = Pick<PointerEvent, "clientX" | "clientY" | "timeStamp" | "pointerType">;

/** Tells the hand that taps from the one that drags. */
interface Taps {
  /** Whether the press is the second tap on this text. */
  again(text: Pick<PageText, "id">, press: Report): boolean;
  /** A hand takes hold of something. */
  press(press: Report): void;
  /** Whether that hand, which is here now, drags; until then it only slips, and changes nothing. */
  drags(now: Report): boolean;
  forget(): void;
}

export function createTaps(): Taps {
  let first: { id: string; at: number } | undefined;
  let hand: { press: Report; drags: boolean } | undefined;

  return {
    again({ id }, { timeStamp }) {
      const again = first?.id === id && timeStamp - first.at <= doubleTapMs;
      first = again ? undefined : { id, at: timeStamp };
      return again;
    },
    press(press) {
      hand = { press, drags: false };
    },
    drags({ clientX, clientY, timeStamp }) {
      if (!hand) return false;
      const { press } = hand;
      const way = Math.hypot(clientX - press.clientX, clientY - press.clientY);
      const slip = press.pointerType === "mouse" ? mouseSlip : fingerSlip;
      hand.drags ||= way >= (timeStamp - press.timeStamp < tapMs ? tapSlip : slip);
      if (way >= tapSlip) first = undefined;
      return hand.drags;
    },
    forget() {
      first = undefined;
    },
  };
}
