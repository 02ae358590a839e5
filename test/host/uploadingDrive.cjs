// Loaded into the host: desktop and documents lie on a drive that uploads a file when it is closed, until "uploaded"
// stands in the home folder; "full" there has the upload fail. Where a pipe "hangs" stands there, the system itself never comes back from the drive,
// whatever the program wants there.
const fs = require("node:fs/promises");
const { existsSync } = require("node:fs");
const { join, relative } = require("node:path");
const { setTimeout: wait } = require("node:timers/promises");

const { open } = fs;
const home = process.env.HOME;
const hangs = join(home, "hangs");

fs.open = async (path, ...how) => {
  const file = await open(path, ...how);
  const close = file.close.bind(file);
  if (/^(Desktop|Documents)/.test(relative(home, path))) {
    file.close = async () => {
      if (existsSync(hangs)) await Promise.all(Array.from({ length: 8 }, () => open(hangs)));
      while (!existsSync(join(home, "uploaded"))) {
        if (existsSync(join(home, "full"))) throw new Error("ENOSPC");
        await wait(20);
      }
      await close();
    };
  }
  return file;
};
