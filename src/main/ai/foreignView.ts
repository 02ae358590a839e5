import { type Session, session, WebContentsView } from "electron";
import { stopSpellChecking } from "../spelling.ts";

const prepared = new WeakSet<Session>();

/** The copy buttons of chat pages need this one. */
const isPermitted = (permission: string) => permission === "clipboard-sanitized-write";

/** Without rules of its own a session grants whatever a page asks for. */
function foreignSession(partition: string): Session {
  const foreign = session.fromPartition(partition);
  if (prepared.has(foreign)) return foreign;
  prepared.add(foreign);
  stopSpellChecking(foreign);
  foreign.setPermissionCheckHandler((_contents, permission) => isPermitted(permission));
  foreign.setPermissionRequestHandler((_contents, permission, reply) => reply(isPermitted(permission)));
  foreign.on("will-download", (event) => event.preventDefault());
  // Some services let no embedded browser sign in.
  foreign.setUserAgent(foreign.getUserAgent().replace(/ Electron\/\S+/g, ""));
  return foreign;
}

/** A view for what comes from outside: sandboxed, without a bridge, its storage apart from the board's. */
export const createForeignView = (partition: string): WebContentsView =>
  new WebContentsView({
    webPreferences: {
      session: foreignSession(partition),
      sandbox: true,
      contextIsolation: true,
      backgroundThrottling: false,
      // An alert of a hidden page would come up over the board, and hold the page until someone answers.
      disableDialogs: true,
    },
  });
