import type { DockedBrowserAgent } from "../core/contract.ts";
import { listKnownRoutes } from "./known-routes.ts";
import { describeOwnersWork } from "./owners-work.ts";
import { alertLine, buildAccountCheckBanner, chatDatesLine, devErrorLines, environmentLine, listPageWords } from "./page-banners.ts";
import { describeElements, textBesideElements, type PageReading } from "./page-reading.ts";
import { showVisibleText } from "./show-text.ts";
import { buildVerificationInputHints } from "./verification-hints.ts";
import { workspaceLine } from "./workspace-line.ts";
import { wrapElementLines, wrapPageFacts } from "./wrap-page-text.ts";

/** The page as the model reads it. Empty lines are left out. `aiAnswer` is what an AI chat has answered last. */
export function composeSnapshot(agent: DockedBrowserAgent, page: PageReading, aiAnswer = ""): string {
  const { url, title, text, elements } = page;
  const routes = listKnownRoutes(elements);
  const elementLines = describeElements(page, routes.named);
  const { shown, news } = showVisibleText(agent, url, textBesideElements(page));
  const subTabs = listPageWords(agent.currentActiveSubTabs);
  const lines = [
    workspaceLine(agent, url),
    environmentLine(agent, url),
    `[🟢 NATIVE GREEN-DOT MOUSE & [#ID] CLICK ENGINE READY (${agent.lastElementBoundingBoxes.length} [#ID] badges on screen)]: Hardware-level sendInputEvent mouse clicks are 100% active and NEVER blocked by Facebook or any website. NEVER claim script execution or top-bar icons are restricted! Call <vyra_action>{"tool":"click","target":"Messenger"}</vyra_action> or <vyra_action>{"tool":"click","target":"#1"}</vyra_action> to move the Green Dot and click.`,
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
    `CURRENT URL: ${url}`,
    `BROWSER CONTROL MODE: ${agent.controlMode.toUpperCase()}`,
    devErrorLines(page),
    `--- INTERACTIVE ELEMENTS ON SCREEN (use target: "#ID" or exact text with click / type tools) ---`,
    elementLines ? wrapElementLines(elementLines, url) : `(No ${routes.block ? "other " : ""}interactive elements detected yet)`,
    describeOwnersWork(page),
    news,
    aiAnswer,
    "--- VISIBLE PAGE TEXT ---",
    shown,
  ];
  return lines.filter(Boolean).join("\n");
}
