/*
 * Looks at the running app once and judges its answer, and writes two kinds of file into the
 * project: recorded flows as JSON and a progress report in Markdown. The file operations look up
 * the project's folder, write, and return the path relative to it. The look at the app builds its
 * own result instead of going through `outcomeOf`, so an app that can't be reached is a finding
 * and not a failed operation.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { parseWebAddress } from "#common/net/address.ts";
import type { LivePageChannels, QaFlowStep } from "#common/operations/live-page-operations.ts";
import { localDay } from "#common/text/local-day.ts";
import { oneLine } from "#common/text/one-line.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { fetchDocument } from "../page-fetch/fetch-document.ts";
import { writeProjectFile } from "../projects/project-files.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";

/** What the owner does with his running app: look at the real one, record how it is used, tell a client how far it is. */
export function lensFamily(projects: Pick<ProjectRegistry, "folderOf">): OperationFamily {
  return () => ({
    "v11:prod-smoke-test": ({ url }) => smokeTest(url),

    "v11:export-progress-blueprint": ({ cwd, ...progress }) => outcomeOf(async () => {
      // The name is fixed, so each export goes to the same file.
      const relPath = ".daravor/client-progress.md";
      writeProjectFile(projects.folderOf(cwd), relPath, writeProgress(progress, new Date()));
      return { relPath };
    }),

    "v11:save-qa-flow": ({ cwd, slug, route, steps }) => outcomeOf(async () => {
      // Scrubbed before anything is written. The same steps go to the file and back to the caller,
      // so both show the same text.
      const flow = withoutSecrets(steps);
      const savedAt = new Date().toISOString();
      // Each run of other characters becomes one hyphen, so the slug can't add a folder: "../cart"
      // gives "-cart". An empty slug becomes "page". The time is cut to seconds and stripped to
      // its 14 digits, in UTC.
      const relPath = `.daravor/qa-flows/${slug.replace(/[^\w-]+/g, "-").slice(0, 60) || "page"}-${savedAt.slice(0, 19).replace(/\D/g, "")}.json`;
      writeProjectFile(projects.folderOf(cwd), relPath, `${JSON.stringify({ route, savedAt, steps: flow.steps }, null, 2)}\n`);
      return { flow, relPath };
    }),
  });
}

async function smokeTest(url: string): ReturnType<LivePageChannels["v11:prod-smoke-test"]> {
  const start = performance.now();
  // An empty `fault` means success, so `ok` and `faultDetected` are always opposites. Spreading
  // the empty string adds nothing, which leaves `faultBeacon` out of a good result.
  const result = (statusCode: number, fault: string) => ({
    ok: fault === "", statusCode, latencyMs: Math.round(performance.now() - start), faultDetected: fault !== "", ...(fault && { faultBeacon: { message: fault } }),
  });
  try {
    // Text that can't be read as a web address goes on as typed, and the failed fetch then
    // supplies the reason.
    const { status, text, isGuarded } = await fetchDocument(parseWebAddress(url)?.href ?? url);
    // Comes before the status check, because a guard answers with an error status too and the app
    // would get the blame.
    if (isGuarded) return result(status, "A guard in front of the app has turned the check away.");
    if (status >= 400) return result(status, "The server answers with an error.");
    // A page of nothing but white space counts as empty, even with status 200.
    return result(status, text.trim() ? "" : "The page is empty.");
  } catch (error) {
    // Status 0 tells that no usable answer came, for instance because nothing listens at the
    // address.
    return result(0, reasonOf(error));
  }
}

type Progress = Omit<Parameters<LivePageChannels["v11:export-progress-blueprint"]>[0], "cwd">;

/**
 * Titles and items are put on one line each, since a line break in them would start a new Markdown
 * line and could pass for another step. A card without a route shows the active one. The empty
 * last entry makes the file end with a line break.
 */
function writeProgress({ projectTitle, activeRoute, lastGreenTag, flightCheckPassed, checklist, cards }: Progress, now: Date): string {
  const done = checklist.filter((item) => item.done).length;
  return [
    `# ${oneLine(projectTitle)}: where we are`,
    "",
    `As of ${localDay(now)}.`,
    "",
    ...cards.map(({ title, route, progressPct }) => `- **${oneLine(title)}** (\`${route || activeRoute}\`): ${progressPct} %`),
    `- Checked and ready to go live: ${flightCheckPassed ? "yes" : "not yet"}`,
    ...(lastGreenTag ? [`- Last state known to work: \`${lastGreenTag}\``] : []),
    "",
    `## Steps (${done} of ${checklist.length})`,
    "",
    ...checklist.map((item) => `- [${item.done ? "x" : " "}] ${oneLine(item.text)}`),
    "",
  ].join("\n");
}

/** The page has already kept back what was typed into fields for secrets; others may hold keys too. */
function withoutSecrets(recorded: readonly QaFlowStep[]): { steps: QaFlowStep[]; redactedSensitiveFields: number } {
  // Adds up over all steps: one for each step marked as secret, plus whatever the scrubbing
  // replaces in labels, addresses and other values.
  let redactedSensitiveFields = 0;
  const scrub = (text: string) => {
    const { scrubbedText, redactionCount } = scrubSensitiveText(text);
    redactedSensitiveFields += redactionCount;
    return scrubbedText;
  };
  // Builds new steps and leaves the recorded ones as they were. A field that is absent stays
  // absent instead of turning into undefined.
  const steps = recorded.map((step) => {
    if (step.isSecret) redactedSensitiveFields += 1;
    const { value, isSecret, url, label } = step;
    return {
      ...step,
      ...(label !== undefined && { label: scrub(label) }),
      ...(url !== undefined && { url: scrub(url) }),
      ...(value !== undefined && !isSecret && { value: scrub(value) }),
    };
  });
  return { steps, redactedSensitiveFields };
}
