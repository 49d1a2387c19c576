import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import type { DevToolsSession } from "./page-session.ts";

/** Every document that any page or frame of this browser asks for is judged first, and again at each redirect. */
export async function guardAddresses(browser: DevToolsSession): Promise<void> {
  browser.on("Fetch.requestPaused", ({ requestId, request }) => {
    const answer = checkNavigationBlocklist(request.url)
      ? browser.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" })
      : browser.send("Fetch.continueRequest", { requestId });
    // The page may have turned elsewhere in the meantime.
    answer.catch(() => {});
  });
  await browser.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] });
}
