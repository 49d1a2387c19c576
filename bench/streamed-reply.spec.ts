/*
 * Watches the studio while a long reply streams in, once left alone and once with somebody typing.
 * Both tests have a scripted model send the reply and begin to measure when its first heading
 * shows. The first counts the page's work and how far things jump; the second takes the time from
 * each key to the picture after it. The observers run in the page and leave their figures on
 * `window`, where the test collects them.
 */
import type { Page } from "@playwright/test";
import { test } from "../tests/flows/studio-with-model.ts";
import type { ReplyScript } from "../tests/world/models/reply-script.ts";
import { report } from "./figures.ts";
import { longReplyInPieces } from "./long-reply.ts";
import { measureWork } from "./page-work.ts";

declare global {
  interface Window {
    /** From each key to the picture that shows it. */
    keyWaits: number[];
    /** How far things jumped, as browsers score it: 1 for the whole window by its height. */
    jumps: number;
  }
}

test("a reply of 60 KB that arrives in 600 pieces", async ({ page, studio, model }) => {
  await studio.open(page);
  await askForLongReply(page, model);
  // Starts after the first words, so the jump from an empty chat to a reply does not count.
  await page.evaluate(watchJumps);
  // Playwright's own looking would take the time that is measured here.
  const untilItEnds = () =>
    page.evaluate(async () => {
      const isAtWork = () => document.querySelector('button[aria-label^="Stop"]') !== null;
      // Looks from inside the page and only twice a second, which costs it next to nothing. The
      // measuring may therefore run up to half a second beyond the reply.
      do await new Promise((resolve) => setTimeout(resolve, 500));
      while (isAtWork());
    });

  const works = await measureWork(page, untilItEnds);
  report("Longest work while a reply streams", works[0] ?? Number.NaN, "ms", { atMost: 16 });
  report("Works of more than 16 ms while it streams", works.filter((time) => time > 16).length, "times", { atMost: 0 });
  report("Jumps while it streams", await page.evaluate(() => window.jumps), "of the window", { atMost: 0.01 });
});

test("typing while a long reply streams in", async ({ page, studio, model }) => {
  // The listener must be there before the studio loads, which is why this is an init script and
  // `watchJumps` is not.
  await page.addInitScript(watchKeys);
  await studio.open(page);
  await askForLongReply(page, model);
  // Goes to whatever has the focus, which is the composer that was just used. Thirty letters at
  // 120 ms take about 3.6 seconds, while 600 pieces at 10 ms take at least six.
  await page.keyboard.type("And what did all of that cost?", { delay: 120 });
  const waits = await page.evaluate(() => window.keyWaits);
  report("Longest wait for a typed letter while a reply streams", Math.max(...waits), "ms", { atMost: 50 });
});

/** Ends when the first words are there. */
async function askForLongReply(page: Page, model: ReplyScript): Promise<void> {
  const pieces = longReplyInPieces();
  model.say("", { pieces, pauseMs: 10 });

  const composer = page.getByRole("textbox", { name: /^Message to/ });
  await composer.fill("Tell me everything");
  await composer.press("Enter");
  // The heading may come again further down, and Playwright refuses to wait for a locator that
  // fits several elements.
  await page.getByRole("heading", { name: "Findings" }).first().waitFor();
  // Forgets the Enter that sent the message, which is no typing during the reply.
  await page.evaluate(() => (window.keyWaits = []));
}

/** Runs in the studio's page. */
function watchJumps(): void {
  window.jumps = 0;
  // Sees only shifts from now on, as earlier ones would have to be asked for with `buffered`.
  new PerformanceObserver((list) => {
    for (const entry of list.getEntries()) window.jumps += (entry as PerformanceEntry & { value: number }).value;
  }).observe({ type: "layout-shift" });
}

/** Runs in the studio's page. */
function watchKeys(): void {
  window.keyWaits = [];
  // Capturing lets it see the key before the studio's own handlers, even if one of them stops the
  // event.
  addEventListener(
    "keydown",
    ({ timeStamp }) =>
      requestAnimationFrame(() => {
        // The callback above runs just before the picture is drawn. A message posted from there
        // arrives as a task of its own after that drawing, so the wait includes it. `timeStamp`
        // and `performance.now()` share one clock.
        const afterPicture = new MessageChannel();
        afterPicture.port1.onmessage = () => window.keyWaits.push(performance.now() - timeStamp);
        afterPicture.port2.postMessage(null);
      }),
    { capture: true },
  );
}
