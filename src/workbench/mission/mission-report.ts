/*
 * Turns a mission snapshot, and the window's reported context where there is one, into Markdown
 * and a name for its file. It saves nothing itself: the caller gets both as text. The moment is
 * handed in and formatted once, so the report and its file name tell the same time. Sections
 * without entries get a line of words in place of a list.
 */
import { localMinute } from "#common/text/local-day.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { MissionSnapshot } from "./mission-snapshot.ts";
import type { ReportedContext } from "./remote-client-context.ts";

/** Where the work stands, to keep or to send to somebody. */
export function writeMissionReport(snapshot: MissionSnapshot, context: ReportedContext | null, now: number): { content: string; fileName: string } {
  const { workspacePath, reportTail, progress: { build, qa }, catchUpDigest, recentDiffs } = snapshot;
  const time = localMinute(now);
  const lines = [
    `# Mission Report — ${projectNameOf(workspacePath)}`,
    `- **Written:** ${time}`,
    `- **Branch:** ${reportTail.branchName ?? "none"}`,
    ...(build.totalSteps > 0 ? [`- **Plan:** ${build.doneSteps} of ${build.totalSteps} steps done`] : []),
    `- **Pages checked:** ${qa.passedCount} passed / ${qa.failedCount} failed`,
    `- **Cross-browser QA:** ${qa.overallVerdict}`,
    ...(context ? [`- **Cost of this session:** $${context.sessionCost.sessionUsd.toFixed(4)} (${context.sessionCost.activeModel})`] : []),
    "", "## Since you last looked", ...listOr("Nothing new.", catchUpDigest?.items.map((item) => `- ${item}`)),
    "", "## Changed files", ...listOr("None.", recentDiffs.map(({ filePath, additions, deletions }) => `- \`${filePath}\` +${additions} / -${deletions}`)),
    "", "## Bots at work", ...listOr("None.", context?.swarmBots.filter(({ status }) => status === "coding").map(({ name, activeSection, progressPct }) => `- ${name}: ${activeSection ?? ""} (${progressPct} %)`)),
  ];
  // A time such as 10:05 becomes 10-05, as Windows allows no colon in a file name.
  return { content: `${lines.join("\n")}\n`, fileName: `mission-report-${time.replace(/[ :]/g, "-")}.md` };
}

/** As the owner calls it: his "Süd Tea" may lie in a folder "s-d-tea". */
export function projectNameOf(workspacePath: string): string {
  // Empty parts are skipped, so "/home/shop/" gives "shop". An empty path has no part left and
  // gets the fixed title.
  return projectInFolder(workspacePath)?.name || workspacePath.split(/[\\/]/).findLast(Boolean) || "Vyra Studio Workspace";
}

/**
 * A missing digest or context arrives as undefined and counts as an empty list.
 */
function listOr(nothing: string, lines: readonly string[] = []): readonly string[] {
  return lines.length > 0 ? lines : [nothing];
}
