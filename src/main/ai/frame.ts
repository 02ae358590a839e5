import { BaseWindow, type BrowserWindow, screen } from "electron";
import { attempt } from "../attempt.ts";
import { createBar } from "./bar.ts";
import { type ChatPage, createChatPage } from "./chatPage.ts";
import { fullSize, leastSize, viewBounds, windowBounds } from "./geometry.ts";

interface FrameHost {
  board(): BrowserWindow | null;
  onDesktop(): boolean;
  icon: string;
  title: string;
}

/** Also in pixels of a display at 300 %, of which X11 keeps 16 bits. */
const offScreen = { x: -10_000, y: -10_000, ...fullSize };

export type Frame = ReturnType<typeof createFrame>;

/**
 * The AI window itself with its two views. It is hidden, shown as the board's child, raised over everything, or
 * parked: out of sight, where the chat page goes on rendering for the meeting board. A parked window is not shown.
 */
export function createFrame({ board, onDesktop, icon, title }: FrameHost) {
  const parent = board();
  const window = new BaseWindow({
    show: false,
    ...(parent ? { parent } : {}),
    skipTaskbar: true,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    minWidth: leastSize.width,
    minHeight: leastSize.height,
    autoHideMenuBar: true,
    // Otherwise macOS pulls the parked window onto the screen.
    enableLargerThanScreen: true,
    backgroundColor: "#ffffff",
    title,
    icon,
  });
  let chat = createChatPage();
  const bar = createBar();
  let parked = false;

  function layout(): void {
    const bounds = viewBounds(window.getContentBounds());
    chat.view.setBounds(bounds.chat);
    bar.view.setBounds(bounds.bar);
  }

  function place(): void {
    const reference = board()?.getContentBounds();
    const { workArea } = reference ? screen.getDisplayMatching(reference) : screen.getPrimaryDisplay();
    window.setBounds(windowBounds(reference ?? workArea, workArea));
  }

  const detach = () => window.setParentWindow(null);
  // Without skipping, macOS would take the program out of the Dock for this.
  const onAllWorkspaces = (on: boolean) =>
    window.setVisibleOnAllWorkspaces(on, { visibleOnFullScreen: on, skipTransformProcessType: true });

  function makeFocusable(): void {
    window.setFocusable(true);
    // Windows gives a window that becomes focusable an entry in the taskbar.
    window.setSkipTaskbar(true);
  }

  const raise = () =>
    attempt(
      detach,
      makeFocusable,
      () => window.setAlwaysOnTop(true),
      () => window.setAlwaysOnTop(true, "screen-saver"),
      () => onAllWorkspaces(true),
    );

  function takeDown(): void {
    // Whatever isVisible says: on macOS it may be false for a window that is only covered or off the screen.
    window.hide();
    attempt(
      () => window.setAlwaysOnTop(false),
      () => onAllWorkspaces(false),
    );
  }

  /** A child that is restored would bring the board back from the desktop with it. */
  function attach(): void {
    const parent = board();
    if (parent && !onDesktop()) attempt(() => window.setParentWindow(parent));
  }

  function hide(): void {
    if (parked) return;
    takeDown();
    attach();
    // Some systems show a window that gets a visible parent.
    if (window.isVisible()) window.hide();
  }

  function show(): void {
    if (parked) return;
    if (window.isMinimized()) window.restore();
    window.show();
    window.focus();
    layout();
  }

  const toTop = () => attempt(() => window.moveTop());

  /** Whatever was going on in the old chat view ends with it. */
  function renewChat(): ChatPage {
    window.contentView.removeChildView(chat.view);
    chat.close();
    chat = createChatPage();
    window.contentView.addChildView(chat.view, 0);
    layout();
    return chat;
  }

  function closeViews(): void {
    chat.close();
    bar.close();
  }

  place();
  window.contentView.addChildView(chat.view);
  window.contentView.addChildView(bar.view);
  layout();
  window.on("resize", layout);
  window.on("show", layout);
  window.on("maximize", () => window.unmaximize());
  window.on("minimize", () => {
    if (!onDesktop()) window.restore();
    hide();
  });
  // The conversation outlasts the window's close button.
  window.on("close", (event) => {
    event.preventDefault();
    hide();
  });
  window.on("closed", closeViews);

  return {
    bar,
    chat: () => chat,
    exists: () => !window.isDestroyed(),
    isShown: () => !parked && window.isVisible() && !window.isMinimized(),
    setTitle: (text: string) => window.setTitle(text),
    show,
    hide,

    /** The chat view, or a new one in the place of one that hangs or has died. */
    async usableChat(): Promise<ChatPage> {
      const old = chat;
      return (await old.usable()) || old !== chat ? chat : renewChat();
    },
    renewChat,

    /** After a hold. A window that went away raised comes back raised. */
    showAgain(): void {
      if (parked) return;
      if (!window.getParentWindow()) {
        raise();
        place();
      }
      show();
    },

    showRaised(): void {
      if (window.isVisible()) window.hide();
      raise();
      place();
      show();
      // Window managers place a window anew as it appears.
      place();
      toTop();
    },

    bringToFront(): void {
      toTop();
      window.focus();
    },

    park(): void {
      parked = true;
      takeDown();
      attempt(detach, () => window.setFocusable(false));
      window.setBounds(offScreen);
      window.showInactive();
      layout();
      if (!onDesktop()) attempt(() => board()?.focus());
    },

    unpark(): void {
      parked = false;
      takeDown();
      attempt(makeFocusable, detach);
      place();
      hide();
    },

    destroy(): void {
      window.destroy();
      closeViews();
    },
  };
}
