import { oneLine } from "#common/text/one-line.ts";
import { cellsOf, linesOf, readPlanLines } from "../../blueprint/plan-lines.ts";
import type { ReviewGate, ReviewVerdict } from "../review-types.ts";
import { findingsInProse, tableDivider, verdictStart } from "./findings-in-prose.ts";

interface ParsedReview {
  verdict: ReviewVerdict;
  /** At most three. */
  topBullets: string[];
  cleanedMarkdown: string;
}

const deniedFlaw = /\b(?:no|none?|not|nothing|without|zero)[ -](?:(?:any|further|major) )?(?:block|chang|critical|issue|warn)\w*/gi;
const firstVerdict =
  /(?<![a-z])(?:(approved?(?![a-z])|pass(?:e[ds])?(?![a-z])|clean(?![a-z]))|(critical|reject|block)|(needs[_ ]fix)|not(?![a-z])|warn|adjust|chang|needs|conditional)/i;
/** "Approved with warnings" is no full yes. */
const limitedYes =
  /(?:approved?|pass(?:e[ds])?)[\W_]*(?:with(?! (?:no|zero|out|(?:full |high )?confidence)(?![a-z]))|but|if|once|after|provided|subject to|pending|minor|needs?|requires?|changes?|warnings?)(?![a-z])/i;
const graveMatter =
  /\b(?:critical|security|vulnerability|sql injection|tenant (?:isolation|leak)|data loss|race condition|auth(?:entication|orization)? bypass)/i;
const grave = "(?:critical (?:risk|bug|flaw|issue|gap)|blocker|sql injection|tenant leak|data loss|race condition)s?";
const graveFinding = new RegExp(`\\b${grave}`, "i");
/** "No critical issues, blockers or data loss" is good news. */
const deniedFindings = new RegExp(`\\b(?:no|not|any|without|zero)\\s+(?:a\\s+)?${grave}(?:,?(?: or| and)? ${grave})*`, "gi");
const allWell =
  /\bno\s+(?:\w+\s+){0,3}(?:issues?|bugs?|regressions?|gaps?)\s+(?:were\s+|was\s+)?found|found\s+no\s+(?:\w+\s+){0,3}(?:issue|bug|regression|gap)|\blgtm\b|plan\s+is\s+solid|ready\s+to\s+implement/i;

const listItem = /^(?:[-*•]|\d+[.)])\s+(.*)/;
const tableOrRule = /^(?:\|.*\||[-*_\s]{3,})$/;

/** What a reviewer's answer says, in short. */
export function parseReviewVerdict(answer: string, gate: ReviewGate = "plan_audit"): ParsedReview {
  const cleanedMarkdown = linesOf(answer).join("\n").trim();
  if (!cleanedMarkdown) return { verdict: "warnings", topBullets: ["Review completed with empty body."], cleanedMarkdown };
  const verdict = verdictOf(cleanedMarkdown, gate);
  // Its lists may hold only praise, and each finding be a heading.
  const findings = verdict === "approved" ? [] : findingsInProse(withoutTables(cleanedMarkdown)).map(({ trap }) => plain(trap));
  return { verdict, topBullets: findings.length > 0 ? findings.slice(0, 3) : bulletsOf(cleanedMarkdown), cleanedMarkdown };
}

/** The verdict that a few words give, whichever of its names they use. */
export function verdictIn(words: string, review = words): "approved" | "warnings" | "critical" | undefined {
  const [verdict, yes, no, needsFix] = firstVerdict.exec(words.replace(deniedFlaw, " ")) ?? [];
  if (!verdict) return undefined;
  if (yes) return limitedYes.test(words) ? "warnings" : "approved";
  // How bad it is, the text of the review tells.
  return no || (needsFix && graveMatter.test(review.slice(0, 1800))) ? "critical" : "warnings";
}

function verdictOf(text: string, gate: ReviewGate): ReviewVerdict {
  const beginning = text.split("\n").map((line) => line.trim()).filter(Boolean).slice(0, 4);
  for (const [index, line] of beginning.entries()) {
    const [start] = verdictStart.exec(line) ?? [];
    const below = beginning[index + 1] ?? "";
    // "Critical: none" only begins a list.
    const verdict = start && verdictIn(line.slice(start.length) || (below.includes(":") ? "" : below), text);
    if (verdict) return verdict;
  }
  if (gate === "stuck_dom_rescue") return text.includes("<vyra_action>") ? "approved" : "warnings";
  if (graveFinding.test(text.slice(0, 2200).replace(deniedFindings, " "))) return "critical";
  return allWell.test(text.slice(0, 900)) ? "approved" : "warnings";
}

function withoutTables(text: string): string {
  return text.split("\n").filter((line) => !tableOrRule.test(line.trim())).join("\n");
}

/** The first points of its lists; of an answer without any, the first sentences or rows. */
function bulletsOf(text: string): string[] {
  const lines = readPlanLines(linesOf(text))
    .filter(({ kind }) => kind !== "fence" && kind !== "code")
    .map(({ line }) => line.trim())
    .filter((line) => line && !verdictStart.test(line));
  const prose = lines.filter((line) => !tableOrRule.test(line));
  const points = prose.map((line) => plain(listItem.exec(line)?.[1] ?? "")).filter((point) => point.length >= 8);
  if (points.length > 0) return points.slice(0, 3);
  const sentences = prose.filter((line) => !line.startsWith("#")).map(plain).filter((line) => line.length >= 12);
  return sentences.length > 0 ? sentences.slice(0, 2) : rowsOf(lines).slice(0, 3);
}

/** What stands in tables, without their heads. */
function rowsOf(lines: readonly string[]): string[] {
  return lines.flatMap((line, index) => {
    const isHead = tableDivider.test(lines[index + 1] ?? "");
    if (!line.startsWith("|") || isHead || tableDivider.test(line)) return [];
    return plain(cellsOf(line).filter(Boolean).join(": "));
  });
}

function plain(markdown: string): string {
  return oneLine(markdown.replace(/\*\*|`/g, "").replace(/^\[[ x]\]\s*/i, ""));
}
