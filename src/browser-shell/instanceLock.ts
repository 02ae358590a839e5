import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

export interface SecondStart {
  args: string[];
  folder: string;
}

/** Socket paths must be short, which the folder of the user's data may not be. */
function socketPath(userData: string): string {
  const name = `browser-shell-${createHash("sha256").update(userData).digest("hex").slice(0, 16)}`;
  return process.platform === "win32"
    ? `\\\\.\\pipe\\${name}`
    : join(process.env.XDG_RUNTIME_DIR ?? tmpdir(), name);
}

function listen(path: string, onSecondStart: (start: SecondStart) => void): boolean {
  const server = createServer((socket) => {
    let text = "";
    socket.on("data", (data) => {
      text += data;
    });
    socket.on("end", () => onSecondStart(JSON.parse(text)));
    socket.on("error", () => {});
  });
  server.on("error", () => {});
  server.listen(path).unref();
  // Binding a path happens at once, and fails where somebody listens there.
  if (server.listening) process.once("exit", () => rmSync(path, { force: true }));
  return server.listening;
}

/** The caller needs the answer at once, so another process waits for the first instance to take the message. */
function tellFirstInstance(path: string, start: SecondStart): boolean {
  const script = `
    const socket = require("net").connect(process.argv[1], () => socket.end(process.argv[2]));
    socket.on("close", (failed) => process.exit(failed ? 1 : 0));
  `;
  const { status } = spawnSync(process.execPath, ["-e", script, path, JSON.stringify(start)], {
    timeout: 5000,
  });
  return status === 0;
}

/** True for the first instance on these data; a later one hands its arguments over and gets false. */
export function takeInstanceLock(userData: string, onSecondStart: (start: SecondStart) => void): boolean {
  const path = socketPath(userData);
  if (listen(path, onSecondStart)) return true;
  if (tellFirstInstance(path, { args: process.argv, folder: process.cwd() })) return false;
  // Left behind by an instance that was killed.
  if (process.platform !== "win32") rmSync(path, { force: true });
  return listen(path, onSecondStart);
}
