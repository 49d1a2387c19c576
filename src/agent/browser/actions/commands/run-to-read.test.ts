import { afterEach, expect, it } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { runToRead } from "./run-to-read.ts";

afterEach(() => setShellBridge(null));

it("runs all that is asked for, but few at once", async () => {
  let [running, most] = [0, 0];
  setShellBridge({
    async coderRunScript({ command = "" }) {
      most = Math.max(most, ++running);
      await Promise.resolve();
      running--;
      if (command === "5") throw new Error("No such folder");
      return { exitCode: 0, stdout: command };
    },
  } as unknown as ShellBridge);
  const numbers = Array.from({ length: 60 }, (_, place) => String(place));
  const runs = await Promise.all(numbers.map((number) => runToRead(number, "/tea")));
  expect(runs.map((run) => run?.stdout)).toEqual(numbers.map((number) => (number === "5" ? undefined : number)));
  expect(most).toBeLessThan(20);
});
