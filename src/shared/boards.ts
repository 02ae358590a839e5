/** A point with this id carries no contact and is skipped everywhere. */
export const noContact = 255;

/** Tells a contact from those of all boards. */
export const contactKey = (deviceIndex: number, contactId: number): string => `${deviceIndex}:${contactId}`;

/** One contact of a touch frame. */
export interface BoardPoint {
  /** 0 to 254, or `noContact`. */
  contactId: number;
  pressed: boolean;
  /** 0 to 1 of the board. */
  x: number;
  y: number;
  /** Contact size as the board reports it, in 0.1 mm. */
  width: number;
  height: number;
  /** Raw 16-bit value for a single contact, else 0. */
  pressure: number;
}

export interface BoardFrame {
  deviceIndex: number;
  points: BoardPoint[];
}

/** The outline of one eraser contact; released outlines have no vertices. */
export interface EraserHull {
  deviceIndex: number;
  contactId: number;
  pressed: boolean;
  vertices: { x: number; y: number }[];
}

/** One press of a hardware key. */
export interface BoardShortcut {
  deviceIndex: number;
  action: number;
}

/** One writing board as the pages see it. */
export interface BoardCard {
  deviceIndex: number;
  path: string;
  name: string;
  connected: boolean;
  /** Release, checksum, vendor and product in hexadecimal: "RRRR&CCCC | VVVV&PPPP". */
  idLine: string;
  /** True once the board answered its descriptor query with a text. */
  ready: true | null;
  /** Whether the board can share a screen with others; null when it did not say. */
  interactive: boolean | null;
  /** 0 = no slot; 1 to 18 name the slots of the layouts. */
  position: number;
  widthMm: number;
  heightMm: number;
  openFailed: boolean;
  answered: boolean;
}

export interface BoardRosterSnapshot {
  /** Rises with each new list; a lower one is out of date. */
  seq: number;
  found: number;
  boards: BoardCard[];
}
