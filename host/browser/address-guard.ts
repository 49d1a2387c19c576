import type { Protocol } from "devtools-protocol";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import type { DevToolsSession } from "./page-session.ts";

/** Is told of each document before it is asked for, which waits for the answer. */
export type HearDocument = (request: Protocol.Network.Request, readCookies: () => Promise<Protocol.Network.Cookie[]>) => Promise<void>;

/** Every document that any page or frame of this browser asks for is judged first, and again at each redirect. */
export async function guardAddresses(browser: DevToolsSession, hearDocument: HearDocument = async () => {}): Promise<void> {
  const readCookies = async () => (await browser.send("Storage.getCookies")).cookies;
  const answer = async ({ requestId, request }: Protocol.Fetch.RequestPausedEvent) => {
    if (checkNavigationBlocklist(request.url)) return browser.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
    await hearDocument(request, readCookies).catch(() => {});
    return browser.send("Fetch.continueRequest", { requestId });
  };
  // The page may have turned elsewhere in the meantime.
  browser.on("Fetch.requestPaused", (paused) => void answer(paused).catch(() => {}));
  await browser.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] });
}
