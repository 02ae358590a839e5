export { formatBoardText } from "./format.ts";
export { removeInsertedImageLinks } from "./imageLinks.ts";
export { formatScript } from "./math.ts";
