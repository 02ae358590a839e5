import { wait } from "../../shared/wait.ts";

/** Whether a drive has still to answer, as of a server that is away. */
const drivesOwe = () => process.getActiveResourcesInfo().some((resource) => resource.startsWith("FSReq"));

/** For the last moment before the program ends, which gives it a limit. */
export async function lastCalls(): Promise<void> {
  while (drivesOwe()) await wait(20);
}

/** The process would wait for a drive that hangs, however long, and let no other start of the program come up. */
export function endWithoutDrives(): void {
  if (drivesOwe()) process.kill(process.pid, "SIGKILL");
}
