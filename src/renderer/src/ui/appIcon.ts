/** The application's picture. */
export const appIcon = new URL("../../../../resources/icon.svg", import.meta.url).href;
