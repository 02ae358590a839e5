export interface Edition {
  meeting: boolean;
  name: string;
  /** Windows groups windows and notifications by it. */
  appUserModelId: string;
  /** The desktop entry and the window class on Linux. */
  windowClass: string;
  icons: { windows: string; other: string };
  boardPage: string;
  /** What the board window shows before its page does; null stands for the board's own colour. */
  boardColor: string | null;
  splash: { page: string; color: string; cornerRadius: number };
}

export const classroomEdition: Edition = {
  meeting: false,
  name: "Quillet",
  appUserModelId: "com.pellmar.tarvel",
  windowClass: "quillet",
  icons: { windows: "icon.ico", other: "icon-linux.png" },
  boardPage: "classroom",
  boardColor: null,
  splash: { page: "classroom-splash", color: "#ffffff", cornerRadius: 12 },
};

const meetingBundle = "com.pellmar.orvanta";

export const meetingEdition: Edition = {
  meeting: true,
  name: "Orvanta",
  appUserModelId: meetingBundle,
  windowClass: "orvanta",
  icons: { windows: "orvanta.ico", other: "orvanta-linux.png" },
  boardPage: "meeting",
  boardColor: "#9FB8BE",
  splash: { page: "meeting-splash", color: "#F7FBFB", cornerRadius: 16 },
};

export interface Launch {
  args: readonly string[];
  appName: string;
  /** The text of "Info.plist" of an installed program on macOS, else empty. */
  bundleInfo: string;
}

export const isMeetingLaunch = ({ args, appName, bundleInfo }: Launch): boolean =>
  args.includes("--meeting") ||
  appName === meetingEdition.name ||
  bundleInfo.includes(`<string>${meetingBundle}</string>`);
