/*
 * Judges by file names alone whether work shows in no page, and gathers the evidence for checking
 * it. Steps change the session's pageless record in place; a session without one is left alone.
 */
import { factsOfTool } from "#common/tools/all-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DirectorQaSession } from "#projects/director/qa/qa-routes.ts";
import type { StepResult } from "../../browser/actions/step-result.ts";

const document = /(?:\.(?:md|markdown|txt|rst|adoc|tex|csv|pdf|docx?)|(?:^|\/)(?:README|LICENSE|LICENCE|CHANGELOG|NOTICE|AUTHORS))$/i;
const pagePart = /\.(?:html?|css|s[ac]ss|less|[jt]sx|vue|svelte|astro|ejs|hbs|pug|php)$/i;

/** The documents among files that show in no page; undefined where some of them may. */
export function pagelessDocumentsIn(files: readonly string[], hasServer: boolean): string[] | undefined {
  const documents = files.filter((file) => document.test(file));
  // With a server, one file that is no document rules it out; without, only a page part does. No
  // files at all is not pageless.
  const isPageless = files.length > 0 && (hasServer ? documents.length === files.length : !files.some((file) => pagePart.test(file)));
  return isPageless ? (documents.length === files.length ? documents : []) : undefined;
}

/** To be told of each step of a check. */
export function notePagelessStep({ pageless }: Pick<DirectorQaSession, "pageless">, action: AgentAction, { outcome, ran }: StepResult): void {
  if (!pageless || outcome !== "done") return;
  // The latest run replaces the one before, passed or not.
  if (ran) pageless.lastRun = ran;
  if (factsOfTool(action.tool)?.files !== "reads") return;
  const path = actionText(action, "filePath").replaceAll("\\", "/");
  // The slash lets /tea/README.md match README.md, but not OLDREADME.md.
  const read = pageless.documents.find((file) => path === file || path.endsWith(`/${file}`));
  if (read && !pageless.readDocuments.includes(read)) pageless.readDocuments.push(read);
}
