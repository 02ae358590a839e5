import type { Event } from "electron";

/** An event that a listener may refuse; what else Electron tells with it comes as details. */
export function createEvent<Details extends object>(details: Details): Event & Details {
  let refused = false;
  const event = {
    get defaultPrevented() {
      return refused;
    },
    preventDefault() {
      refused = true;
    },
  };
  return Object.assign(event, details) as Event & Details;
}

/** Calls on what is gone throw as Electron's do; a program that forgets its checks must not pass here. */
export function bury(object: object, members: string[]): void {
  const get = () => {
    throw new TypeError("Object has been destroyed");
  };
  for (const name of members) {
    if (name !== "isDestroyed" && name !== "id") Object.defineProperty(object, name, { get });
  }
}
