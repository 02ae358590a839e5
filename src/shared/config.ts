import type { LanguageCode } from "./languages.ts";

export type GridKind = "none" | "ruled" | "grid" | "dot" | "diagonal";
export type InkTool = "pen" | "highlighter" | "laser";
export type ShareMode = "cloud" | "lan";
type BloomStartup = "classic" | "bloom";

/** The configuration as pages see it; a partial one is the patch of a save. Colours are CSS texts. */
export interface AppConfig {
  language: LanguageCode;
  eraserRadius: number;
  eraserThreshold: number;
  mainScreenEraserThreshold: number;
  largePenContactDiameterThreshold: number | null;
  penColor: string;
  penSize: number;
  largePenColor: string;
  largePenWidth: number;
  pressureEnabled: boolean;
  dualPenEnabled: boolean;
  fingerSelectEnabled: boolean;
  rotateEraserEnabled: boolean;
  inkTool: InkTool;
  highlighterColor: string;
  highlighterSize: number;
  laserColor: string;
  laserSize: number;
  boardColor: string;
  boardGrid: GridKind;
  toolbarMirrored: boolean;
  bloomStartup: BloomStartup;
  shareMode: ShareMode;
  shareFolder: string;
  cloudShareBaseUrl: string;
  runAtStartup: boolean;
  subBoardSinglePoint: boolean;
  layout2CrossProject: boolean;
}

/** The limits of the meeting's thumbnail panel, in dip. */
export const thumbMin = 280;
export const thumbMax = 480;
