import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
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
const onPath = (name) => (process.env.PATH ?? "").split(":").some((folder) => existsSync(join(folder, name)));

/**
 * Debian's names of what is missing.
 * @param {boolean} needsChromium @param {boolean} forTests
 */
function missingPackages(needsChromium, forTests) {
  if (process.platform !== "linux") return needsChromium && !findChromium() ? ["chromium"] : [];
  return [
    needsChromium && !findChromium() && "chromium",
    // File dialogs, which Chromium keeps to itself.
    needsChromium && (hasDisplay || forTests) && !onPath("zenity") && "zenity",
    !hasLibrary("libusb-1.0.so.0") && "libusb-1.0-0",
    !hasFont(":lang=zh") && "fonts-noto-cjk",
    // Labels are laid out for Noto Sans; the usual stand-in is much wider.
    !["Noto Sans", ":lang=ar", ":lang=hi", ":lang=th"].every(hasFont) && "fonts-noto-core",
    // The tests show their PDFs to another program.
    forTests && !onPath("pdftoppm") && "poppler-utils",
    // One test runs on a display, with a window manager, keys and a mouse.
    forTests && !onPath("Xvfb") && "xvfb",
    forTests && !onPath("openbox") && "openbox",
    forTests && !onPath("xdotool") && "xdotool",
    forTests && !onPath("xprop") && "x11-utils",
  ].filter((name) => name !== false);
}

/** @param {string[]} packages */
function installCommand(packages) {
  if (process.platform === "darwin") return "brew install --cask chromium";
  if (windows) return "winget install --id Google.Chrome";
  return `sudo apt-get install -y ${packages.join(" ")}   (or the packages of these names in your system)`;
}

/** @param {string[]} packages @returns {boolean} whether it worked */
function installWithApt(packages) {
  /** @param {string[]} args */
  const apt = (...args) =>
    spawnSync("apt-get", ["-qq", ...args], {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    }).status === 0;
  console.log(`Installing ${packages.join(", ")} ...`);
  apt("update");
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
