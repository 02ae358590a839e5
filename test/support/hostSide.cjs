// Loaded into the host of a tested program before anything else.

// Until the board shows, long waits pass ten times as fast, so that a test needn't sit through the splash.
// A test that does sit through it must not meet the limit for a splash that hangs, however busy the machine is.
const setTimer = globalThis.setTimeout;
const steady = (ms) => ms;
const paces = { yes: (ms) => (ms >= 400 ? ms / 10 : ms), no: (ms) => (ms >= 8000 ? ms * 10 : ms) };
let pace = paces[process.env.TEST_HURRY] ?? steady;
globalThis.setTimeout = Object.assign((run, ms, ...args) => setTimer(run, pace(ms), ...args), setTimer);
process.on("message", (message) => {
  if (message.clock === "steady") pace = steady;
  if (message.signal) process.emit(message.signal);
});

// A test that was killed leaves no program behind.
process.on("disconnect", () => process.exit(1));
process.channel.unref();
