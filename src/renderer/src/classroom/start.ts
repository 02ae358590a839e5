/*
 * Starts the classroom: settings first, then the language, the page and its features, and at last
 * the first layout and paint. The joins pass results on to one another, so their order follows
 * what each needs. From then on every window resize runs through one function, which tells the
 * features before and after the surface changes.
 */
import "../ui/press.ts";
import type { BoardApi } from "../../../shared/channels.ts";
import { setLanguage, text } from "../language.ts";
import { joinAi } from "./ai/join.ts";
import { joinBackground } from "./background/join.ts";
import { contactSizeAvailable, pressureToggleAvailable } from "./contactSize.ts";
import { joinCurtain } from "./curtain/join.ts";
import { joinEditing } from "./editing.ts";
import { joinFiles } from "./files/join.ts";
import { joinInstruments } from "./instruments/join.ts";
import { joinMagnifier } from "./magnifier/join.ts";
import { joinMenus } from "./menus/join.ts";
import { createClassroomPage } from "./page.ts";
import { joinPagePreview } from "./pagePreview/join.ts";
import { joinRecording } from "./recording/join.ts";
import { applyConfig, type BoardSettings, createSettings } from "./settings.ts";
import { joinSettingsDialog } from "./settingsDialog/join.ts";
import { joinShapes } from "./shapes/join.ts";
import { joinShare } from "./share/join.ts";
import { joinSubBoard } from "./subBoard/join.ts";
import { joinTimer } from "./timer/join.ts";
import { joinToolbar } from "./toolbar/join.ts";
import { joinTouchThreshold } from "./touchThreshold/join.ts";
import { joinUpload } from "./upload/join.ts";
import { joinWritingBoards } from "./writingBoards/join.ts";

/** The configuration, where the host has one, within what this platform's screens report. */
async function loadSettings(api: BoardApi): Promise<BoardSettings> {
  const settings = createSettings();
  try {
    // When loadConfig rejects, the error is logged and the board starts with the settings as
    // createSettings made them.
    applyConfig(settings, await api.loadConfig());
  } catch (error) {
    console.error("[classroom] no configuration", error);
  }
  // These checks come after the configuration, so that it can't switch on what they rule out.
  if (!contactSizeAvailable()) settings.dualPenEnabled = false;
  if (!pressureToggleAvailable()) settings.pressureEnabled = false;
  return settings;
}

/** Builds the classroom page. Every feature joins it by one line; feature.ts says how. */
export async function startClassroom(api: BoardApi): Promise<void> {
  const settings = await loadSettings(api);
  await setLanguage(settings.language);
  const page = createClassroomPage(api, settings);
  page.add({
    onLanguage() {
      document.title = text("app.name");
    },
  });

  joinEditing(page);
  const menus = joinMenus(page);
  const collect = joinPagePreview(page);
  const boards = joinWritingBoards(page, collect.begin);
  joinShapes(page);
  joinInstruments(page, menus.moreMenu);
  joinBackground(page);
  joinTouchThreshold(page);
  joinSettingsDialog(page, boards);
  joinAi(page);
  joinFiles(page);
  // The curtain is an argument here, so it joins before the magnifier, just as the share card
  // below joins before the upload.
  joinMagnifier(page, joinCurtain(page, menus.moreMenu));
  joinTimer(page);
  joinSubBoard(page, menus.moreMenu);
  joinRecording(page, menus.moreMenu);
  joinUpload(page, joinShare(page));
  joinToolbar(page, menus);

  function resize() {
    // The surface's catchUp also lands here, by sending a resize event of its own; that runs
    // synchronously, so the new size holds when catchUp returns.
    page.tell("beforeResize");
    page.surface.resize();
    page.tell("onResize");
  }
  page.tell("onLanguage");
  window.addEventListener("resize", resize);
  // Called once by hand, since the listener hears only later changes; this gives the board its
  // first size.
  resize();
  page.tell("onPagesChanged");
  page.tell("onStarted");
}
