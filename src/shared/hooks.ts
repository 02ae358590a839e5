type Listener = (...args: never[]) => unknown;
type HookOf<Hooks, Name extends keyof Hooks> = Extract<Hooks[Name], Listener>;

/** The parts that have joined a page or the host, each with the hooks that it cares about. */
export interface HookList<Hooks> {
  add(part: Partial<Hooks>): void;
  /**
   * Calls the hook of every part that has it, in the order in which they joined; gives their answers. One that throws
   * keeps none of the others from hearing: its answer is a promise that has failed.
   */
  call<Name extends keyof Hooks>(
    name: Name,
    ...args: Parameters<HookOf<Hooks, Name>>
  ): ReturnType<HookOf<Hooks, Name>>[];
}

export function createHookList<Hooks extends Record<keyof Hooks, Listener>>(): HookList<Hooks> {
  const parts: Partial<Hooks>[] = [];
  return {
    add: (part) => void parts.push(part),
    call<Name extends keyof Hooks>(name: Name, ...args: Parameters<HookOf<Hooks, Name>>) {
      const hooks = parts
        .map((part) => part[name] as Listener | undefined)
        .filter((hook) => hook !== undefined);
      return hooks.map((hook) => {
        try {
          return hook(...args);
        } catch (error) {
          return Promise.reject(error);
        }
      }) as ReturnType<HookOf<Hooks, Name>>[];
    },
  };
}
