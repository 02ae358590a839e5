import { expect, test, vi } from "vitest";
import { createFailure, notify } from "./notice.ts";
import { ask } from "./prompt.ts";

vi.mock("./prompt.ts", () => ({ ask: vi.fn() }));

test("a notice that is told again shows once, and anew when the work was begun anew", async () => {
  const open = new Set<object>();
  vi.mocked(ask).mockImplementation((options) => {
    open.add(options);
    return new Promise((resolve) => {
      options.bind?.((id) => {
        open.delete(options);
        // The AI window comes back first.
        setTimeout(resolve, 10, id);
      });
    });
  });
  const failure = createFailure();
  const tell = () => void failure.tell("message.start_fail", { mark: "error" });
  tell();
  tell();
  void notify("message.start_fail");
  expect([open.size, vi.mocked(ask).mock.calls.length]).toEqual([1, 1]);
  failure.forget();
  expect(open.size).toBe(0);
  tell();
  await new Promise((resolve) => setTimeout(resolve, 20));
  tell();
  expect([open.size, vi.mocked(ask).mock.calls.length]).toEqual([1, 2]);
});
