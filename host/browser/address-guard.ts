import type { Protocol } from "devtools-protocol";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { BlockedHosts } from "./blocked-hosts.ts";
import type { DevToolsSession } from "./page-session.ts";

/**
 * Every document that any page or frame of this browser asks for is judged first, and again at each redirect; so is everything
 * else that is meant for a blocked host. Gives back what ends the latter.
 */
export async function guardAddresses(browser: DevToolsSession, blockedHosts = new BlockedHosts()): Promise<() => void> {
  const answer = async ({ requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent) => {
    const isRefused = blockedHosts.includes(request.url) || (resourceType === "Document" && checkNavigationBlocklist(request.url));
    if (isRefused) return browser.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
    return browser.send("Fetch.continueRequest", { requestId });
  };
  const watch = async () => {
    const patterns = [{ resourceType: "Document" as const }, ...blockedHosts.urlPatterns.map((urlPattern) => ({ urlPattern }))];
    await browser.send("Fetch.enable", { patterns });
  };
  // The page may have turned elsewhere in the meantime.
  browser.on("Fetch.requestPaused", (paused) => void answer(paused).catch(() => {}));
  await watch();
  // The browser may be closing.
  return blockedHosts.onChange(() => watch().catch(() => {}));
}
