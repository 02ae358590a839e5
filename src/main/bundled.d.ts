/** A script or style sheet with all that it imports, as one text; see scripts/bundled-text.mjs. */
declare module "*?bundled" {
  const text: string;
  export default text;
}

/** A file's text as it is. */
declare module "*.html?raw" {
  const text: string;
  export default text;
}
