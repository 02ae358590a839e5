import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";

interface SecondStart {
  args: string[];
  folder: string;
}

/** Where the first instance listens, as seen from the folder of the user's data: whole paths may be too long. */
function socketName(userData: string): string {
  if (process.platform !== "win32") return "running";
  return `\\\\.\\pipe\\browser-shell-${createHash("sha256").update(userData).digest("hex")}`;
}

function listen(userData: string, onSecondStart: (start: SecondStart) => void): boolean {
  const server = createServer((socket) => {
    let text = "";
    socket.on("data", (data) => {
      text += data;
    });
    socket.on("end", () => onSecondStart(JSON.parse(text)));
    socket.on("error", () => {});
  });
  server.on("error", () => {});
  const folder = process.cwd();
  process.chdir(userData);
  // Binding a path happens at once, and fails where somebody listens there.
  server.listen(socketName(userData)).unref();
  process.chdir(folder);
  return server.listening;
}

/** The caller needs the answer at once, so another process hands the message over. */
function tellFirstInstance(userData: string, start: SecondStart): boolean {
  const script = `require("net")
    .connect(process.argv[1])
    .end(process.argv[2], (error) => process.exit(error ? 1 : 0));`;
  const args = ["-e", script, socketName(userData), JSON.stringify(start)];
  return spawnSync(process.execPath, args, { cwd: userData, timeout: 5000 }).status === 0;
}

/** True for the first instance on these data; a later one hands its arguments over and gets false. */
export function takeInstanceLock(userData: string, onSecondStart: (start: SecondStart) => void): boolean {
  mkdirSync(userData, { recursive: true });
  const remove = () => rmSync(join(userData, "running"), { force: true });
  if (!listen(userData, onSecondStart)) {
    if (tellFirstInstance(userData, { args: process.argv, folder: process.cwd() })) return false;
    // Left behind by an instance that was killed.
    remove();
    if (!listen(userData, onSecondStart)) return false;
  }
  process.once("exit", remove);
  return true;
}
