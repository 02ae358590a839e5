const maxHistory = 20_000;

/** What a viewer who comes late has to be told: the last style, and the drawing since it was last replaced. */
export function createPacketHistory<Frame>() {
  let style: Frame | undefined;
  let history: Frame[] = [];

  return {
    /** Keeps the frame in which the packet was sent. */
    remember(packet: string, frame: Frame): void {
      const kind = /^\{"t":"(\w+)"/.exec(packet)?.[1];
      if (kind === "style") style = frame;
      if (kind === "clear" || kind === "snapBegin") history = [];
      if (kind === "snapBegin" || kind === "snapEnd" || kind === "hidf" || kind === "stroke")
        history.push(frame);
      if (history.length > maxHistory) history.shift();
    },
    replay: (): Frame[] => (style === undefined ? [...history] : [style, ...history]),
  };
}
