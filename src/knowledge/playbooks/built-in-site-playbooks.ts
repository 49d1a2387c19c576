/*
 * Builds a fixed list of read-only ways through well-known sites when the module loads. Each entry
 * passes through the same normalizer, so it has the form of a normalized playbook.
 */
import { normalizeSitePlaybook } from "./playbook-normalizer.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";

/** Known from the start, for pages on which nothing was learned yet. */
export const builtInSitePlaybooks: readonly SitePlaybook[] = [
  readOnlyWay("secure.getjobber.com", "/clients", "Export the list of clients", [
    click("More Actions"),
    { ...click("Export Clients"), popoverFollowUpIntent: "CSV|Export" },
  ]),
  readOnlyWay("secure.getjobber.com", "/invoices", "Find invoices by status and words", [
    click("Status"),
    { action: "type", ariaName: "Search invoices", description: "Search the list" },
  ]),
  readOnlyWay("dashboard.stripe.com", "/payments", "Export the payments of a period", [click("Date and time"), click("Status"), click("Export")]),
];

/**
 * Has to remain a function declaration, like click below: the list above calls both before their
 * lines are reached.
 */
function readOnlyWay(domain: string, urlPathPattern: string, intentSummary: string, stepsJson: PlaybookStep[]): SitePlaybook {
  // "Export the list of clients" becomes "readonly_export_the_list_of_clients", so rewording a
  // summary changes its category too.
  const intentCategory = `readonly_${intentSummary.toLowerCase().replaceAll(" ", "_")}`;
  return normalizeSitePlaybook({ domain, urlPathPattern, intentCategory, intentSummary, stepsJson, workflowKind: "read_only" });
}

function click(label: string): PlaybookStep {
  return { action: "click", exactText: label, ariaName: label, ariaRole: "button", description: `Click "${label}"` };
}
