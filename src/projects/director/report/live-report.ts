import { counted } from "#common/text/counted.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { DirectorBug, DirectorProjectRecord } from "./director-record.ts";

/**
 * Looked up by the record's release mode, so a new mode needs its text here.
 */
const releasePolicies = {
  full_auto_to_live: "🚀 Full Auto to Live (Auto-deploys & QA-verifies Live Server once all Test Server phases pass)",
  review_before_live: "🛡️ Review Before Live (Runs 100% autonomously on Test Server, pauses for Owner approval before Live push)",
};
/**
 * The type demands a label for each status, so a new status doesn't compile without one.
 */
const bugLabels: Record<DirectorBug["status"], string> = {
  fixed_and_verified: "✅ FIXED & VERIFIED",
  fix_ready_retesting: "🧪 FIX READY — RETESTING NOW",
  escalated_unresolved: "❌ STILL OPEN (3-STRIKE ESCALATED)",
  open_with_zerudoravoz: "🔧 OPEN — WITH CODING AGENT (ZERUDORAVOZ)",
};

/** DIRECTOR_REPORT.md. */
export function renderDirectorLiveReport(record: DirectorProjectRecord): string {
  const { activeDirective: directive, completedSections, bugs, pageAudits } = record;
  const { open, retest, fixed } = countBugs(record);
  // The empty strings are the blank lines between Markdown blocks, so this list must not be
  // filtered for empty entries.
  return [
    `# 🎯 Vyra Bot — Project Director Live Report (${inline(record.projectName)})`,
    "",
    `- **Last Updated:** ${record.updatedAt}`,
    `- **Active Lifecycle Stage:** \`${record.activeStage}\``,
    `- **Live Release Policy:** ${releasePolicies[record.releaseMode]}`,
    `- **Default Test Server (Locked for Build QA):** \`${record.testServerUrl}\``,
    `- **Live Production Server (Post-Plan Promotion):** \`${record.liveServerUrl || "Not configured"}\``,
    `- **Bug Summary:** **${open.length}** Open | **${retest.length}** Pending Retest | **${fixed.length}** Fixed & Verified`,
    "",
    "## 1. Current Active Directive",
    "",
    ...(directive
      ? [
        `- **Task:** ${inline(directive.title)}`,
        `- **Started:** ${directive.startedAt}`,
        ...(directive.latestSitrep ? [`- **Latest Checkpoint:** ${inline(directive.latestSitrep)}`] : []),
      ]
      : ["- Idle / Standing by for next milestone."]),
    "",
    "## 2. Completed Phases & Section Checkpoints",
    "",
    ...orNone("- No completed sections logged yet in this run.", completedSections.map((section) => {
      // The two marks are independent: a check on the live server sets only the live one, and the
      // first badge then still says that QA is awaited.
      const badge = section.verifiedOnTestServer ? "✅ Test Server Verified" : "⏳ Built (Awaiting QA)";
      const live = section.verifiedOnLiveServer ? " | 🌐 Live Verified" : "";
      return `- **[${badge}${live}] ${inline(section.sectionTitle)}** (${section.completedAt}) — ${inline(section.summary)}`;
    })),
    "",
    "## 3. Errors & Bugs Found (Test & Live QA Ledger)",
    "",
    ...orNone("- ✅ Zero unresolved or historical bugs recorded.", bugs.flatMap(describeBug)),
    "",
    "## 4. Recent Page Health Audits",
    "",
    ...orNone("- No page audits recorded yet.", pageAudits.slice(0, 15).map((audit) => {
      // Of the audits kept, the 15 newest are shown, as the list is newest first. An overlay's
      // text is cut to 120 characters before it is cleaned.
      const overlay = audit.overlayError ? `, Overlay: ${inline(firstCharacters(audit.overlayError, 120))}` : "";
      const errors = `Console Errors: ${audit.consoleErrorCount}, HTTP Failures: ${audit.httpErrorCount}${overlay}`;
      return `- **[${audit.healthy ? "✅ CLEAN" : "🚨 ERROR DETECTED"}]** \`${audit.url}\` (\`${audit.environment}\`, ${audit.checkedAt}) — ${errors}`;
    })),
    "",
  ].join("\n");
}

export function buildDirectorSpokenStatus(record: DirectorProjectRecord): string {
  // Titles go in as they are, without `inline`, because this text is no Markdown.
  return `Director status report for ${record.projectName}: ${tellSections(record)} ${tellBugs(record)} ${tellStage(record)}`;
}

