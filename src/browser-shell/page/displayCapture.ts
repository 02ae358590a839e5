import { type CaptureAnswer, captureAddress } from "../messages.ts";

/** Chromium would let the person choose a screen; Electron asks the program. */
export function askBeforeCapture(): void {
  // Insecure pages have no devices.
  if (!navigator.mediaDevices) return;
  const capture = navigator.mediaDevices.getDisplayMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getDisplayMedia = async (options = {}) => {
    const wish = [options.audio ? "audio" : "", navigator.userActivation.isActive ? "gesture" : ""];
    const request = new XMLHttpRequest();
    request.open("GET", `${captureAddress}?${wish.join("&")}`, false);
    request.send();
    const answer = request.responseText as CaptureAnswer;
    if (answer !== "page" && answer !== "screen") throw new DOMException("No display to capture", answer);
    return capture(Object.assign({ preferCurrentTab: answer === "page" }, options));
  };
}
