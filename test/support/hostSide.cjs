// Loaded into the host of a tested program before anything else.

// Until the board shows, the steps of the splash pass ten times as fast, so that a test needn't sit through it. Limits
// stay as they are, since a busy machine may need them, and a test that sits through the splash must not meet its limit.
const setTimer = globalThis.setTimeout;
const steady = (ms) => ms;
const splashSteps = [400, 1000, 2000];
const paces = {
  yes: (ms) => (splashSteps.includes(ms) ? ms / 10 : ms),
  no: (ms) => (ms === 8000 ? ms * 10 : ms),
};
let pace = paces[process.env.TEST_HURRY] ?? steady;

// By their length in ms, the timers that wait for the test when their time has come.
const held = new Map(JSON.parse(process.env.TEST_HELD_TIMERS ?? "[]").map((ms) => [ms, []]));
const hurried = new Set();
const timers = {
  hurry: (ms) => void hurried.add(ms),
  hold: (ms) => void held.set(ms, []),
  due: (ms) => held.get(ms).length,
  release(ms) {
    const due = held.get(ms);
    held.delete(ms);
    for (const run of due) run();
  },
};
function unlessHeld(run, ms) {
  if (!held.has(ms)) return run;
  return (...args) => (held.has(ms) ? held.get(ms).push(() => run(...args)) : run(...args));
}

globalThis.setTimeout = Object.assign(
  (run, ms, ...args) =>
    setTimer(unlessHeld(run, ms), hurried.has(Math.round(ms)) ? ms / 5 : pace(ms), ...args),
  setTimer,
);
process.on("message", (message) => {
  if (message.control === "timers") {
    const [step, ms] = message.args;
    process.send({ answered: message.id, result: timers[step](ms) });
  }
  if (message.clock === "steady") pace = steady;
  if (message.signal) process.emit(message.signal);
});

// A test that was killed leaves no program behind.
process.on("disconnect", () => process.exit(1));
process.channel.unref();
