/*
 * Adds up the script bodies that the studio's first load brings over the network, in the size they
 * are sent.
 */
import { test } from "../tests/flows/studio.ts";
import { report } from "./figures.ts";

test("script of the first page load", async ({ page, studio }) => {
  const sizes: Promise<number>[] = [];
  page.on("requestfinished", (request) => {
    // Sizes come later than the event, so the promises are collected and awaited together.
    if (request.resourceType() === "script") sizes.push(request.sizes().then(({ responseBodySize }) => responseBodySize));
  });
  await studio.open(page);
  await page.waitForLoadState("networkidle");
  const bytes = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  report("Script of the first page load, as it is sent", bytes / 1024, "KB", { atMost: 250 });
});
