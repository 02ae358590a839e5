import { encoded, powerShell, runPowerShell, switches } from "../powerShell.ts";

interface FirewallHost {
  platform: NodeJS.Platform;
  executable: string;
  ruleName: string;
  /** Runs PowerShell and settles with its exit code. */
  run?(args: string[], env: NodeJS.ProcessEnv): Promise<number>;
}

/** The script's exit code when the rule is missing and can't be added with the user's rights. */
const needsElevation = 2;
/** Its exit code when phones get in, but would not on a network of another kind; so the next start asks again. */
const allowedHere = 3;

/** An expression for a text that, whatever it holds, can't become code. */
const data = (text: string) =>
  `[Text.Encoding]::Unicode.GetString([Convert]::FromBase64String('${encoded(text)}'))`;

/**
 * Carries its data with it, since an elevated process doesn't get the environment of the one that started it. When its
 * own question is refused, Windows adds rules that block the program, and those beat every rule that lets it in.
 */
const checkAndAdd = (executable: string, ruleName: string) => `
$ErrorActionPreference = 'Stop'
$exe = ${data(executable)}
$name = ${data(ruleName)}
if ([string]::IsNullOrWhiteSpace($exe) -or [string]::IsNullOrWhiteSpace($name)) { exit 1 }
$tcp, $any = 6, 256
$everywhere = 7 # domain, private and public networks
function IsOwn($rule) {
  try {
    $path = [IO.Path]::GetFullPath([Environment]::ExpandEnvironmentVariables($rule.ApplicationName))
    return [string]::Equals($path, $exe, [StringComparison]::OrdinalIgnoreCase)
  } catch { return $false }
}
try {
  $policy = New-Object -ComObject HNetCfg.FwPolicy2
  $inbound = @($policy.Rules | Where-Object { try { $_.Enabled -and $_.Direction -eq 1 } catch { $false } })
  $own = @($inbound | Where-Object { IsOwn $_ })
  foreach ($rule in $own) { if ($rule.Action -eq 0) { $rule.Enabled = $false } }
  $open = 0
  foreach ($rule in $own) { if ($rule.Action -eq 1 -and $rule.Protocol -in $tcp, $any) { $open = $open -bor $rule.Profiles } }
  if (($open -band $everywhere) -eq $everywhere) { exit 0 }
  $here = $policy.CurrentProfileTypes -band $everywhere
  if (($open -band $here) -eq $here) { exit ${allowedHere} }
  if (@($inbound | Where-Object { $_.Action -eq 1 -and $_.Name -eq $name }).Count -gt 0) { $name = "$name Desktop" }
  $new = New-Object -ComObject HNetCfg.FwRule
  $new.Name = $name
  $new.Description = 'LAN QR upload/share'
  $new.ApplicationName = $exe
  $new.Protocol = $tcp
  $new.LocalPorts = '17890-17910'
  $new.Direction = 1
  $new.Action = 1
  $new.Enabled = $true
  $new.Profiles = 2147483647
  $new.Grouping = $name
  $policy.Rules.Add($new)
  exit 0
} catch { exit ${needsElevation} }
`;

const elevate = `
$ErrorActionPreference = 'Stop'
$script = $env:LAN_FW_CMD
if ([string]::IsNullOrWhiteSpace($script)) { exit 1 }
try {
  $shell = Join-Path $env:SystemRoot '${powerShell}'
  $list = @(${switches.map((word) => `'${word}'`).join(", ")}, $script)
  $process = Start-Process -FilePath $shell -ArgumentList $list -Verb RunAs -WindowStyle Hidden -Wait -PassThru
  if ($null -eq $process) { exit 1 }
  exit $process.ExitCode
} catch { exit 1 }
`;

const exitCodeOf = async (args: string[], env: NodeJS.ProcessEnv) =>
  (await runPowerShell(args, { env })).code;

/**
 * Answers `ensureLanFirewall`, which has Windows let phones in. It never fails: without the rule a service still starts,
 * and the next start asks again.
 */
export function createFirewall({ platform, executable, ruleName, run = exitCodeOf }: FirewallHost) {
  let allowed = platform !== "win32";
  let attempt: Promise<void> | undefined;

  async function addRule(): Promise<void> {
    if (!executable) return;
    const script = encoded(checkAndAdd(executable, ruleName));
    const env = { ...process.env, LAN_FW_EXE: executable, LAN_FW_NAME: ruleName, LAN_FW_CMD: script };
    let code = await run([...switches, script], env);
    if (code === needsElevation) code = await run([...switches, encoded(elevate)], env);
    allowed = code === 0;
  }

  return async function ensureLanFirewall(): Promise<void> {
    if (allowed) return;
    attempt ??= addRule()
      .catch(() => {})
      .finally(() => {
        attempt = undefined;
      });
    await attempt;
  };
}
