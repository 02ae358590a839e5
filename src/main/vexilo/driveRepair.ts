import type { DriveRepairResult } from "../../shared/vexilo/setup.ts";
import { encoded, runPowerShell, switches } from "../powerShell.ts";

const limitMs = 60_000;

/**
 * Collections go before their interface, and interfaces before their device. 3010 is a removal that wants a restart.
 * Before version 2004 pnputil removes no devices; there each is restarted, and none begins so late that the time limit
 * could leave it disabled. Nobody may disable a collection that is a keyboard; without rights none can be.
 */
const script = String.raw`
$found = @(Get-PnpDevice -PresentOnly -ErrorAction SilentlyContinue |
  Where-Object { $_.InstanceId -match 'VID_1101|VID_1FF7' } |
  Sort-Object { $_.InstanceId -notlike 'HID*' }, { $_.InstanceId -notmatch '&MI_' })
if ($found.Count -eq 0) { 'NONE'; exit 0 }
$failed = $false
if ([Environment]::OSVersion.Version.Build -ge 19041) {
  $pnputil = Join-Path $env:SystemRoot 'System32\pnputil.exe'
  foreach ($device in $found) {
    & $pnputil /remove-device $device.InstanceId | Out-Null
    if ($LASTEXITCODE -notin 0, 3010) { $failed = $true }
  }
  & $pnputil /scan-devices | Out-Null
} else {
  $clock = [Diagnostics.Stopwatch]::StartNew()
  $restarted = 0
  foreach ($device in $found) {
    if ($clock.Elapsed.TotalSeconds -gt 40) { $failed = $true; break }
    $id = @{ InstanceId = $device.InstanceId; Confirm = $false; ErrorAction = 'Stop' }
    try { Disable-PnpDevice @id; $restarted++ } catch {}
    $enabled = $false
    for ($try = 0; $try -lt 5 -and -not $enabled; $try++) {
      try { Enable-PnpDevice @id; $enabled = $true } catch { Start-Sleep -Milliseconds 200 }
    }
    if (-not $enabled) { $failed = $true }
  }
  if ($restarted -eq 0) { $failed = $true }
}
if ($failed) { 'ADMIN' } else { 'OK' }
exit 0
`;

/** Has Windows set the frames' drivers up anew. */
export async function repairDrivers(): Promise<DriveRepairResult> {
  const { code, output } = await runPowerShell([...switches, encoded(script)], { timeout: limitMs });
  const verdict = code === 0 ? output.trim() : "ADMIN";
  return { ok: verdict === "OK", admin: verdict !== "OK" && verdict !== "NONE" };
}
