export type ControlCall = { control: string; id: number; args: unknown[] };
export type ControlAnswer = { answered: number; result?: unknown; error?: string };

/**
 * For a module that stands in for one of the host's libraries: the test calls these functions through
 * `program.controls()`. Arguments and results are structured copies.
 */
export function serveControls(controls: Record<string, (...args: never[]) => unknown>): void {
  process.on("message", async ({ control, id, args }: ControlCall) => {
    const run = controls[control];
    if (!run) return;
    try {
      process.send?.({ answered: id, result: await run(...(args as never[])) });
    } catch (error) {
      process.send?.({ answered: id, error: String(error) });
    }
  });
}
