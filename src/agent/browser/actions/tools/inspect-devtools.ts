/*
 * Runs a diagnostic script in the open page and turns its result, together with the console errors
 * the agent has gathered, into a report. Secrets are scrubbed from the report before it is wrapped
 * as outside data for the model.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { formatDevToolsDiagnosticReport } from "../../context/devtools/devtools-report.ts";
import { buildDevToolsDiagnosticScript, type DevToolsDiagnostic } from "../../context/devtools/page-diagnostic.ts";
import type { ToolHandler } from "../tool-step.ts";

export const inspectDevTools: ToolHandler = async ({ agent, action, task: { sessionId }, signal }) => {
  const answer = (await agent.execScriptInPage(buildDevToolsDiagnosticScript())) as
    PageScriptAnswer<DevToolsDiagnostic> | { error: string };
  signal.throwIfAborted();
  // A failed script doesn't end the step: its error goes into the report in place of the findings,
  // and a missing value becomes null.
  const result = "ok" in answer && answer.ok ? (answer.value ?? null) : { error: answer.error };
  const report = formatDevToolsDiagnosticReport(result, agent.recentConsoleErrors);
  agent.logActivity(action.tool, `Inspected ${agent.currentTitle || agent.currentUrl}`);
  // Requests and errors often carry keys.
  const rawText = scrubSensitiveText(report).scrubbedText;
  return wrapUntrustedExternalData({ rawText, sourceLabel: agent.currentUrl, sessionId }).wrappedText;
};
