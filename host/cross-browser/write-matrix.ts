/*
 * Turns what each browser reported into a Markdown table with one row apiece, followed by a list
 * for each browser that has something to tell, and into a summary of one line. Rows, lists and
 * names in the summary keep the order of the findings.
 */
import type { CrossBrowserEngine, CrossBrowserFinding } from "#common/operations/mission-operations.ts";

const engineNames: Record<CrossBrowserEngine, string> = { chromium: "Chromium", firefox: "Firefox", webkit: "WebKit" };

/** Side by side, then what each browser has told. What pages and browsers write stays text. */
export function writeMatrix(findings: readonly CrossBrowserFinding[]): { markdownMatrix: string; summary: string } {
  // Without a load, an empty list of script errors proves nothing, so the cell says "not told";
  // errors that did arrive are still counted. A load of 1234 ms reads "1.2 s".
  const rows = findings.map(({ engine, loaded, loadMs = 0, consoleErrors, failedRequests }) =>
    `| ${engineNames[engine]} | ${loaded ? `${(loadMs / 1000).toFixed(1)} s` : "❌ no"} | ${countOf(loaded || consoleErrors.length > 0 ? consoleErrors : undefined)} | ${countOf(failedRequests)} |`);
  const details = findings.flatMap(({ engine, error, consoleErrors, failedRequests = [] }) => {
    const told = [...(error ? [error] : []), ...consoleErrors, ...failedRequests];
    return told.length === 0 ? [] : ["", `**${engineNames[engine]}**`, ...told.map((line) => `- ${asCode(line)}`)];
  });
  const failing = findings.filter((finding) => !isClean(finding)).map(({ engine }) => engineNames[engine]);
  return {
    markdownMatrix: ["| Browser | Loaded | Script errors | Failed requests |", "| --- | --- | --- | --- |", ...rows, ...details].join("\n"),
    summary: failing.length === 0 ? `No errors in ${findings.map(({ engine }) => engineNames[engine]).join(", ")}.` : `Errors in ${failing.join(", ")}.`,
  };
}

function isClean({ loaded, consoleErrors, failedRequests = [] }: CrossBrowserFinding): boolean {
  // A browser that doesn't tell of failed requests is judged by the rest.
  return loaded && consoleErrors.length + failedRequests.length === 0;
}

function countOf(told: readonly string[] | undefined): string {
  return told ? `${told.length > 0 ? "⚠️ " : ""}${told.length}` : "not told";
}

function asCode(text: string): string {
  const runs = [...text.matchAll(/`+/g)].map(([run]) => run.length);
  if (runs.length === 0) return `\`${text}\``;
  // One backtick more than the longest run keeps the text from closing the fence: runs of 1 and 2
  // give a fence of 3.
  const fence = "`".repeat(1 + Math.max(...runs));
  return `${fence} ${text} ${fence}`;
}
