export const htmlType = "text/html; charset=utf-8";
export const plainType = "text/plain; charset=utf-8";
export const jsonType = "application/json; charset=utf-8";

/** The value of "Content-Type" without its parameters. */
export const mediaType = (contentType = ""): string => contentType.replace(/;.*/s, "").trim().toLowerCase();
