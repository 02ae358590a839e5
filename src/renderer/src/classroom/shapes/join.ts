/*
 * Connects the shape picker to a classroom page as a command, panels and a taker. Arming it leaves
 * the laser and clears the selection. Strokes it commits come back selected, with the select tool
 * set.
 */
import type { ClassroomPage } from "../feature.ts";
import { createShapePicker } from "./shapePicker.ts";

export function joinShapes(page: ClassroomPage): void {
  const { doc, history, settings, panels } = page;
  const { canvas, selection } = page.surface;
  const shape = createShapePicker({
    canvas,
    doc,
    history,
    settings,
    onArm() {
      page.leaveLaser();
      selection.clear();
      page.tell("onToolChanged");
    },
    onCommit(strokes) {
      page.setTool("select");
      selection.selectStrokes(strokes);
    },
  });

  page.add({
    commands: {
      shapes() {
        panels.makeRoomFor("shapePicker");
        shape.panel.open();
      },
    },
    panels: {
      shapePicker: shape.panel,
      shapeDrag: { isOpen: shape.isDragging, close: shape.cancel, isPinned: () => true },
    },
    takers: { shape },
    onLanguage: shape.panel.apply,
    onRescale: shape.rescale,
    onToolChosen: shape.disarm,
    onChromeClosed() {
      // A drag in progress survives the closing of the chrome; without one, the picker is
      // disarmed.
      if (!shape.isDragging()) shape.disarm();
      page.tell("onToolChanged");
    },
  });
}
