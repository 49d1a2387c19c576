/*
 * Starts a real Chromium with a fresh profile folder, runs one script in a page over the pipe, and
 * checks that closing the browser rejects a command still unanswered.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { chromiumForTests } from "../../tests/world/chromium-for-tests.ts";
import { BrowserProcess } from "./browser-process.ts";

test("a started browser opens a page, answers scripts and ends when asked", async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), "daravor-browser-"));
  const browser = new BrowserProcess({ executable: chromiumForTests(), profileFolder });
  const { targetId } = await browser.browser.send("Target.createTarget", { url: "about:blank" });
  const { sessionId } = await browser.browser.send("Target.attachToTarget", { targetId, flatten: true });
  const page = browser.pipe.session(sessionId);
  const { result } = await page.send("Runtime.evaluate", { expression: "'é'.repeat(70000).length" });
  expect(result.value).toBe(70000);
  const hanging = page.send("Runtime.evaluate", { expression: "new Promise(() => {})", awaitPromise: true });
  // This promise never settles in the page, so the command can only fail. Its rejection is
  // expected alongside the closing, so a handler is already attached when it comes.
  await Promise.all([browser.close(), expect(hanging).rejects.toThrow()]);
  rmSync(profileFolder, { recursive: true, force: true });
});
