import { nodeHid } from "./library.ts";
import { createEnumeratedListing, createWindowsListing } from "./listing.ts";
import { createPositions, type Positions } from "./positions.ts";
import { createRosterService, type RosterService } from "./roster.ts";
import { loadWindowsHid } from "./windowsHid.ts";

/** What the host offers its pages of the writing boards plugged into this computer. */
export type Boards = Positions &
  Pick<
    RosterService,
    | "startFrames"
    | "startHulls"
    | "startShortcuts"
    | "startBoardWatch"
    | "refreshBoards"
    | "closeBoards"
    | "pauseBoardsForDeviceTest"
    | "resumeBoardsAfterDeviceTest"
    | "boardsPausedForDeviceTest"
  >;

export function createBoards(): Boards {
  // Windows itself knows nothing of simulated boards; whoever puts them into the library says so.
  const bySystem = process.platform === "win32" && process.env.HID_LISTING !== "library";
  const listing = bySystem ? createWindowsListing(loadWindowsHid) : createEnumeratedListing(nodeHid);
  const roster = createRosterService(listing, nodeHid);
  return { ...roster, ...createPositions(roster) };
}
