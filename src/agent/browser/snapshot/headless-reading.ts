/*
 * Words a page that was fetched in the background, either fresh from the fetch or later from the
 * agent's cached snapshot. Both forms wrap title, elements and text with the page's address, and
 * put a phrase in place of missing parts.
 */
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { HeadlessSnapshot } from "./headless-contract.ts";
import { addressLabel, textStart } from "./reading-marks.ts";
import { wrapElementLines, wrapPageFacts, wrapPageText } from "./wrap-page-text.ts";

/**
 * Two minutes, counted from the snapshot's timestamp; at exactly that age it is already too old.
 */
const usableForMs = 120_000;

/** The page that was last read in the background, as long as no other is on screen. */
export function readCachedPage(agent: DockedBrowserAgent): string | null {
  const { viewMode, currentUrl, lastHeadlessSnapshot: page } = agent;
  // The cache counts only while the view is closed. Null leaves it to the caller to get a reading
  // elsewhere.
  if (viewMode !== "closed" || !page || Date.now() - page.timestamp >= usableForMs) return null;
  // The agent goes on in a dock that the owner has closed.
  if (agent.getActiveWebview()?.getURL() === currentUrl) return null;
  return [
    wrapPageFacts([`CURRENT PAGE TITLE: ${page.title} (Headless Cache)`], page.url),
    addressLabel + page.url,
    "--- INTERACTIVE ELEMENTS ON SCREEN ---",
    page.elements ? wrapElementLines(page.elements, page.url) : "(No interactive elements detected)",
    textStart,
    wrapPageText(page.bodyText || "(Empty page text)", page.url),
  ].join("\n");
}

/**
 * For the moment of the fetch, so there is no age check. The tip quotes the address with
 * `JSON.stringify`, which keeps the suggested action valid JSON.
 */
export function describeFetchedPage(page: HeadlessSnapshot): string {
  return [
    "=== 👻 FAST HEADLESS BROWSER RESULT (No Window Opened — Instant Background Fetch) ===",
    wrapPageFacts([`CURRENT PAGE TITLE: ${page.title}`], page.url),
    addressLabel + page.url,
    `(Tip: If the user needs to see this page visually or log in, call <vyra_action>{"tool":"navigate","url":${JSON.stringify(page.url)},"browserMode":"full"}</vyra_action>)`,
    "--- INTERACTIVE LINKS & ELEMENTS ---",
    page.elements ? wrapElementLines(page.elements, page.url) : "(None)",
    "--- PAGE TEXT CONTENT ---",
    wrapPageText(page.bodyText || "(Empty)", page.url),
  ].join("\n");
}
