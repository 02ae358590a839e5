import { join } from "node:path";
import { launch } from "./launch.mjs";
import { root } from "./setup.mjs";

// node scripts/start.mjs <edition> [arguments for the program]

const [, , edition = "classroom", ...args] = process.argv;
await launch(join(root, "editions", edition), args);
