// Loaded into the host of a tested program before anything else.

// Until the board shows, long waits pass ten times as fast, so that a test needn't sit through the splash.
const setTimer = globalThis.setTimeout;
let hurried = process.env.TEST_HURRY === "yes";
globalThis.setTimeout = Object.assign(
  (run, ms, ...args) => setTimer(run, hurried && ms >= 400 ? ms / 10 : ms, ...args),
  setTimer,
);
process.on("message", (message) => {
  if (message.clock === "steady") hurried = false;
});

// A test that was killed leaves no program behind.
process.on("disconnect", () => process.exit(1));
process.channel.unref();
