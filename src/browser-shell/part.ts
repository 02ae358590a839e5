import type { EventEmitter } from "node:events";

/** What the shell builds of one of Electron's objects: any of its members, each as Electron declares it. */
export type Part<Whole> = Partial<Omit<Whole, keyof EventEmitter>>;
