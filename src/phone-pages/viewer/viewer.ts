import type { LivePacket, viewerTexts } from "../../shared/phone.ts";
import { type Look, onViewportChange, part, say, setLook } from "../page.ts";
import { createDrawing } from "./drawing.ts";
import { eraserThreshold } from "./ink.ts";
import { positive } from "./paper.ts";

export type ViewerTexts = Record<keyof typeof viewerTexts, string>;

export const settleMs = 100;
const copiedMs = 2000;
const styleTextMs = 250;

/** Plain http has no clipboard interface, so the old way through a field is the usual one. */
async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    const field = document.createElement("textarea");
    field.value = text;
    field.readOnly = true;
    field.style.cssText = "position:fixed;top:0;opacity:0";
    document.body.append(field);
    field.select();
    field.setSelectionRange(0, text.length);
    const copied = document.execCommand("copy");
    field.remove();
    if (!copied) throw new Error("refused");
  }
}

/** The page, whichever way its packets come. */
export function createViewer(texts: ViewerTexts) {
  const status = part("status");
  const drawing = createDrawing();
  let ended = false;
  let lost = false;
  let styleShownAt = 0;

  function tell(text: string, look: Look): void {
    status.style.color = "";
    say(status, text, look);
  }

  function showStyle(): void {
    const style = drawing.style();
    if (!style || lost) return;
    styleShownAt = Date.now();
    const [width, height] = [positive(style.mmW), positive(style.mmH)];
    status.style.color = (width && height && style.pen) || "";
    if (!width || !height) {
      status.textContent = texts.connected;
      return;
    }
    const numbers = [Math.round(width), Math.round(height), eraserThreshold(style), drawing.frames()];
    status.textContent = "";
    for (const [index, piece] of texts.style.split(/\{([0-3])\}/).entries()) {
      if (index % 2 === 0) status.append(piece);
      else status.appendChild(document.createElement("b")).textContent = String(numbers[Number(piece)]);
    }
  }

  function connected(): void {
    lost = false;
    if (!ended) tell(texts.connected, "ok");
  }

  function reset(): void {
    if (ended) return;
    drawing.clear();
    showStyle();
  }

  function take(packet: LivePacket | null): void {
    switch (packet?.t) {
      case "snapBegin":
        drawing.beginSnapshot();
        break;
      case "snapEnd":
        drawing.endSnapshot();
        connected();
        break;
      case "clear":
        reset();
        break;
      case "style":
        drawing.setStyle(packet);
        showStyle();
        break;
      case "stroke":
        drawing.add(packet);
        connected();
        break;
      case "hidf":
        drawing.add(packet);
        if (drawing.style()?.mmW && Date.now() - styleShownAt >= styleTextMs) showStyle();
        if (packet.pen) status.style.color = packet.pen;
        setLook(status, "ok");
        break;
    }
  }

  let settling = 0;
  onViewportChange(() => {
    clearTimeout(settling);
    settling = window.setTimeout(() => {
      if (ended) return;
      drawing.redraw();
      showStyle();
    }, settleMs);
  });

  part("copy").addEventListener("click", async () => {
    try {
      await copyText(location.href);
    } catch {
      return tell(texts.copyFail, "err");
    }
    tell(texts.copied, "ok");
    setTimeout(() => {
      if (status.textContent !== texts.copied) return;
      if (lost) tell(texts.reconnecting, "err");
      else connected();
    }, copiedMs);
  });

  return {
    connected,
    reset,
    showStyle,
    missing: () => tell(texts.missing, "err"),
    reconnecting(): void {
      lost = true;
      tell(texts.reconnecting, "err");
    },
    /** A packet, or its text. */
    payload(payload: unknown): void {
      if (ended) return;
      let packet: LivePacket | null;
      try {
        packet = typeof payload === "string" ? JSON.parse(payload) : payload;
      } catch (error) {
        console.error("live payload parse", error);
        tell(texts.parseFail, "err");
        return;
      }
      take(packet);
    },
    end(): void {
      ended = true;
      part("ended").hidden = false;
    },
  };
}
