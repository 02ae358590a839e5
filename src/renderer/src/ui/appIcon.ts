/** The picture of the edition whose page this is. */
export const appIcon =
  globalThis.document?.documentElement.dataset.edition === "meeting"
    ? new URL("../../../../resources/orvanta.svg", import.meta.url).href
    : new URL("../../../../resources/icon.svg", import.meta.url).href;
