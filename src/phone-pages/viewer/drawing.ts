import { clamp } from "../../shared/clamp.ts";
import type { ContactsPacket, StrokePacket, StylePacket } from "../../shared/phone.ts";
import { type Point, part, placeStage, sizeCanvas } from "../page.ts";
import { type Contacts, drawContacts, drawStroke } from "./ink.ts";
import { fitPaper, isTurned, positive, reference } from "./paper.ts";

type Drawn = StrokePacket | ContactsPacket;

/** The board as a viewer sees it. It keeps what it has drawn, to draw it again at another size. */
export function createDrawing() {
  const canvas = part<HTMLCanvasElement>("ink");
  const marker = part("eraser");
  const contacts: Contacts = new Map();
  let history: Drawn[] = [];
  let frames = 0;
  let style: StylePacket | undefined;
  let aspect: number | undefined;
  /** While a snapshot arrives it is drawn here, so that nobody sees half a page. */
  let snapshot: { surface: CanvasRenderingContext2D; redrawOwed: boolean } | undefined;
  let view = layOut();

  function layOut() {
    const { clientWidth: width, clientHeight: height } = part("area");
    const handheld = !matchMedia("(hover: hover) and (pointer: fine)").matches;
    const stage = placeStage(part("stage"), { width, height }, isTurned({ width, height }, aspect, handheld));
    const paper = fitPaper(stage, aspect);
    for (const [side, length] of Object.entries(paper)) part("paper").style.setProperty(side, `${length}px`);
    const ratio = Math.min(2, devicePixelRatio || 1);
    return { stage, paper, ratio, surface: sizeCanvas(canvas, stage, ratio) };
  }

  function showEraser(at: Point | undefined): void {
    marker.hidden = !at;
    if (!at) return;
    const scale = clamp(reference(view.paper) / 450, 0.38, 1);
    marker.style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -50%) scale(${scale})`;
  }

  function draw(packet: Drawn): Point | undefined {
    const sheet = { surface: (snapshot ?? view).surface, paper: view.paper, style };
    try {
      if (packet.t === "stroke") return void drawStroke(sheet, packet);
      frames += 1;
      return drawContacts(sheet, contacts, packet);
    } catch (error) {
      console.error("live draw", error);
      return undefined;
    }
  }

  function liftAll(): void {
    contacts.clear();
    frames = 0;
    showEraser(undefined);
  }

  function redraw(): void {
    if (snapshot) {
      snapshot.redrawOwed = true;
      return;
    }
    liftAll();
    view = layOut();
    for (const packet of history) draw(packet);
  }

  return {
    redraw,
    style: () => style,
    /** How many frames of contacts the drawing is made of. */
    frames: () => frames,

    setStyle(packet: StylePacket): void {
      style = packet;
      aspect = positive(packet.ar) ?? aspect;
      if (packet.canvasBg) part("paper").style.backgroundColor = packet.canvasBg;
      redraw();
    },

    add(packet: Drawn): void {
      const before = aspect;
      aspect = positive(packet.ar) ?? aspect;
      if (aspect !== before) redraw();
      history.push(packet);
      const eraser = draw(packet);
      if (packet.t === "hidf") showEraser(eraser);
    },

    beginSnapshot(): void {
      const surface = sizeCanvas(document.createElement("canvas"), view.stage, view.ratio);
      snapshot = { surface, redrawOwed: snapshot?.redrawOwed ?? false };
      history = [];
      liftAll();
    },

    endSnapshot(): void {
      const ended = snapshot;
      if (!ended) return;
      snapshot = undefined;
      const { surface } = view;
      surface.save();
      surface.resetTransform();
      surface.clearRect(0, 0, canvas.width, canvas.height);
      surface.drawImage(ended.surface.canvas, 0, 0);
      surface.restore();
      // Phones run out of memory for canvases long before they collect them.
      ended.surface.canvas.width = 0;
      if (ended.redrawOwed) redraw();
    },

    /** The style stays. */
    clear(): void {
      snapshot = undefined;
      history = [];
      redraw();
    },
  };
}
