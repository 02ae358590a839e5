import { spawn } from "node:child_process";

/** Wayland tells nobody when a window is minimised or restored, and the way back from the desktop hangs on it. */
export const x11Switch = "--ozone-platform=x11";

/**
 * Whether the system asks its user before each look at the screen. The capturer goes by the session, even when the
 * program's own windows run on X11.
 */
export const asksBeforeCapture = ({ platform, env }: Pick<Start, "platform" | "env">): boolean =>
  platform === "linux" &&
  Boolean(env.WAYLAND_DISPLAY) &&
  (env.XDG_SESSION_TYPE?.startsWith("wayland") ?? false);

type Start = Pick<NodeJS.Process, "platform" | "argv" | "env" | "execPath">;

/** The command that starts the program anew on X11; none where it runs there, can't, or was told where to run. */
export function x11Command({ platform, argv, env, execPath }: Start): [string, ...string[]] | null {
  const wayland = Boolean(env.WAYLAND_DISPLAY) || env.XDG_SESSION_TYPE === "wayland";
  const chosen = argv.some((each) => each.startsWith("--ozone-platform="));
  if (platform !== "linux" || !wayland || !env.DISPLAY || chosen) return null;
  // An AppImage runs from a folder that is gone afterwards.
  return [env.APPIMAGE ?? execPath, ...argv.slice(1), x11Switch];
}

/**
 * An AppImage that is double-clicked gets no switches, and Electron has chosen its display server before any of our
 * code runs. True when another process has taken over.
 */
export function handOverToX11(): boolean {
  const command = x11Command(process);
  if (!command) return false;
  const [program, ...args] = command;
  // Not by app.relaunch, whose child may gain no rights and so can't mount an AppImage.
  const child = spawn(program, args, { detached: true, stdio: "ignore" });
  child.on("error", (error) => console.error("[main] no start on X11", error)).unref();
  return child.pid !== undefined;
}
