// The draw window.

import { api } from "../core/api.ts";
import { startPage, titlePage } from "../ui/startPage.ts";
import { mountDraw } from "./drawTest.ts";

/**
 * If the host's close request fails, the window closes itself.
 */
const exit = () => void api.closeDrawWindow().catch(() => window.close());

// Title and sheet wait until the page has started.
await startPage(exit);
titlePage("vexilo.home.draw_test");
mountDraw(document.body, { onExit: exit });
