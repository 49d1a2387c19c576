/*
 * Measures the processor time of looking up a learned way, once right after a page load and then
 * in a run of 100.
 */
import { test } from "@playwright/test";
import { openBuiltPage } from "./built-page.ts";
import { median, report } from "./figures.ts";
import { measureWork, sum } from "./page-work.ts";
import type {} from "./playbook-page/playbook-page.ts";

test("a way among a thousand learned ones", async ({ page }) => {
  const clearAway = await openBuiltPage(page, "playbook-page");
  await page.evaluate(() => window.storePlaybooks());
  const workOf = async (times: number) => sum(await measureWork(page, () => page.evaluate((count) => window.lookUpPlaybooks(count), times)));
  const first: number[] = [];
  const later: number[] = [];
  for (let run = 0; run < 9; run += 1) {
    // A reload drops what the page holds in memory but keeps localStorage, so the next look-up is
    // a first one again.
    await page.reload();
    await page.evaluate(() => window.lookUpPlaybooks(0));
    first.push(await workOf(1));
    // One look-up may be too short to measure well; 50 ms for a hundred give 0.5 each.
    later.push((await workOf(100)) / 100);
  }
  report("First look-up among 1,000 learned ways", median(first), "ms", { atMost: 10 });
  report("Each further one", median(later), "ms", { atMost: 1 });
  await clearAway();
});
