/*
 * Works the system panel against a real process and real windows. The first test starts a
 * listening program, finds its card by the path and ends it from there. The second moves the
 * guard's figures to a small window and expects the full view to be offered again afterwards.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { wholeStudio } from "./chat-screen.ts";
import { expect, test } from "./studio.ts";

test("the owner finds a program that others can reach, and ends it", async ({ page, studio }) => {
  test.skip(process.platform !== "linux", "elsewhere the guard doesn't see that");
  const folder = mkdtempSync(join(tmpdir(), "guard-flow-"));
  const program = join(folder, "helper");
  // A copy of Node in a fresh folder has a path that no other process shares, so its card can't be
  // mistaken.
  copyFileSync(process.execPath, program);
  const script = 'require("net").createServer().listen(0, "0.0.0.0"); setTimeout(() => process.exit(), 120000)';
  // Started by nobody who still runs, as what comes by itself is.
  execFileSync("sh", ["-c", '"$0" -e "$1" >/dev/null 2>&1 &', program, script]);
  await studio.open(page);
  await wholeStudio(page);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.evaluate(() => dispatchEvent(new CustomEvent("daravor-open-right-dock", { detail: "system" })));
  const card = page.getByRole("article").filter({ hasText: program });
  await expect(card).toContainText("other computers can reach it");
  await card.getByRole("button", { name: "Compute & Copy SHA-256" }).click();
  await expect(card.getByRole("button", { name: /^SHA256: [\da-f]{12}…$/ })).toBeVisible();
  // The first press only asks; the second, which names the program, ends it.
  await card.getByRole("button", { name: /^End PID/ }).click();
  await card.getByRole("button", { name: "End helper" }).click();
  await expect(card).toHaveCount(0);
  await page.getByRole("tab", { name: "Processes" }).click();
  await page.getByRole("tab", { name: "What was done" }).click();
  await expect(page.getByText(/^The owner ended helper/)).toBeVisible();
  rmSync(folder, { recursive: true });
});

test("the guard's own window stays above the others, and comes back from there", async ({ page, studio }) => {
  await studio.open(page);
  await page.goto(`${new URL(page.url()).origin}/?popout=system`);
  // Waiting starts before the click, so that the new window's event isn't missed.
  const small = page.context().waitForEvent("page");
  await page.getByRole("button", { name: "Show only the figures" }).click();
  const inFront = await small;
  await expect(inFront.getByText("Processor")).toBeVisible();
  await expect(page.getByText("Close that one, and it comes back here.")).toBeVisible();
  // The window may be gone before the click has ended.
  await inFront.getByRole("button", { name: "Keep above all windows" }).click().catch(() => {});
  await expect(page.getByRole("button", { name: "Show everything" })).toBeVisible();
});
