import { element } from "../../ui/element.ts";
import "./hint.css";

/** The line for short notices; a new one takes the place of the last. */
export interface Hint {
  show(message: string, ms?: number): void;
  hide(): void;
}

const hintMs = 2500;

export function createHint(stage: HTMLElement): Hint {
  const line = element("p", { id: "hint", role: "status", hidden: true });
  let timer: ReturnType<typeof setTimeout> | undefined;

  function hide(): void {
    clearTimeout(timer);
    line.hidden = true;
  }

  stage.append(line);
  return {
    show(message, ms = hintMs) {
      clearTimeout(timer);
      line.textContent = message;
      line.hidden = false;
      timer = setTimeout(hide, ms);
    },
    hide,
  };
}
