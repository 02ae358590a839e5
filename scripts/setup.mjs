import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { findChromium } from "./chromium.mjs";

// Runs before any dependency exists, so it uses nothing but Node.

const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(
    `This takes Node 20.19 or later, and here is ${process.versions.node}; see https://nodejs.org`,
  );
  process.exit(1);
}

export const root = join(fileURLToPath(import.meta.url), "../..");
const windows = process.platform === "win32";
export const hasDisplay =
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** @param {string} file */
const packagesOf = (file) => {
  try {
    return JSON.parse(readFileSync(file, "utf8")).packages;
  } catch {
    return {};
  }
};

/**
 * npm keeps a list of what it has installed; packages for other systems are rightly missing from it.
 * @param {string} folder
 */
function dependenciesMatch(folder) {
  const wanted = packagesOf(join(folder, "package-lock.json"));
  const installed = packagesOf(join(folder, "node_modules/.package-lock.json"));
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
  );
}

export function installDependencies(folder = root) {
  if (dependenciesMatch(folder)) return;
  console.log("Installing the dependencies ...");
  execFileSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: folder,
    stdio: "inherit",
    shell: windows,
  });
}

/** @param {string} name */
const hasLibrary = (name) =>
  ["/usr/lib", "/usr/lib64", "/lib"].some(
    (folder) =>
      existsSync(folder) &&
      [folder, ...readdirSync(folder).map((inner) => join(folder, inner))].some((each) =>
        existsSync(join(each, name)),
      ),
  );

/** @param {string} pattern */
function hasFont(pattern) {
  try {
    return execFileSync("fc-list", [pattern, "family"], { encoding: "utf8" }).trim() !== "";
  } catch {
    return false;
  }
}

/** @param {string} name */
const onPath = (name) =>
  (process.env.PATH ?? "")
    .split(delimiter)
    .some((folder) => existsSync(join(folder, windows ? `${name}.exe` : name)));

/**
 * Debian's names of what is missing.
 * @param {boolean} needsChromium @param {boolean} forTests
 */
function missingPackages(needsChromium, forTests) {
  const everywhere = [
    needsChromium && !findChromium() && "chromium",
    // The tests show their PDFs to another program.
    forTests && !onPath("pdftoppm") && "poppler-utils",
  ].filter((name) => name !== false);
  if (process.platform !== "linux") return everywhere;
  const onLinux = [
    // File dialogs, which Chromium keeps to itself.
    needsChromium && (hasDisplay || forTests) && !onPath("zenity") && "zenity",
    !hasLibrary("libusb-1.0.so.0") && "libusb-1.0-0",
    !hasFont(":lang=zh") && "fonts-noto-cjk",
    // Labels are laid out for Noto Sans; the usual stand-in is much wider.
    !["Noto Sans", ":lang=ar", ":lang=hi", ":lang=th"].every(hasFont) && "fonts-noto-core",
    // One test runs on a display, with a window manager, keys and a mouse.
    forTests && !onPath("Xvfb") && "xvfb",
    forTests && !onPath("openbox") && "openbox",
    forTests && !onPath("xdotool") && "xdotool",
    forTests && !onPath("xprop") && "x11-utils",
  ].filter((name) => name !== false);
  return [...everywhere, ...onLinux];
}

/** How other systems name what they may lack. @type {Record<string, Record<string, string>>} */
const otherCommands = {
  darwin: { chromium: "brew install --cask chromium", "poppler-utils": "brew install poppler" },
  win32: {
    chromium: "winget install --id Google.Chrome",
    "poppler-utils": "winget install --id oschwartz10612.Poppler",
  },
};

/** @param {string[]} packages */
function installCommand(packages) {
  const commands = otherCommands[process.platform];
  if (commands) return packages.map((name) => commands[name]).join("\n  ");
  return `sudo apt-get install -y ${packages.join(" ")}   (or the packages of these names in your system)`;
}

/**
 * Waits while another program installs packages, as a fresh machine often does by itself.
 * @param {string[]} packages @returns {boolean} whether it worked
 */
function installWithApt(packages) {
  /** @param {string[]} args */
  const apt = (...args) =>
    spawnSync("apt-get", ["-qq", "-o", "DPkg::Lock::Timeout=600", ...args], {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    }).status === 0;
  console.log(`Installing ${packages.join(", ")} ...`);
  // The lists have a lock of their own, for which that setting doesn't wait.
  for (let tries = 0; tries < 20 && !apt("update"); tries++) spawnSync("sleep", ["3"]);
  return apt("install", "-y", "--no-install-recommends", ...packages);
}

/** @param {boolean} needsChromium */
export function installSystemPackages(needsChromium, forTests = false) {
  const missing = missingPackages(needsChromium, forTests);
  if (missing.length === 0) return;
  const mayInstall = existsSync("/etc/debian_version") && process.getuid?.() === 0;
  if (mayInstall && installWithApt(missing)) return;
  console.error(
    `Missing on this machine: ${missing.join(", ")}. Install with:\n  ${installCommand(missing)}`,
  );
  process.exit(1);
}
