import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { root } from "./setup.mjs";

const retryMs = 24 * 60 * 60 * 1000;

/** @param {string} folder */
function installedElectron(folder) {
  try {
    const program = join(folder, "dist", readFileSync(join(folder, "path.txt"), "utf8"));
    return existsSync(program) ? program : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Electron's installer takes a proxy only when told to, and knows nothing of the one that npm is set to.
 * @param {NodeJS.ProcessEnv} env
 */
function withProxy(env) {
  const proxy = env.https_proxy || env.HTTPS_PROXY || env.npm_config_https_proxy;
  const plainProxy = env.http_proxy || env.HTTP_PROXY || env.npm_config_proxy;
  if (!proxy && !plainProxy) return env;
  return {
    ...env,
    ELECTRON_GET_USE_PROXY: "1",
    https_proxy: proxy || plainProxy,
    http_proxy: plainProxy || proxy,
  };
}

/**
 * Changes with every setting of proxies and mirrors, whose passwords it doesn't give away.
 * @param {NodeJS.ProcessEnv} env
 */
function fingerprint(env) {
  const settings = Object.entries(env).filter(([name]) =>
    /proxy|electron_(mirror|custom)|extra_ca/i.test(name),
  );
  return createHash("sha256").update(JSON.stringify(settings.sort())).digest("hex");
}

/**
 * Electron's program; undefined where it can't be had. After a failure the download is tried again the next day, or
 * as soon as a proxy or mirror has changed.
 * @param {string} [folder] of Electron's package
 */
export function findElectron(folder = join(root, "node_modules/electron"), env = process.env) {
  const installed = installedElectron(folder);
  if (installed || env.ELECTRON_SKIP_BINARY_DOWNLOAD) return installed;
  // Goes with the package, so that another version is tried anew.
  const mark = join(folder, "tried-to-fetch");
  const recent = existsSync(mark) && Date.now() - statSync(mark).mtimeMs < retryMs;
  if (recent && readFileSync(mark, "utf8") === fingerprint(env)) return undefined;

  console.log("Downloading Electron, which may take some minutes ...");
  const { stderr, signal } = spawnSync(process.execPath, [join(folder, "install.js")], {
    env: withProxy(env),
    encoding: "utf8",
  });
  const fetched = installedElectron(folder);
  if (fetched || signal) return fetched;
  console.error(`That failed: ${/^\w*Error.*/m.exec(stderr)?.[0] ?? stderr.trim()}`);
  writeFileSync(mark, fingerprint(env));
  return undefined;
}

/**
 * Where Linux forbids user namespaces, as Ubuntu does since 24.04, Electron's sandbox needs a helper that belongs to
 * root. Answers the command that sets it up; undefined where none is needed.
 * @param {string} program
 */
export function sandboxCommand(program, env = process.env) {
  const helper = join(dirname(program), "chrome-sandbox");
  const found = statSync(helper, { throwIfNoEntry: false });
  const setUserId = 0o4000;
  if (!found || (found.uid === 0 && found.mode & setUserId)) return undefined;
  // Without this tool nothing is known, and Electron speaks for itself.
  if (!spawnSync("unshare", ["--user", "--map-root-user", "true"], { env }).status) return undefined;
  const quoted = `'${helper.replaceAll("'", "'\\''")}'`;
  return `sudo chown root ${quoted} && sudo chmod 4755 ${quoted}`;
}
