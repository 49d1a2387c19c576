/*
 * Builds a briefing from plain facts about a project: a script to speak, its estimated length, a
 * Markdown card and a flag for the owner. Counts are cleaned first, and the sentences, the card
 * and the flag all use the cleaned ones. The script is shortened before its time is estimated and
 * before the card quotes it, so all three agree. Nothing is read or kept between calls.
 */
import { counted } from "#common/text/counted.ts";

export interface StandupFacts {
  projectName: string;
  activeBranch?: string | null;
  testsPassed?: number;
  testsFailed?: number;
  qaVerdict?: "PASS" | "FAIL" | "IDLE";
  pendingDecisionCardCount?: number;
  activeWorktreeCount?: number;
  highlights?: readonly string[];
}

export interface StandupBriefing {
  spokenScript: string;
  /** From 5 to 60. */
  estimatedSpeechSeconds: number;
  markdownCard: string;
  requiresOwnerAttention: boolean;
}

/**
 * In characters, the three dots of a cut included.
 */
const longestScript = 1200;
const wordsPerMinute = 150;
const mostHighlights = 6;

/** A project in half a minute, to hear and to read. */
export function buildMorningStandup({ activeBranch, qaVerdict = "IDLE", highlights = [], ...facts }: StandupFacts): StandupBriefing {
  const projectName = facts.projectName.trim();
  const passed = countOf(facts.testsPassed);
  const failed = countOf(facts.testsFailed);
  const decisions = countOf(facts.pendingDecisionCardCount);
  const worktrees = countOf(facts.activeWorktreeCount);

  // Facts that are missing leave false, null or an empty string here, which the filter drops
  // before joining.
  const sentences = [
    `Morning standup for ${projectName}.`,
    activeBranch && (worktrees > 0
      ? `Branch ${activeBranch} is active alongside ${counted(worktrees, "isolated worktree")}.`
      : `Branch ${activeBranch} is up to date.`),
    passed + failed > 0 && (failed === 0
      ? `All ${passed} automated tests are green.`
      : `${passed} tests passed, with ${counted(failed, "failure")} needing review.`),
    qaVerdict !== "IDLE" && (qaVerdict === "PASS" ? "Cross-browser QA passed cleanly." : "Cross-browser QA flagged regressions in the report."),
    decisions > 0 ? `You have ${counted(decisions, "decision card")} waiting for your approval.` : "Zero blockers are waiting on you.",
  ];
  // Line breaks in a name or branch become single spaces, which also keeps the quote at the card's
  // end on one line.
  const spokenScript = cut(sentences.filter(Boolean).join(" ").replace(/\s+/g, " ").trim());
  // 100 words give 100 * 60 / 150 = 40 seconds.
  const seconds = Math.round((spokenScript.split(/\s+/).length * 60) / wordsPerMinute);

  return {
    spokenScript,
    estimatedSpeechSeconds: Math.min(60, Math.max(5, seconds)),
    markdownCard: [
      `## Shop Foreman Standup — ${projectName}`,
      `- **Branch:** ${activeBranch ? `\`${activeBranch}\`` : "none"}${worktrees > 0 ? ` · ${worktrees} active worktree(s)` : ""}`,
      `- **Tests:** ${passed} passed / ${failed} failed`,
      `- **QA Status:** ${qaVerdict}`,
      `- **Pending Approvals:** ${decisions}`,
      ...(highlights.length > 0 ? ["", "### Highlights", ...highlights.slice(0, mostHighlights).map((highlight) => `- ${highlight}`)] : []),
      "",
      `> ${spokenScript}`,
    ].join("\n"),
    requiresOwnerAttention: failed > 0 || decisions > 0 || qaVerdict === "FAIL",
  };
}

/** What is no number counts as none. */
function countOf(value: unknown): number {
  // "12" becomes 12 and -2 becomes 0; undefined, NaN and Infinity aren't finite and give 0 too.
  const number = Number(value);
  return Number.isFinite(number) ? Math.max(0, number) : 0;
}

function cut(script: string): string {
  return script.length > longestScript ? `${script.slice(0, longestScript - 3).trim()}...` : script;
}