function tellSections({ completedSections, activeDirective }: DirectorProjectRecord): string {
  // New sections are put at the front, so the first is the latest. The task at hand is named only
  // while no section is completed.
  const [latest] = completedSections;
  if (latest) return `${counted(completedSections.length, "milestone section")} completed, latest being ${latest.sectionTitle}.`;
  return activeDirective ? `Currently working on ${activeDirective.title}.` : "No milestones started yet.";
}

function tellBugs(record: DirectorProjectRecord): string {
  const { open, retest, fixed } = countBugs(record);
  const total = record.bugs.length;
  const issues = `issue${total === 1 ? "" : "s"}: ${fixed.length} fixed`;
  if (total === 0) return "Zero page or runtime errors have been found so far.";
  // Open bugs come before retests. With 2 open, 1 retesting and 2 fixed it says 5 in total, 2
  // fixed and 2 open; the retesting one shows only in the total.
  if (open.length > 0) return `Found ${total} total ${issues} and verified, and ${tellOpen(open)}.`;
  if (retest.length > 0) return `Found ${total} ${issues}, and ${retest.length} currently retesting on the Virtual Screen.`;
  // Reached only when nothing is open or retesting, so the fixed ones are the total.
  return `All ${fixed.length} discovered ${fixed.length === 1 ? "error was" : "errors were"} fixed by Zerudoravoz and verified clean.`;
}

/** With its tries over, the coding program works on a bug no more. */
function tellOpen(bugs: readonly DirectorBug[]): string {
  const given = bugs.filter(({ status }) => status !== "escalated_unresolved");
  const escalated = bugs.filter(({ status }) => status === "escalated_unresolved");
  // An empty group yields undefined and is filtered out, so " and " stands only between two
  // groups. Each names its first bug as the example.
  return [
    given[0] && `${given.length} still open with Zerudoravoz (${given[0].title})`,
    escalated[0] && `${escalated.length} waiting for your decision (${escalated[0].title})`,
  ].filter(Boolean).join(" and ");
}

function tellStage({ activeStage, releaseMode }: DirectorProjectRecord): string {
  // Two stages have a sentence of their own; the others tell the release policy instead.
  if (activeStage === "awaiting_live_approval") return "All Test Server checks passed—standing by for your approval to push live.";
  if (activeStage === "live_verified_complete") return "Both the Local Test Server and Live Production Server are verified clean.";
  return `Release policy is set to ${releaseMode === "full_auto_to_live" ? "Full Auto to Live" : "Review Before Live"}.`;
}

/**
 * Splits the four statuses into three groups without overlap. An escalated bug counts as open,
 * because it isn't mended.
 */
function countBugs({ bugs }: DirectorProjectRecord): Record<"open" | "retest" | "fixed", DirectorBug[]> {
  return {
    open: bugs.filter(({ status }) => status === "open_with_zerudoravoz" || status === "escalated_unresolved"),
    retest: bugs.filter(({ status }) => status === "fix_ready_retesting"),
    fixed: bugs.filter(({ status }) => status === "fixed_and_verified"),
  };
}

/**
 * Gives several lines for one bug, hence the `flatMap` in the report. The resolution line goes by
 * `resolvedAt`, which `recordDirectorQaResult` sets together with the fixed status.
 */
function describeBug(bug: DirectorBug): string[] {
  return [
    `- **[${bugLabels[bug.status]}] ${inline(bug.title)}** (\`${bug.environment}\` @ \`${bug.routeUrl}\`, Attempt ${bug.strikes}/3)`,
    `  - **Error Found:** ${inline(firstCharacters(bug.errorSummary, 320))}`,
    `  - **Reported At:** ${bug.reportedAt}`,
    ...(bug.resolvedAt
      ? [`  - **Resolution:** Verified fixed at ${bug.resolvedAt}${bug.resolutionNotes ? ` — ${inline(bug.resolutionNotes)}` : ""}`]
      : []),
  ];
}

function orNone(none: string, lines: readonly string[]): readonly string[] {
  return lines.length > 0 ? lines : [none];
}

/** A page's or program's words stay within their line, and make nothing bold or a link. */
function inline(text: string): string {
  // The marks are removed before the brackets are parted: a backtick between "]" and "(" would
  // otherwise vanish last and leave a link. "**Sale** [x](y)" becomes "Sale [x] (y)".
  return oneLine(text).replace(/\*\*|[`<>]/g, "").replace(/\]\(/g, "] (");
}
