// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { studioWorks, workInStudio } from "./use-studio-work.ts";

it("draws one face at a time for a bot, and keeps what has come of it for who looks later", async () => {
  // Each call of `draw` puts its own resolver here, so the test decides when the drawing ends.
  let end = (_message: string) => {};
  const draw = vi.fn(() => new Promise<string>((resolve) => (end = resolve)));
  const first = workInStudio("face of ann", "Drawing", draw);
  // Returns at once, since the first work isn't done; otherwise this await would hang.
  await workInStudio("face of ann", "Drawing", draw);
  expect([draw.mock.calls.length, studioWorks.getState()]).toEqual([1, { "face of ann": { status: "Drawing", isDone: false } }]);
  end("Ann has a new face.");
  await first;
  expect(studioWorks.getState()).toEqual({ "face of ann": { status: "Ann has a new face.", isDone: true } });
  // A rejected work also ends as done, with its reason as the status, which frees the name for the
  // next call.
  await workInStudio("face of ann", "Drawing", () => Promise.reject(new Error("No room.")));
  expect(studioWorks.getState()).toEqual({ "face of ann": { status: "No room.", isDone: true } });
  void workInStudio("face of ann", "Drawing", draw);
  expect(draw).toHaveBeenCalledTimes(2);
});
