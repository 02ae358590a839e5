import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startMeeting } from "../meeting/meeting.ts";
import { useHands } from "../support/hands.ts";
import { type ProgramOptions, startProgram } from "../support/program.ts";

const drive = JSON.stringify(join(import.meta.dirname, "uploadingDrive.cjs"));
const slowDrive: ProgramOptions = {
  env: { NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ""} --require ${drive}` },
  prepare: ({ userData }) => writeFileSync(join(userData, "config.json"), '{"Language": "en"}'),
};

async function saveLesson() {
  const program = await startProgram(slowDrive);
  const { press } = await useHands(await program.board());
  program.choose(join(program.folders.documents, "lesson.quillet"));
  const inMenu = async (command: string) => {
    await press("menu");
    await press(command);
  };
  await inMenu("save");
  return { program, folder: program.folders.documents, exit: () => inMenu("exit") };
}

async function saveMeeting() {
  const { program, write, press } = await startMeeting([{ position: 5 }], slowDrive);
  await write(0, [0.2, 0.5], [0.4, 0.5]);
  await press("save");
  return { program, folder: join(program.folders.desktop, "UserFile"), exit: () => press("exit") };
}

test.each([
  ["lesson", saveLesson, /^lesson.quillet$/],
  ["meeting", saveMeeting, /^[\d-]+.pdf$/],
])("Exit has people wait while a %s is uploaded, and ends with it", async (_name, save, name) => {
  const { program, folder, exit } = await save();
  const files = () => readdirSync(folder).join();
  await expect.poll(files).toMatch(/^\.[^,]+\.tmp$/);
  const page = await program.board();
  await exit();
  await page.locator("#please-wait").getByText("Please wait…").waitFor();
  // Whoever presses again or closes the window does no harm.
  await exit();
  await program.close(page);
  writeFileSync(join(program.folders.home, "uploaded"), "");
  expect(await program.exited).toBe(0);
  expect(files()).toMatch(name);
});
