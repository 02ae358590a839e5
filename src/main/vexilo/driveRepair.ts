import type { DriveRepairResult } from "../../shared/vexilo/setup.ts";
import { encoded, runPowerShell, switches } from "../powerShell.ts";

const limitMs = 60_000;

/** Collections go before their interface, and interfaces before their device. 3010 is a removal that wants a restart. */
const script = String.raw`
$found = @(Get-PnpDevice -PresentOnly -ErrorAction SilentlyContinue |
  Where-Object { $_.InstanceId -match 'VID_1101|VID_1FF7' } |
  Sort-Object { $_.InstanceId -notlike 'HID*' }, { $_.InstanceId -notmatch '&MI_' })
if ($found.Count -eq 0) { 'NONE'; exit 0 }
$pnputil = Join-Path $env:SystemRoot 'System32\pnputil.exe'
$failed = $false
foreach ($device in $found) {
  & $pnputil /remove-device $device.InstanceId | Out-Null
  if ($LASTEXITCODE -notin 0, 3010) { $failed = $true }
}
& $pnputil /scan-devices | Out-Null
if ($failed) { 'ADMIN' } else { 'OK' }
exit 0
`;

/** Makes Windows forget the frames, so that it sets their drivers up anew. */
export async function repairDrivers(): Promise<DriveRepairResult> {
  const { code, output } = await runPowerShell([...switches, encoded(script)], { timeout: limitMs });
  const verdict = code === 0 ? output.trim() : "ADMIN";
  return { ok: verdict === "OK", admin: verdict !== "OK" && verdict !== "NONE" };
}
