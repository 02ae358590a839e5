/*
 * Drives the desktop switch through a fake API whose return signal the test fires by hand, which
 * separates waiting actions from those that run at once.
 */
import { expect, test } from "vitest";
import { createDesktop } from "./desktop.ts";

test("of the keys pressed on the desktop the last runs after the return, unless the page steps aside again", () => {
  const ran: string[] = [];
  let returned = () => {};
  const desktop = createDesktop({
    showDesktop() {},
    leaveDesktop() {},
    onDesktopReturned(listener) {
      returned = listener;
      return () => {};
    },
  });
  const press = (key: string) => desktop.runOnMeeting(() => ran.push(key));
  desktop.enter();
  press("replaced");
  press("last");
  expect(ran).toEqual([]);
  returned();
  press("at once");
  desktop.enter();
  press("dropped");
  // Entering again discards the waiting action, so the return below runs nothing.
  desktop.enter();
  returned();
  expect(ran).toEqual(["last", "at once"]);
});
