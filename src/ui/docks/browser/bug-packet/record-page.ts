/*
 * Makes the bug report of a docked page. writeBugReport runs readPage inside the page to get its
 * records and visible text, adds the agent's steps on the same host, and passes all of it to the
 * packet builder. faultsIn does the translation in between: it picks out of the raw records what
 * went wrong and gives it the builder's shape.
 */
import { entriesOfCompany } from "#agent/browser/core/activity-log.ts";
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { callInTab } from "#agent/browser/page/call-in-tab.ts";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { PageRecords } from "#common/operations/page-records.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { buildFlightRecorderBugPacket, type FlightRecorderFault } from "./build-bug-packet.ts";

const longestWaitMs = 5000;
const errorMark = "[error] ";

/** What a page has run into and what the agent did there, for somebody who mends it. Throws where the page doesn't answer. */
export async function writeBugReport(
  page: DockedWebviewElement,
  { activityLog, tabs, tabWebviews, getActiveProjectIdentityLock }: Pick<DockedBrowserAgent, "activityLog" | "tabs" | "tabWebviews" | "getActiveProjectIdentityLock">,
): Promise<string> {
  // The wait is bounded, since a page that hangs would otherwise hold up the report.
  const answer = await callInTab(page, readPage, [], longestWaitMs);
  if (!answer.ok) throw new Error(answer.error);
  // A page without records or text still gets a report, one that says nothing was recorded.
  const { records = {}, text = "" } = answer.value ?? {};
  const url = page.getURL();
  // Two companies may have their shops at the same service.
  const company = tabs.find(({ id }) => tabWebviews.get(id) === page)?.companyEntityId ?? getActiveProjectIdentityLock().companyEntityId;
  // The log may hold the company's steps on other sites, which would mislead whoever mends this
  // page.
  const steps = entriesOfCompany(activityLog, company).filter((entry) => isSamePlace(entry.url, url));
  // The packet keeps the end of each list as the latest, which is why the steps are turned round
  // before they go in.
  const { markdown } = buildFlightRecorderBugPacket({
    url, title: page.getTitle(), faults: faultsIn(records), domExcerpt: text,
    recentDomActions: steps.map(({ actionType, summary }) => `${actionType}: ${summary}`).toReversed(),
  });
  // Goes over the finished text once more, so that it also covers the parts the builder puts in as
  // they are.
  return scrubSensitiveText(markdown).scrubbedText;
}

/** Runs in the page. */
function readPage(): { records: Partial<PageRecords>; text: string } {
  // Uses only what the page itself has, no constant of this module. The 5000 characters bound what
  // travels back; the packet later cuts them to 1200.
  return { records: (globalThis as { __vyraDevTools?: PageRecords }).__vyraDevTools ?? {}, text: (document.body?.innerText ?? "").slice(0, 5000) };
}

/**
 * The faults come grouped by source, not by time: requests, then console errors, then exceptions.
 */
export function faultsIn({ networkCalls = [], consoleLogs = [], exceptions = [] }: Partial<PageRecords>): FlightRecorderFault[] {
  // An empty array drops the line: "[warning] old" vanishes, while "[error] No tea" becomes "No
  // tea".
  const errors = consoleLogs.flatMap((line) => (line.startsWith(errorMark) ? line.slice(errorMark.length) : []));
  return [
    ...networkCalls.filter(({ ok }) => !ok).map(({ method, url, status, error }): FlightRecorderFault => ({
      kind: status > 0 ? "http_error" : "network_error", method, url, errorText: error, ...(status > 0 && { statusCode: status }),
    })),
    ...errors.map((line) => thrown("console_error", line)),
    ...exceptions.map((line) => thrown("runtime_exception", line)),
  ];
}

function thrown(kind: FlightRecorderFault["kind"], line: string): FlightRecorderFault {
  // The first line is the message and the rest is the stack. "TypeError: x" followed by an
  // indented "at pay (cart.js:3)" gives the message "TypeError: x" and that one frame without its
  // indent. A single line gets no stackTrace at all.
  const [errorText = "", ...stack] = line.split("\n");
  return { kind, errorText, ...(stack.length > 0 && { stackTrace: stack.map((frame) => frame.trim()).join("\n") }) };
}

function isSamePlace(one: string, other: string): boolean {
  // The host includes the port, while path and query make no difference.
  return URL.parse(one)?.host === URL.parse(other)?.host;
}
