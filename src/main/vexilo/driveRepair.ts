import { execFile } from "node:child_process";
import { join } from "node:path";
import { promisify } from "node:util";
import type { DriveRepairResult } from "../../shared/vexilo/setup.ts";

const limitMs = 60_000;

/**
 * Makes Windows forget the frames, so that it sets their drivers up anew. Collections go before their interface and
 * interfaces before their device; exit code 3010 is a removal that wants a restart.
 */
const script = [
  "$found = @(Get-PnpDevice -PresentOnly -ErrorAction SilentlyContinue |",
  "Where-Object { $_.InstanceId -match 'VID_1101|VID_1FF7' } |",
  "Sort-Object { $_.InstanceId -notlike 'HID*' }, { $_.InstanceId -notmatch '&MI_' });",
  "if ($found.Count -eq 0) { 'NONE'; exit 0 };",
  "$pnputil = Join-Path $env:SystemRoot 'System32\\pnputil.exe';",
  "$failed = $false;",
  "foreach ($device in $found) {",
  "& $pnputil /remove-device $device.InstanceId | Out-Null;",
  "if ($LASTEXITCODE -notin 0, 3010) { $failed = $true } };",
  "& $pnputil /scan-devices | Out-Null;",
  "if ($failed) { 'ADMIN' } else { 'OK' };",
  "exit 0",
].join(" ");

/** For Windows only. */
export async function repairDrivers(): Promise<DriveRepairResult> {
  const powershell = join(
    process.env.SystemRoot ?? "C:\\Windows",
    "System32/WindowsPowerShell/v1.0/powershell.exe",
  );
  const args = ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-Command", script];
  const verdict = await promisify(execFile)(powershell, args, { windowsHide: true, timeout: limitMs }).then(
    ({ stdout }) => stdout.trim(),
    () => "ADMIN",
  );
  return { ok: verdict === "OK", admin: verdict !== "OK" && verdict !== "NONE" };
}
