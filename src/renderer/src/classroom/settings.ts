import type { AppConfig } from "../../../shared/config.ts";

/**
 * The settings as the classroom page lives by them: one record that every panel holds and reads when it needs a value.
 * Whoever changes a field hands the same change to the page's save queue.
 */
export interface BoardSettings extends Omit<AppConfig, "largePenContactDiameterThreshold"> {
  /** The ink to return to when the laser is left. */
  inkBeforeLaser: "pen" | "highlighter";
  /** The pen that the pen menu edits: 0 the fine one, 1 the thick one. */
  penSlot: 0 | 1;
  /** Contact size in px from which a touch writes with the thick pen; null while it was never measured. */
  thickPenThreshold: number | null;
}

export function createSettings(): BoardSettings {
  return {
    inkTool: "pen",
    inkBeforeLaser: "pen",
    penColor: "#ffffff",
    penSize: 2,
    largePenColor: "#e53935",
    largePenWidth: 2,
    penSlot: 0,
    highlighterColor: "#fdd835",
    highlighterSize: 16,
    laserColor: "#e53935",
    laserSize: 4,
    eraserRadius: 36,
    eraserThreshold: 200,
    mainScreenEraserThreshold: 40,
    thickPenThreshold: 5,
    boardColor: "#1b3a2d",
    boardGrid: "none",
    language: "zh",
    pressureEnabled: false,
    dualPenEnabled: true,
    fingerSelectEnabled: false,
    rotateEraserEnabled: false,
    toolbarMirrored: false,
    bloomStartup: "classic",
    shareMode: "cloud",
    shareFolder: "",
    cloudShareBaseUrl: "",
    runAtStartup: true,
    subBoardSinglePoint: false,
    layout2CrossProject: false,
  };
}

/** Takes over what the host has stored. */
export function applyConfig(settings: BoardSettings, config: AppConfig): void {
  const { largePenContactDiameterThreshold: thickPenThreshold, ...stored } = config;
  Object.assign(settings, { ...stored, thickPenThreshold } satisfies Partial<BoardSettings>);
}

/** The fields that hold colour and width of the ink in use; the configuration names them alike. */
export function inkFields({ inkTool, dualPenEnabled, penSlot }: BoardSettings) {
  if (inkTool === "highlighter") return { color: "highlighterColor", size: "highlighterSize" } as const;
  if (inkTool === "laser") return { color: "laserColor", size: "laserSize" } as const;
  if (dualPenEnabled && penSlot === 1) return { color: "largePenColor", size: "largePenWidth" } as const;
  return { color: "penColor", size: "penSize" } as const;
}
