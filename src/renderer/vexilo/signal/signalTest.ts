import type { VexiloApi } from "../../../shared/vexilo/channels.ts";
import { wait } from "../../../shared/wait.ts";
import { emptyColumnSeries, NO_VERDICT } from "../core/columnState.ts";
import type { state as pageState } from "../core/state.ts";
import { captionOf, frameFields, type Prepared } from "./frameFields.ts";
import { createPasses } from "./passes.ts";

export interface SignalTestSetting {
  state: Pick<typeof pageState, "column" | "connected" | "device">;
  /** Missing without a host. */
  link: Omit<VexiloApi["column"], "setShowAll" | "getAutoCheck" | "getLedPos"> | undefined;
  /** The test has started or stopped. */
  onRunning(running: boolean): void;
  onPass(): void;
}

export type SignalTest = ReturnType<typeof createSignalTest>;

/** More passes would never be seen, and one that asks nothing must still let the page breathe. */
const leastPassMs = 10;
/** The frame needs a moment to leave one ShowAll mode for the other. */
const showAllPauseMs = 500;

const refused = () => ({ ok: false }) as const;

/** Reads the frame's lamps pass after pass, as fast as it answers and the eye can follow. */
export function createSignalTest({ state, link, onRunning, onPass }: SignalTestSetting) {
  const { column } = state;
  /** Every start and stop takes a new one; whatever has waited goes on only if its own is still current. */
  let token = 0;
  let starting = false;
  let lastPrepared: Prepared | undefined;

  async function send(request: (to: NonNullable<typeof link>) => Promise<{ ok: boolean }>) {
    return link !== undefined && state.connected && (await request(link).catch(refused)).ok;
  }
  const initPower = () => send((to) => to.initPower());
  const setDeviceTouchEn = (on: boolean) => send((to) => to.setTestTouchEn(on));
  const setDeviceLedOnOff = (on: boolean) => send((to) => to.setLedOnOff(on));

  async function loop(from: NonNullable<typeof link>, own: number): Promise<void> {
    const nextPass = createPasses(column, () => void initPower());
    while (own === token) {
      const { order, take } = nextPass();
      const [reading] = await Promise.all([
        order.requests.length > 0 ? from.getSignals(order).catch(refused) : { ok: true as const, series: {} },
        wait(leastPassMs),
      ]);
      if (own !== token) return;
      if (!reading.ok) return stopColumnTest();
      take(reading);
      onPass();
    }
  }

  async function startColumnTest(): Promise<boolean> {
    if (column.running || starting || !link || !state.connected) return false;
    starting = true;
    const own = ++token;
    const prepared = await link.prep({ showAll: column.showAll, touchEn: column.touch }).catch(refused);
    if (own !== token) return false;
    starting = false;
    if (!prepared.ok) return false;
    lastPrepared = prepared;
    state.device = prepared.device;
    Object.assign(column, frameFields(prepared), { error: NO_VERDICT, series: emptyColumnSeries() });
    column.running = true;
    onRunning(true);
    void loop(link, own);
    return true;
  }

  /** Also ends a start that is under way, which may have switched the touch output off already. */
  async function stopColumnTest(): Promise<void> {
    const wasAtWork = column.running || starting;
    token += 1;
    starting = false;
    column.running = false;
    column.series = emptyColumnSeries();
    onRunning(false);
    // Both at once, so that the next start can't come between them.
    if (wasAtWork) await Promise.all([setDeviceTouchEn(true), setDeviceLedOnOff(true)]);
  }

  /** A start or stop that comes meanwhile wins. */
  async function restart(pauseMs = 0): Promise<void> {
    const stopped = stopColumnTest();
    const own = token;
    await stopped;
    if (pauseMs > 0) await wait(pauseMs);
    if (own === token) await startColumnTest();
  }

  /** Another frame has other lamps and another name. */
  function leaveFrame(): Promise<void> {
    lastPrepared = undefined;
    column.caption = "";
    return stopColumnTest();
  }

  return {
    leaveFrame,
    startColumnTest,
    stopColumnTest,
    initPower,
    setDeviceTouchEn,
    setDeviceLedOnOff,
    restart: () => restart(),
    translateCaption: () => void Object.assign(column, lastPrepared && captionOf(lastPrepared)),
    async restartForShowAll(): Promise<void> {
      if (column.running) await restart(showAllPauseMs);
    },
  };
}
