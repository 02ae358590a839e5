/*
 * Starts the classroom on the window's bridge, or on withoutHost() without one.
 */
import { startClassroom } from "./classroom/start.ts";
import { withoutHost } from "./withoutHost.ts";

void startClassroom(window.api ?? withoutHost());
