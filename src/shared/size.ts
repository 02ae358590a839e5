export interface Size {
  width: number;
  height: number;
}

/** A size as boxes hold it. */
export interface Extent {
  w: number;
  h: number;
}

/** An upright box by its top left corner. */
export interface Bounds extends Extent {
  x: number;
  y: number;
}
