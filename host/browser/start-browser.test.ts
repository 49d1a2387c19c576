/*
 * Puts a shell script in the browser's place and checks that startBrowser rejects when no answer
 * comes, on a faked clock that spares the real wait.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { startBrowser } from "./start-browser.ts";

test.each([
  ["never answers", "sleep 600"],
  ["lets go of its connection and stays", "exec 3<&- 4>&-; exec sleep 600"],
])("a browser that starts and %s is waited for 20 seconds", async (_, script) => {
  const folder = mkdtempSync(join(tmpdir(), "daravor-silent-"));
  const executable = join(folder, "browser");
  writeFileSync(executable, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  // setImmediate stays real: each turn of the loop below needs it to let events of the child
  // process through before the clock jumps a second.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  let isWaiting = true;
  const started = expect(startBrowser({ executable, profileFolder: folder })).rejects.toThrow("doesn't answer").finally(() => (isWaiting = false));
  while (isWaiting) {
    await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(1000);
  }
  await started;
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});
