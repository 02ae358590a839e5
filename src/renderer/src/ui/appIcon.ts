/** The application's picture, 256 px square. */
export const appIcon = new URL("../../../../resources/icon-linux.png", import.meta.url).href;
