/** A page asks, the host answers. */
export interface RequestChannel<Args extends unknown[], Result> {
  readonly kind: "request";
  readonly name: string;
  /** Only for the compiler; never set. */
  readonly types?: (...args: Args) => Result;
}

/** A page tells, nobody answers. */
export interface MessageChannel<Args extends unknown[]> {
  readonly kind: "message";
  readonly name: string;
  readonly types?: (...args: Args) => void;
}

/** The host pushes; Payload is empty for events that carry nothing. */
export interface EventChannel<Payload extends [] | [unknown]> {
  readonly kind: "event";
  readonly name: string;
  readonly types?: (...payload: Payload) => void;
}

export const request = <Args extends unknown[], Result>(name: string): RequestChannel<Args, Result> => ({
  kind: "request",
  name,
});
export const message = <Args extends unknown[]>(name: string): MessageChannel<Args> => ({
  kind: "message",
  name,
});
export const event = <Payload extends [] | [unknown]>(name: string): EventChannel<Payload> => ({
  kind: "event",
  name,
});

/** What a page calls in the place of a channel. */
export type Operation<C> =
  C extends RequestChannel<infer Args, infer Result>
    ? (...args: Args) => Promise<Result>
    : C extends MessageChannel<infer Args>
      ? (...args: Args) => void
      : C extends EventChannel<infer Payload>
        ? (listener: (...payload: Payload) => void) => () => void
        : never;
