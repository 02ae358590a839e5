/** As the host has written it into the page's address. */
export const appVersion = (): string => new URLSearchParams(location.search).get("v")?.trim() || "1.0.0";
