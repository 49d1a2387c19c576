/*
 * Checks that an open page whose scripts can no longer be fetched reloads itself, and that the
 * unsent message is still in the composer afterwards.
 */
import { composer } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

test("a page whose parts are gone after an update loads anew once the owner opens one, with what he has written", async ({ page, studio }) => {
  await studio.open(page);
  await composer(page).fill("Order the tea");
  // While this holds, scripts under /assets/ answer 404. The page's own document request ends it,
  // so the reloaded page gets its scripts.
  let isGone = true;
  await page.route(/\/assets\/.*\.js$/, (route) => (isGone ? route.fulfill({ status: 404 }) : route.continue()));
  // What the page reads to learn which build there is; its own loading goes to the studio.
  await page.route((url) => url.pathname === "/", (route) => {
    if (route.request().resourceType() !== "document") return route.fulfill({ contentType: "text/html", body: '<script type="module" src="/assets/newer.js"></script>' });
    isGone = false;
    return route.continue();
  });
  // Listened for before the click, since the click brings the reload about.
  const loaded = page.waitForEvent("load");
  await page.getByRole("button", { name: "Settings" }).click();
  await loaded;
  await expect(composer(page)).toHaveValue("Order the tea");
});
