/*
 * Puts together the full text of a page for the model, from parts that other modules word. The
 * menu routes are worked out first, because both the element list and its fallback line depend on
 * them. Page facts and elements go through wrappers that are given the page's address, while
 * headings and the agent's own state stand outside. The order of the array is the order in which
 * the model reads.
 */
import type { DockedBrowserAgent } from "../core/contract.ts";
import { listKnownRoutes } from "./known-routes.ts";
import { describeOwnersWork } from "./owners-work.ts";
import { alertLine, buildAccountCheckBanner, chatDatesLine, devErrorLines, environmentLine, listPageWords } from "./page-banners.ts";
import { describeElements, textBesideElements, usableIn, type PageReading } from "./page-reading.ts";
import { addressLabel, readingStart, textStart } from "./reading-marks.ts";
import { showVisibleText } from "./show-text.ts";
import { buildVerificationInputHints } from "./verification-hints.ts";
import { wrapElementLines, wrapPageFacts } from "./wrap-page-text.ts";

/** The page as the model reads it, beside its `pageNotes`. Empty lines are left out. `aiAnswer` is what an AI chat has answered last. */
export function composeSnapshot(agent: DockedBrowserAgent, page: PageReading, aiAnswer = ""): string {
  const { url, title, text } = page;
  const routes = listKnownRoutes(page.documents.flatMap(usableIn));
  // The route numbers are handed over so that the element list can take into account what the
  // routes block already shows.
  const elementLines = describeElements(page, routes.named);
  // The agent is passed along with the address, and two parts come back: `news` goes above the
  // text heading and `shown` below it.
  const { shown, news } = showVisibleText(agent, url, textBesideElements(page));
  const subTabs = listPageWords(agent.currentActiveSubTabs);
  const lines = [
    readingStart,
    environmentLine(agent, url),
    buildVerificationInputHints({ url, title, bodyText: text, segmentedGroups: page.codeGroups }),
    buildAccountCheckBanner(agent, page),
    agent.describeRealChromeProfile(page),
    wrapPageFacts([
      alertLine(page),
      chatDatesLine(page),
      `CURRENT PAGE TITLE: ${title}`,
      subTabs && `ACTIVE SUB-TAB / VIEW: ${subTabs}`,
      routes.block,
    ], url),
    addressLabel + url,
    `BROWSER CONTROL MODE: ${agent.controlMode.toUpperCase()}`,
    devErrorLines(agent, page),
    `--- INTERACTIVE ELEMENTS ON SCREEN (use target: "#ID" or exact text with click / type tools) ---`,
    elementLines ? wrapElementLines(elementLines, url) : `(No ${routes.block ? "other " : ""}interactive elements detected yet)`,
    describeOwnersWork(page),
    news,
    aiAnswer,
    textStart,
    shown,
  ];
  // Parts with nothing to say are empty or missing, and are dropped here so that they leave no
  // blank lines.
  return lines.filter(Boolean).join("\n");
}
