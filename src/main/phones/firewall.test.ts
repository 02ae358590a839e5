/*
 * Drives createFirewall with a fake `run` that takes its exit codes from a list and records each
 * script, so neither PowerShell nor the system's rules are touched.
 */
import { expect, test } from "vitest";
import { createFirewall } from "./firewall.ts";

const decoded = (text = "") => Buffer.from(text, "base64").toString("utf16le");
const executable = String.raw`C:\it's $(calc)\白板.exe`;

function firewall(codes: number[], platform: NodeJS.Platform = "win32") {
  const runs: { script: string; env: NodeJS.ProcessEnv }[] = [];
  const ensure = createFirewall({
    platform,
    executable,
    ruleName: "Quillet LAN",
    async run(args, env) {
      runs.push({ script: decoded(args.at(-1)), env });
      const code = codes.shift();
      // The run is already recorded, and ensure swallows the error. So [1] still gives two checks:
      // the second finds no code left.
      if (code === undefined) throw new Error("no PowerShell");
      return code;
    },
  });
  return { ensure, runs };
}

test.each<[string, NodeJS.Platform, number[], string[]]>([
  ["other systems need no rule", "linux", [], []],
  ["a rule that is there is looked for once", "win32", [0], ["check"]],
  ["a missing one is added with elevation", "win32", [2, 0], ["check", "elevate"]],
  ["a declined prompt comes again", "win32", [2, 1, 2, 0], ["check", "elevate", "check", "elevate"]],
  ["a rule for this kind of network only is looked at again", "win32", [3, 0], ["check", "check"]],
  ["other failures bring no prompt", "win32", [1], ["check", "check"]],
])("%s", async (_name, platform, codes, scripts) => {
  const { ensure, runs } = firewall(codes, platform);
  // These two share one attempt; the third call starts another only if that one didn't end with 0.
  // Codes 2, 1 leave it open, so 2, 0 follow.
  await Promise.all([ensure(), ensure()]);
  await ensure();
  expect(runs.map(({ script }) => (script.includes("RunAs") ? "elevate" : "check"))).toEqual(scripts);
});

test("the elevated script carries path and name as data", async () => {
  const { ensure, runs } = firewall([2, 0]);
  await ensure();
  // The second run's own arguments hold just the launcher; the script to elevate travels in its
  // environment.
  const script = decoded(runs[1]?.env.LAN_FW_CMD);
  expect(script).not.toContain("calc");
  const data = [...script.matchAll(/FromBase64String\('(.*?)'\)/g)].map(([, text]) => decoded(text));
  expect(data).toEqual([executable, "Quillet LAN"]);
});
