/**
 * What a request to the frame answers. Without a connected frame every one of them fails with "not-connected";
 * a failure without a code means that the frame gave no usable reply.
 */
export type Outcome<Fields = unknown, Code extends string = never> =
  ({ ok: true } & Fields) | ({ ok: false; error?: Code | "not-connected" } & Partial<Fields>);
