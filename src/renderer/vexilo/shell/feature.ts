import type { ToolHooks } from "../core/hooks.ts";
import type { TabName } from "../core/state.ts";

/** What a subject brings to the test window. It joins by a function that gives this, and one line in start.ts. */
export interface Feature extends Partial<ToolHooks> {
  /** The content of its tab, which is a positioned box of 1024 by 596 design units. */
  tab?: { name: TabName; content: readonly Node[] };
  /** What Alt does with a letter: `{ Z: browse }`. */
  shortcuts?: Partial<Record<string, () => unknown>>;
}
