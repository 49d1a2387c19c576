/*
 * Turns an address into a reading of its page without a browser, and says when a browser is needed
 * after all. `fetchDocument` loads the text, `readHtml` takes it apart, and the wall check judges
 * the result. Failures come back as a result with `ok: false`.
 */
import { checkChallengeWallPause } from "#common/net/challenge-wall.ts";
import type { HeadlessFetchResult, PageFetchOperations } from "#common/operations/page-fetch-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { fetchDocument, type FetchOptions } from "./fetch-document.ts";
import { readHtml } from "./read-html.ts";

/** Pages with less to read than this, and with scripts, are made by those. */
const shortestText = 200;
const operations: PageFetchOperations = { headlessFetchPage: (address) => headlessFetchPage(address) };

export const pageFetchFamily: OperationFamily = () => operations;

export async function headlessFetchPage(address: string, options?: FetchOptions): Promise<HeadlessFetchResult> {
  try {
    const { url, status, contentType, isGuarded, text: html } = await fetchDocument(address, options);
    // Other types, such as pictures, are left to the browser with no text at all. An empty type
    // passes and is read as HTML below.
    if (!/^(?:text\/|application\/(?:json|xhtml|xml))|^$/i.test(contentType)) return { ok: true, url, needsFullBrowser: true };
    const isHtml = /html|^$/i.test(contentType);
    // Plain text and JSON have no tags to read, so their beginning is taken as it is.
    const page = isHtml ? readHtml(html, url) : { title: "", text: html.slice(0, 20_000), elements: "", hasScripts: false };
    const { title, text: bodyText, elements, hasScripts } = page;
    const wall = checkChallengeWallPause({ url, title, bodyText, isFullPageChallenge: isGuarded, hasEmbeddedTurnstile: false });
    // These still count as `ok`, which turns false from 500 on.
    const isRefused = status === 401 || status === 403 || status === 429;
    return {
      ok: status < 500, url, title, bodyText, elements,
      isSecurityBlocked: wall.isFullChallengeWall,
      // A refusal may only mean this way of asking.
      needsFullBrowser: isRefused || (hasScripts && bodyText.length < shortestText),
      ...(status >= 500 && { error: `The site answered with an error (${status}).` }),
    };
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
}
