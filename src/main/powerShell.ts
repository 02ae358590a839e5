import { execFile } from "node:child_process";
import { win32 } from "node:path";

/** Below the system's folder; one found by the search path could be anybody's. */
export const powerShell = String.raw`System32\WindowsPowerShell\v1.0\powershell.exe`;
/** An encoded script follows them. */
export const switches = ["-NoProfile", "-ExecutionPolicy", "Bypass", "-EncodedCommand"];

export const encoded = (text: string): string => Buffer.from(text, "utf16le").toString("base64");

/** Runs Windows PowerShell unseen. The code is 1 when it can't be started or runs out of time. */
export function runPowerShell(
  args: string[],
  options: { env?: NodeJS.ProcessEnv; timeout?: number },
): Promise<{ code: number; output: string }> {
  const file = win32.join(process.env.SystemRoot || "C:\\Windows", powerShell);
  return new Promise((resolve) => {
    const child = execFile(file, args, { ...options, windowsHide: true }, (error, output) =>
      resolve({ code: error ? (typeof error.code === "number" ? error.code : 1) : 0, output }),
    );
    // PowerShell waits for the end of an input that is redirected.
    child.stdin?.end();
  });
}
