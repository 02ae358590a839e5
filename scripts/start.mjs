import { launch } from "./launch.mjs";

// node scripts/start.mjs <edition> [arguments for the program]

const [, , edition = "classroom", ...args] = process.argv;
await launch(edition, args);
