import type { Page } from "playwright-core";

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The thread's own time in µs, to which a busy machine adds little. */
  tdur?: number;
  args: { name?: string };
}

/** The longest task in ms of the page's thread while something is done. */
export async function watchTasks(page: Page) {
  const session = await page.context().newCDPSession(page);
  return async (work: () => Promise<unknown>): Promise<number> => {
    const events: TraceEvent[] = [];
    const collect = ({ value }: { value: object[] }) => void events.push(...(value as TraceEvent[]));
    session.on("Tracing.dataCollected", collect);
    await session.send("Tracing.start", {
      transferMode: "ReportEvents",
      traceConfig: { includedCategories: ["toplevel"] },
    });
    await work();
    await page.waitForTimeout(300);
    const complete = new Promise((resolve) => session.once("Tracing.tracingComplete", resolve));
    await session.send("Tracing.end");
    await complete;
    session.off("Tracing.dataCollected", collect);
    const pages = events.filter(({ name, args }) => name === "thread_name" && args.name === "CrRendererMain");
    const tasks = events.filter(({ pid, tid }) =>
      pages.some((thread) => thread.pid === pid && thread.tid === tid),
    );
    return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
  };
}
