/*
 * Ends a nested set of RunningParts whose parts note their names in one list, so the order of that
 * list shows who waited for whom.
 */
import { expect, test, vi } from "vitest";
import { RunningParts } from "./running-parts.ts";

test("what started last ends first, and one that fails doesn't keep the others running", async () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  const ended: string[] = [];
  const part = (name: string, end: () => Promise<void> | void = () => {}) => ({
    close: async () => {
      // A rejection here skips the push, so "broken" is missing from the list and shows only as
      // the one logged error.
      await end();
      ended.push(name);
    },
  });
  const running = new RunningParts();
  running.add(part("data"));
  const separate = running.add(new RunningParts({ areSeparate: true }));
  separate.add(part("browser"));
  // It would wait for ever if the browser had to wait for it.
  separate.add(part("engine", () => vi.waitFor(() => expect(ended).toContain("browser"))));
  running.add(part("broken", () => Promise.reject(new Error("no"))));
  running.add(part("server"));
  await running.close();
  expect(ended).toEqual(["server", "browser", "engine", "data"]);
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
