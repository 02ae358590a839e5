/*
 * Checks when the program has to be started anew on X11 and with which command. That takes a
 * Wayland session with an X11 display beside it and no platform switch yet; the added switch is
 * itself such a choice, which keeps the new start from repeating itself.
 */
import { expect, test } from "vitest";
import { x11Command, x11Switch } from "./displayServer.ts";

const both = { WAYLAND_DISPLAY: "wayland-0", DISPLAY: ":0" };

test.each([
  [
    "an AppImage",
    { ...both, APPIMAGE: "/board.AppImage" },
    ["--meeting"],
    ["/board.AppImage", "--meeting", x11Switch],
  ],
  ["an unpacked program", both, [], ["/mount/board", x11Switch]],
  ["the start that follows", both, [x11Switch], null],
  ["a wish for Wayland", both, ["--ozone-platform=wayland"], null],
  ["Wayland alone", { WAYLAND_DISPLAY: "wayland-0" }, [], null],
  ["X11 alone", { DISPLAY: ":0" }, [], null],
])("starting anew on X11: %s", (_name, env, args, command) => {
  const execPath = "/mount/board";
  expect(x11Command({ platform: "linux", argv: [execPath, ...args], env, execPath })).toEqual(command);
});
