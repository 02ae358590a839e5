import { execFileSync } from "node:child_process";
import { readdirSync, rmSync, writeFileSync } from "node:fs";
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

async function saveLesson(before = (_home: string): unknown => undefined) {
  const program = await startProgram(slowDrive);
  before(program.folders.home);
  const { press, pen, inked } = await useHands(await program.board());
  program.choose(join(program.folders.documents, "lesson.quillet"));
  const inMenu = async (command: string) => {
    await press("menu");
    await press(command);
  };
  const save = () => inMenu("save");
  await save();
  return {
    program,
    folder: program.folders.documents,
    save,
    exit: () => inMenu("exit"),
    write: () => pen([300, 300], [600, 300]),
    inked: async () => (await inked()).length,
  };
}

async function saveMeeting(before = (_home: string): unknown => undefined) {
  const { program, write, press, ink } = await startMeeting([{ position: 5 }], slowDrive);
  before(program.folders.home);
  await write(0, [0.2, 0.5], [0.4, 0.5]);
  const save = () => press("save");
  await save();
  return {
    program,
    folder: join(program.folders.desktop, "UserFile"),
    save,
    exit: () => press("exit"),
    write: () => write(0, [0.2, 0.2], [0.4, 0.2]),
    inked: async () => (await ink()).area,
  };
}

test.each([
  ["lesson", saveLesson, /^lesson.quillet$/],
  ["meeting", saveMeeting, /^[\d-]+.pdf$/],
])(
  "Save and Exit have people wait while a %s is uploaded, and the program ends with it",
  async (_name, start, name) => {
    const { program, folder, save, exit, write, inked } = await start();
    const files = () => readdirSync(folder).join();
    await expect.poll(files).toMatch(/^\.[^,]+\.tmp$/);
    const page = await program.board();
    const before = await inked();
    await save();
    await page.locator("#file-wait").getByText("Please wait…").waitFor();
    // People write on meanwhile.
    await write();
    await expect.poll(inked).toBeGreaterThan(before);
    await exit();
    await page.locator("#please-wait").getByText("Please wait…").waitFor();
    // Whoever presses again or closes the window does no harm.
    await exit();
    await program.close(page);
    writeFileSync(join(program.folders.home, "uploaded"), "");
    expect(await program.exited).toBe(0);
    expect(files()).toMatch(name);
  },
);

test.each([
  ["lesson", saveLesson],
  ["meeting", saveMeeting],
])("whoever writes on reads that a %s wasn't saved, and may save it again or leave", async (_name, start) => {
  const { program, folder, save, exit, write, inked } = await start();
  const page = await program.board();
  const notice = page.locator("#prompt-backdrop");
  writeFileSync(join(program.folders.home, "full"), "");
  await notice.getByText("Save failed").first().waitFor();
  const before = await inked();
  await write();
  await expect.poll(inked).toBeGreaterThan(before);
  expect(await notice.count()).toBe(1);
  writeFileSync(join(program.folders.home, "uploaded"), "");
  program.choose(join(folder, "again.quillet"));
  await save();
  await notice.getByText("Save successful").waitFor();
  expect(await notice.count()).toBe(1);
  await notice.getByRole("button").click();
  rmSync(join(program.folders.home, "uploaded"));
  program.choose(join(folder, "late.quillet"));
  await save();
  await notice.getByText("Save failed").first().waitFor();
  await write();
  // It came a moment ago, and nobody may have read it.
  await exit();
  await page.locator("#prompt-backdrop:not(.aside)").waitFor();
  // The program may be gone before the click is reported.
  await notice
    .getByRole("button")
    .click()
    .catch(() => {});
  expect(await program.exited).toBe(0);
});

test.skipIf(process.platform === "win32").each([
  ["lesson", saveLesson],
  ["meeting", saveMeeting],
])(
  "people may leave a %s without a file that a drive never takes, and write until they do",
  async (_name, start) => {
    const { program, folder, exit, write, inked } = await start((home) =>
      execFileSync("mkfifo", [join(home, "hangs")]),
    );
    await expect.poll(() => readdirSync(folder).join()).toMatch(/^\.[^,]+\.tmp$/);
    const page = await program.board();
    const before = await inked();
    await page.clock.install();
    await exit();
    await page.clock.fastForward(60_000);
    const leave = page.locator("[data-choice=discard]");
    await leave.waitFor();
    await write();
    await page.clock.runFor(1000);
    expect(await inked()).toBeGreaterThan(before);
    await leave.click();
    await program.exited;
    expect(readdirSync(folder)).toEqual([]);
  },
);
