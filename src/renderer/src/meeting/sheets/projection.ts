import type { BoardCard } from "../../../../shared/boards.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";

/** The positions that a meeting gives its boards. */
export const projectionFull = 5;
export const projectionLeft = 1;
export const projectionRight = 2;

interface ProjectionJob {
  path: string;
  position: number;
}

/** Where another board has to go, so that the halves of a pair stay opposite or both take the whole canvas. */
function companionPosition(chosen: number, other: number): number | undefined {
  if (chosen === projectionFull)
    return other === projectionLeft || other === projectionRight ? chosen : undefined;
  if (other !== projectionFull && other !== chosen) return undefined;
  return chosen === projectionLeft ? projectionRight : projectionLeft;
}

/** The chosen board's own comes first. */
function projectionJobs(boards: readonly BoardCard[], chosen: ProjectionJob): ProjectionJob[] {
  const companions = boards.flatMap(({ path, connected, ready, position: now }) => {
    const position = path !== chosen.path && connected && ready && companionPosition(chosen.position, now);
    return position ? { path, position } : [];
  });
  return [chosen, ...companions];
}

/** Shows the new positions at once, has the boards store them, and then shows what they say. */
export async function applyProjection(
  api: Pick<BoardApi, "setBoardPosition">,
  roster: Pick<BoardRoster, "current" | "refresh" | "touch">,
  chosen: ProjectionJob,
): Promise<void> {
  const { boards } = roster.current();
  const before = boards.map(({ path, position }) => ({ path, position }));
  const jobs = projectionJobs(boards, chosen);
  const send = ({ path, position }: ProjectionJob) => api.setBoardPosition(path, position).catch(() => false);

  function show(places: readonly ProjectionJob[]): void {
    for (const board of boards)
      board.position = places.find(({ path }) => path === board.path)?.position ?? board.position;
    roster.touch();
  }

  show(jobs);
  const stored = await send(chosen);
  if (stored) for (const job of jobs.slice(1)) await send(job);
  await roster.refresh().catch(() => {
    if (!stored) show(before);
  });
}
