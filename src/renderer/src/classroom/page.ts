/*
 * Builds the object that the features of the classroom work on. The surface, panels, commands,
 * save queue and roster are created once, and a feature joins through `add`, which hands its
 * hooks, commands, takers and panels to them. From then on `tell` carries what happens on the page
 * to the hooks, while the current tool and the away flag live in this closure and are read through
 * functions.
 */
import type { BoardApi } from "../../../shared/channels.ts";
import { createHookList } from "../../../shared/hooks.ts";
import { maxPages } from "../document/pages.ts";
import { notify } from "../ui/notice.ts";
import { createBoardRoster } from "../writingBoards/roster.ts";
import { createCommands, type Tool } from "./commands.ts";
import type { ClassroomPage, PageHooks, Takers } from "./feature.ts";
import { watchHands } from "./hands.ts";
import { createPageTurning } from "./pageTurning.ts";
import { createPanels, type PanelName } from "./panels.ts";
import { createSaveQueue } from "./saveQueue.ts";
import type { BoardSettings } from "./settings.ts";
import { createSurface } from "./surface.ts";

/** The page before any feature has joined it: one can write on it. */
export function createClassroomPage(api: BoardApi, settings: BoardSettings): ClassroomPage {
  const hooks = createHookList<PageHooks>();
  const tell = hooks.call;
  const commands = createCommands();
  const panels = createPanels();
  // Must stay the same object: the surface gets it before a feature has joined, and `add` copies
  // into it later. A new object here would leave the surface with an empty one.
  const takers: Takers = {};
  const saveQueue = createSaveQueue(async (patch) => {
    // Only the host knows which folder can be used.
    settings.shareFolder = (await api.saveConfig(patch)).shareFolder;
  });
  const roster = createBoardRoster(api);
  const hands = watchHands();
  let tool: Tool = "pen";
  let away = false;

  api.onDesktop((now) => {
    away = now;
    tell("onDesktop", away);
  });

  const surface = createSurface({
    settings,
    takers,
    tool: () => tool,
    onPress: () => tell("onBoardPress"),
    beforePaint: () => tell("beforePaint"),
    onRescale: (scale) => tell("onRescale", scale),
  });
  const { doc, history } = surface;
  const boardsPlaced = () => roster.placed().length > 0;

  function pageChanged() {
    surface.release();
    surface.paint();
    tell("onPagesChanged");
  }

  // The hooks hear true before the question is put and false once its promise settles, also when
  // it is rejected, so a failed question does not leave them in the asked state.
  function withoutArrivals<Answer>(question: () => Promise<Answer>): Promise<Answer> {
    tell("onLossAsked", true);
    return question().finally(() => tell("onLossAsked", false));
  }

  const snipping = () => takers.aiSnip?.active() ?? false;

  // Goes back to the ink tool used before the laser, in the settings and in what is saved. With
  // another ink tool it does nothing, so callers need not ask first.
  function leaveLaser() {
    if (settings.inkTool !== "laser") return;
    surface.laser.clear();
    settings.inkTool = settings.inkBeforeLaser;
    saveQueue.persist({ inkTool: settings.inkTool });
    tell("onInkChanged");
  }

  // The order counts: an open text is committed first, and `tool` changes only after the laser and
  // the selection are dealt with. Hooks on `onToolChosen` still read the old tool, those on
  // `onToolChanged` the new one.
  function setTool(next: Tool) {
    surface.texts.commit();
    tell("onToolChosen");
    if (next !== "pen") leaveLaser();
    if (next !== "select") surface.selection.clear();
    tool = next;
    tell("onToolChanged");
  }

  return {
    ...saveQueue,
    api,
    settings,
    surface,
    doc,
    history,
    roster,
    pages: createPageTurning({
      doc,
      history,
      finishWork: surface.finishWork,
      documentChanged: pageChanged,
      beforeRemoval: () => tell("beforePageRemoval"),
      withoutArrivals,
      boardsPlaced,
    }),
    panels,
    takers,
    add(feature) {
      hooks.add(feature);
      commands.add(feature.commands ?? {});
      // A taker replaces one of the same name from a feature that joined earlier.
      Object.assign(takers, feature.takers);
      for (const [name, panel] of Object.entries(feature.panels ?? {})) panels.add(name as PanelName, panel);
    },
    tell,
    run: commands.run,
    tool: () => tool,
    setTool,
    leaveLaser,
    viewInUse: () => hands.onBoard() || snipping(),
    takeUp: hands.takeUp,
    offerPen() {
      if (surface.texts.isEditing()) return;
      // Nobody may ever hear of a finger's lift.
      if (!surface.dragging() || !hands.onBoard()) setTool("pen");
    },
    selectArrived(select) {
      // Another tool would also end what is open, however long nobody has touched it.
      const open = surface.texts.isEditing() || snipping() || takers.shape?.active();
      if (open || hands.atWork()) return;
      setTool("select");
      select(surface.selection);
    },
    isAway: () => away,
    boardsPlaced,
    withoutArrivals,
    pageChanged,
    contentChanged() {
      surface.selection.clear();
      surface.paint();
      tell("onPagesChanged");
    },
    closeChrome() {
      surface.texts.commit();
      panels.closeAll("shapeDrag");
      tell("onChromeClosed");
    },
    finishWork() {
      surface.finishWork();
      tell("onWorkFinished");
    },
    warnMaxPages: () => void notify("message.max_pages_reached", { args: [maxPages] }),
  };
}
