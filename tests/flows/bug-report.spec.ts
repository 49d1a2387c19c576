/*
 * Makes a page in the dock fail in two ways, by a request that isn't found and by an uncaught
 * error, then copies the bug report from the context menu and reads it from the clipboard. The
 * report must name both failures but hide the key in the address.
 */
import type { DockedWebviewElement } from "../../src/platform/docked-webview/docked-webview-element.ts";
import { expect, test } from "./studio.ts";

test("the owner copies what went wrong on a page, without its keys", async ({ context, page, studio }) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await studio.open(page);
  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.getByLabel("Address or search").fill("http://booking.test/");
  await page.keyboard.press("Enter");
  const docked = page.locator("docked-webview");
  // A script can fail while the page is still loading. The empty string lets the poll go on
  // instead of ending the test.
  const run = (script: string) => docked.evaluate((view, code) => (view as DockedWebviewElement).executeJavaScript(code), script).catch(() => "");
  await expect.poll(() => run("document.title")).toBe("Booking");
  // The timer makes the error an uncaught one of the page, not a rejected promise. It comes after
  // the answer to the request, so the loop below can wait for the error alone.
  await run(`fetch("/missing?api_key=s3cret&room=4").then(() => void setTimeout(() => { throw new Error("No room left"); }))`);
  let report = "";
  // The page's errors are on their way for a moment.
  await expect(async () => {
    await docked.click({ button: "right", position: { x: 200, y: 300 } });
    await expect(page.getByRole("menuitem", { name: "Send to coding program" })).toBeDisabled({ timeout: 3000 });
    await page.getByRole("menuitem", { name: "Copy bug report" }).click();
    await expect(page.getByText("The bug report is on the clipboard.")).toBeVisible();
    report = await page.evaluate(() => navigator.clipboard.readText());
    expect(report).toContain("No room left");
  }).toPass();
  // Just the value of the key is replaced: its name and the harmless "room=4" stay readable.
  expect(report).toMatch(/`HTTP 404` `GET` `http:\/\/booking\.test\/missing\?api_key=\[REDACTED\]&room=4`/);
  expect(report).not.toContain("s3cret");
});
