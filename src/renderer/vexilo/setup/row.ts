// What the rows of the setup page are made of.

import type { DeviceSetup, SetupActions } from "../../../shared/vexilo/setup.ts";
import { api } from "../core/api.ts";
import { type TextKey, t } from "../core/texts.ts";
import type { IsEntered } from "../device/reading.ts";
import { type Caption, option } from "../ui/controls.ts";
import { type Length, place } from "../ui/dom.ts";
import { alertBox } from "../ui/layers.ts";
import { createSetting } from "./setting.ts";

/** Settles once the page shows what the frame has. */
export type Settled = () => Promise<void>;

export interface SetupRow {
  title: TextKey;
  /** Placed by `inRow`. */
  controls: HTMLElement[];
  apply(setup: Omit<DeviceSetup, "ok">, isEntered: IsEntered): void;
  /** For a row that only some frames have. */
  isOffered?(setup: Omit<DeviceSetup, "ok">): boolean;
}

/** The row sets `--su-y`. */
export const inRow = <Control extends HTMLElement>(
  control: Control,
  x: Length,
  width: Length = "--su-opt-w",
) => place(control, x, "--su-y", width, "--su-opt-h");

export const inColumns = (controls: HTMLElement[]) =>
  controls.map((control, column) => inRow(control, `--su-c${column}`));

/** Whether the frame took it; the person is told when it didn't. */
export async function write<Action extends keyof SetupActions>(
  failure: TextKey,
  action: Action,
  ...payload: Parameters<SetupActions[Action]>
): Promise<boolean> {
  const answer = await api.setup?.set(action, ...payload).catch(() => null);
  if (!answer?.ok) alertBox(t(failure));
  return Boolean(answer?.ok);
}

export type Choice = readonly [key: string, deviceValue: number, caption: Caption];

export function radios(name: string, choices: readonly Choice[], onChoice: (deviceValue: number) => unknown) {
  const options = choices.map(([key, deviceValue, caption]) => {
    const made = option("radio", caption, { name, value: key });
    made.input.addEventListener("change", () => onChoice(deviceValue));
    return { ...made, deviceValue };
  });
  return {
    options,
    inputs: options.map(({ input }) => input),
    roots: options.map(({ root }) => root),
    show(chosen: number): void {
      for (const { input, deviceValue } of options) input.checked = deviceValue === chosen;
    },
  };
}

/** Radios whose choice is written at once. */
export function radioSetting(
  name: string,
  choices: readonly Choice[],
  send: (value: number) => Promise<boolean>,
) {
  const group = radios(name, choices, (value) => setting.change(value, send));
  const setting = createSetting<number>(0, group.show);
  return { roots: group.roots, take: setting.take };
}

/** A check that is written at once; `onShown` hears what it shows. */
export function checkSetting(
  id: string,
  caption: Caption,
  send: (value: boolean) => Promise<boolean>,
  onShown?: (value: boolean) => void,
) {
  const { root, input } = option("checkbox", caption, { id });
  const setting = createSetting<boolean>(false, (value) => {
    input.checked = value;
    onShown?.(value);
  });
  input.addEventListener("change", () => setting.change(input.checked, send));
  return { root, input, take: setting.take };
}
