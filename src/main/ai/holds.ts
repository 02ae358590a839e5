interface HeldWindow {
  isShown(): boolean;
  hide(): void;
  showAgain(): void;
}

/** Keeps the AI window away while a dialog is open or the board is on the desktop, and brings it back after. */
export function createHolds(window: HeldWindow) {
  let dialogs = 0;
  let shownBeforeDialog = false;
  let desktop = false;
  let shownBeforeDesktop = false;

  function giveBack(): void {
    shownBeforeDialog = false;
    window.showAgain();
  }

  return {
    /** Somebody asks for the window. While a dialog keeps it away, it comes after that. */
    mayShow(): boolean {
      shownBeforeDialog ||= dialogs > 0;
      return dialogs === 0 && !desktop;
    },

    /** Nobody wants it back any more. */
    forget(): void {
      shownBeforeDialog = false;
    },

    onDesktop: () => desktop,

    holdForDialog(): void {
      if (dialogs === 0) shownBeforeDialog = window.isShown();
      dialogs += 1;
      if (shownBeforeDialog) window.hide();
    },

    releaseForDialog(): void {
      if (dialogs === 0) return;
      dialogs -= 1;
      if (dialogs === 0 && shownBeforeDialog && !desktop) giveBack();
    },

    holdForDesktop(): void {
      desktop = true;
      shownBeforeDesktop = window.isShown();
      window.hide();
    },

    releaseForDesktop(): void {
      const reopen = shownBeforeDesktop || shownBeforeDialog;
      desktop = false;
      shownBeforeDesktop = false;
      if (reopen && dialogs === 0) giveBack();
    },
  };
}
