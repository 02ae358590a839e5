/** Chromium allows these to every page that a person has used; Electron asks the program first. */
export function refuseCalls(refused: string[]): void {
  // Insecure pages have neither a clipboard nor devices.
  const calls: Record<string, [owner: object | undefined, ...names: string[]]> = {
    fullscreen: [Element.prototype, "requestFullscreen"],
    "display-capture": [navigator.mediaDevices, "getDisplayMedia"],
    "clipboard-sanitized-write": [navigator.clipboard, "write", "writeText"],
  };
  const refuse = () => Promise.reject(new DOMException("Permission denied", "NotAllowedError"));
  for (const permission of refused) {
    const [owner, ...names] = calls[permission] ?? [];
    if (owner) for (const name of names) Reflect.set(owner, name, refuse);
  }
}
