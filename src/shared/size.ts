export interface Size {
  width: number;
  height: number;
}

/** A size as boxes hold it. */
export interface Extent {
  w: number;
  h: number;
}
