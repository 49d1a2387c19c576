/*
 * Opens a page in a fresh Chromium and listens over the DevTools protocol for errors and failed
 * requests. The listeners are set on an empty page, before the navigation, so that nothing from
 * the start of the real page is missed. A navigation error, the load event or the time limit then
 * decides the outcome, and what was gathered goes along in each case.
 */
import { once } from "node:events";
import { setTimeout as pause } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { findChromium } from "../browser/find-chromium.ts";
import { ProfileBrowser } from "../browser/profile-browser.ts";
import { explainFailure } from "../views/page-address.ts";
import { consoleText } from "../views/page-console.ts";
import { Findings, longestLoadMs, settleMs, type VisitPage } from "./engine-visit.ts";

export const visitInChromium: VisitPage = async (url, { profileFolder, chromiumFlags }) => {
  const browser = await ProfileBrowser.start({
    executable: findChromium() ?? "", profileFolder, downloadsFolder: profileFolder, extraFlags: chromiumFlags, onPopup: ({ page }) => page.close(),
  });
  const [errors, requests] = [new Findings(), new Findings()];
  try {
    const page = await browser.openPage("about:blank");
    page.eachFrame((session) => {
      // A failed load names only the number of its request, so the address is kept from the moment
      // it was sent.
      const addresses = new Map<string, string>();
      session.on("Runtime.exceptionThrown", ({ exceptionDetails }) => errors.add(...describe(exceptionDetails)));
      session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
        if (type === "error") errors.add(consoleText(args), placeOf(stackTrace?.callFrames[0]));
      });
      session.on("Network.requestWillBeSent", ({ requestId, request }) => void addresses.set(requestId, request.url));
      session.on("Network.responseReceived", ({ response }) => void (response.status >= 400 && requests.addRequest(response.url, response.status)));
      session.on("Network.loadingFailed", ({ requestId, errorText, canceled }) => {
        // Canceled requests were given up by the page or the browser and are no failures.
        if (!canceled) requests.addRequest(addresses.get(requestId) ?? "", errorText);
      });
      for (const domain of ["Runtime.enable", "Network.enable"] as const) session.send(domain).catch(() => {});
    });
    page.begin();
    await page.begun;

    const loaded = new EventTarget();
    page.session.on("Page.loadEventFired", () => loaded.dispatchEvent(new Event("load")));
    // Armed before the navigation, since the load event could otherwise pass unheard. The time
    // limit turns into false here instead of a rejection, so the findings up to then still get
    // reported.
    const loading = once(loaded, "load", { signal: AbortSignal.timeout(longestLoadMs) }).then(() => true, () => false);
    const startedAt = performance.now();
    const { errorText } = await page.session.send("Page.navigate", { url });
    // With an error text no load is awaited, so a refused connection doesn't cost 45 seconds.
    const isLoaded = !errorText && (await loading);
    const loadMs = Math.round(performance.now() - startedAt);
    if (isLoaded) await pause(settleMs);
    const seen = { consoleErrors: errors.all, failedRequests: requests.all };
    return isLoaded ? { loaded: true, loadMs, ...seen } : { loaded: false, error: errorText ? explainFailure(url, errorText) : "The page has not loaded in time.", ...seen };
  } finally {
    await browser.close();
  }
};

/**
 * "TypeError: a is null" followed by lines with "at" keeps only the first part. A thrown text has
 * no description: throw "no" becomes "Uncaught no".
 */
function describe({ text, exception, url, lineNumber, columnNumber, stackTrace }: Protocol.Runtime.ExceptionDetails): string[] {
  // The rest of a description is the way through the code.
  const message = exception?.description?.split("\n    at ")[0] ?? `${text} ${String(exception?.value ?? "")}`;
  // Errors without a stack, such as those in syntax, still carry an address and position of their
  // own.
  return [message, placeOf(stackTrace?.callFrames[0] ?? { url: url ?? "", lineNumber, columnNumber })];
}

function placeOf(place: Pick<Protocol.Runtime.CallFrame, "url" | "lineNumber" | "columnNumber"> | undefined): string {
  return place?.url ? `(${place.url}:${place.lineNumber + 1}:${place.columnNumber + 1})` : "";
}
