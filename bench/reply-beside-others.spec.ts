/*
 * Times how long the page's thread works to draw one long streamed reply with three drawers, one
 * after the other in the same page, and holds our own time against the other two.
 */
import { test, type Page } from "@playwright/test";
import { openBuiltPage } from "./built-page.ts";
import { report } from "./figures.ts";
import { longReplyInPieces } from "./long-reply.ts";
import { measureWork, sum } from "./page-work.ts";
import type { Drawer } from "./reply-page/reply-page.ts";

test("a reply of 60 KB in 600 pieces, beside what others draw it with", async ({ page }) => {
  test.setTimeout(300_000);
  const clearAway = await openBuiltPage(page, "reply-page");

  const reactMarkdown = await measure(page, "react-markdown");
  const streamdown = await measure(page, "streamdown");
  const ours = await measure(page, "ours");
  // The limit moves with what was just measured: if react-markdown took 900 ms, ours may take 450.
  report("Drawing a streamed reply, beside half the time of react-markdown", ours, "ms", { atMost: Math.round(reactMarkdown / 2) });
  report("Drawing a streamed reply, beside the time of streamdown", ours, "ms", { atMost: Math.round(streamdown) });

  await clearAway();
});

/** The time that the page's thread worked on it, in milliseconds. */
async function measure(page: Page, drawer: Drawer): Promise<number> {
  // The drawer and the pieces go over as arguments, because a function that runs in the page
  // cannot see this module's variables.
  const draw = () => page.evaluate(([which, pieces]) => window.drawReply(which, pieces), [drawer, longReplyInPieces()] as const);
  return sum(await measureWork(page, draw));
}
