const holdMs = 2000;
const fadeMs = 1000;
/** The board doesn't wait longer than this for a splash that never shows. */
const giveUpMs = 8000;

interface SplashGateHost {
  /** The splash page fades itself out within a second. */
  startFade(): void;
  closeSplash(): void;
}

/** Holds the board back until its page is ready and the splash has had its time. */
export function createSplashGate(host: SplashGateHost) {
  let faded = false;
  let showBoard: (() => void) | null = null;

  function pass(): void {
    if (!faded || !showBoard) return;
    const show = showBoard;
    showBoard = null;
    host.closeSplash();
    show();
  }

  function endSplash(): void {
    faded = true;
    pass();
  }

  return {
    splashOpened(): void {
      setTimeout(endSplash, giveUpMs);
    },
    splashShown(): void {
      setTimeout(() => {
        host.startFade();
        setTimeout(endSplash, fadeMs);
      }, holdMs);
    },
    boardReady(show: () => void): void {
      showBoard = show;
      pass();
    },
  };
}
