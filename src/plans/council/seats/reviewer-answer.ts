/*
 * Turns a model's loosely shaped reply into a `CouncilLegResult`, or null when it holds no review.
 * JSON is tried first: it is cut out, mended where needed, unwrapped and read by a lenient schema
 * that renames fields and fills gaps. If that yields no summary, verdict or finding, the reply is
 * read as prose, provided that it says "VERDICT:". Both ways cap the findings and give them ids
 * made of the seat's id and a number, such as "x#1".
 */
import { jsonrepair } from "jsonrepair";
import { z } from "zod";
import { isRecord } from "#common/is-record.ts";
import { withOwnNames } from "#common/own-names.ts";
import { readableList } from "#common/readable.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { findingsInProse } from "../../reviews/records/findings-in-prose.ts";
import { parseReviewVerdict, verdictIn } from "../../reviews/records/review-verdict.ts";
import type { ReviewVerdict } from "../../reviews/review-types.ts";
import type { CouncilFinding, CouncilLegResult, CouncilRun, CouncilTarget } from "../council-types.ts";
import { sanitizeCouncilDiagram } from "../papers/council-diagram.ts";

const severities = ["critical", "high", "medium", "low"] as const;
const mostFindings = 8;
const wholePlan = "Whole plan";
/** Stands where a reviewer names no way out. */
export const noFix = "None given.";
const verdicts: Partial<Record<ReviewVerdict, CouncilRun["verdict"]>> = { approved: "APPROVED", warnings: "WARNINGS", critical: "CRITICAL" };

/** Models leave fields out, or put other things there; the rest of their answer still counts. */
const cell = z.preprocess((given) => entriesAsText(given), z.string().trim().catch(""));
/**
 * Words that say nothing, such as "N/A", become "" here, so that the defaults further down take
 * their place. The value cells of the comparison table use `cell` and keep such words.
 */
const text = cell.transform((said) => (saysNothing(said) ? "" : said));
const listOf = <Item>(item: z.ZodType<Item>) => z.preprocess(entriesIn, readableList(item));

/** What models call the fields instead. */
const withUsualNames = withOwnNames({
  findings: ["issues", "problems", "concerns", "risks"],
  readiness_score: ["readinessScore", "score", "readiness"],
  section_ref: ["sectionRef", "section", "location"],
  trap: ["issue", "problem", "finding", "risk", "title", "description"],
  why_it_breaks: ["whyItBreaks", "why", "reason", "impact", "details"],
  concrete_fix: ["concreteFix", "fix", "recommendation", "solution", "suggestion"],
});

/** "🔴 Critical" */
function severityIn(words: string): CouncilFinding["severity"] | undefined {
  // The list runs from worst to mildest, so words that name two levels get the worse one: "Medium
  // to high" gives "high".
  return severities.find((known) => words.toLowerCase().includes(known));
}

function councilVerdictIn(words: string): CouncilRun["verdict"] | undefined {
  const verdict = verdictIn(words);
  return verdict && verdicts[verdict];
}

/**
 * `["Lock it", 3, "Test it"]` becomes the two texts on lines of their own. Anything but a list
 * passes unchanged, and `cell` then turns what is no string into "".
 */
function entriesAsText(given: unknown): unknown {
  return Array.isArray(given) ? given.filter((entry) => typeof entry === "string").join("\n") : given;
}

/** Some write "7.5/10", "Score: 85 %", or a share of one. */
function scoreIn(value: unknown): number | undefined {
  // The first number counts, along with the scale right behind it: "Score: 8,5/10" gives "8,5" and
  // "10". A text without digits, or a missing value, gives undefined.
  const [, number, most] = /(\d+(?:[.,]\d+)?)\s*%?(?:\s*(?:\/|of|out of)\s*(\d+))?/i.exec(String(value)) ?? [];
  if (number === undefined) return undefined;
  const score = Number(number.replace(",", "."));
  const isWhole = Number.isInteger(score);
  // Without a stated scale the number's form decides: 0.8 is a share of one and gives 80, 7.5 is
  // out of ten and gives 75, while 72.5 and whole numbers are out of 100. A stated scale of 0
  // counts as 100, which avoids dividing by zero.
  const scale = most ? Number(most) || 100 : isWhole ? 100 : score < 1 ? 1 : score < 10 ? 10 : 100;
  return Math.round(Math.min(100, (score / scale) * 100));
}

/** Nobody lets a plan pass with 7 of 100: that is a whole mark out of ten. And 1 is all of it. */
function scoreOf({ verdict, readiness_score: score }: { verdict?: CouncilRun["verdict"] | undefined; readiness_score?: number | undefined }): number | undefined {
  // This must come first, or an approving 1 would become 10 on the next line, as it does with
  // WARNINGS. Under CRITICAL or without a verdict, a 7 stays 7.
  if (score === 1 && verdict === "APPROVED") return 100;
  return score !== undefined && score <= 10 && (verdict === "APPROVED" || verdict === "WARNINGS") ? score * 10 : score;
}

/**
 * Renaming runs before the checks, once on the whole answer and again on each finding. A finding
 * that is a bare string becomes its `trap`, with severity "medium" as it names none.
 */
const answerSchema = z.preprocess(withUsualNames, z.object({
  verdict: z.string().transform(councilVerdictIn).optional().catch(undefined),
  readiness_score: z.unknown().optional().transform(scoreIn),
  summary: text,
  logic_blueprint_markdown: text,
  mermaid_diagram: text,
  comparison_table: listOf(z.object({ aspect: text, current_plan: cell, recommended: cell, impact: cell })),
  strengths: listOf(text.refine(Boolean)),
  findings: listOf(z.preprocess((finding) => withUsualNames(typeof finding === "string" ? { trap: finding } : finding), z.object({
    severity: z.unknown().optional().transform((said) => severityIn(String(said)) ?? "medium"),
    section_ref: text,
    trap: text.refine(Boolean),
    why_it_breaks: text,
    concrete_fix: text,
    verification_step: text,
    code_or_spec_snippet: text,
  }))),
}));

/** What a seat said, also where it was cut off; null when it is no review. */
export function readReviewerAnswer(
  answer: string, { id, modelId, roleLens = "architecture" }: Pick<CouncilTarget, "id" | "modelId" | "roleLens">,
): CouncilLegResult | null {
  const start = answer.indexOf("{");
  // The findings alone come as a list.
  const isList = start > 0 && /\[\s*$/.test(answer.slice(Math.max(0, start - 20), start));
  // The cut at the first brace loses the list's "[", so it is put back under the name `findings`.
  // The new outer object stays open, which is why `jsonInReply` is passed over below and
  // `repaired` has to close it.
  const json = isList ? `{"findings":[${answer.slice(start)}` : answer.slice(Math.max(0, start));
  const said = answerSchema.safeParse(unwrapped((isList ? undefined : jsonInReply(json)) ?? repaired(json))).data;
  // Strengths, a score or a table alone don't make a review.
  if (!said || (!said.summary && !said.verdict && said.findings.length === 0)) return readCritique(answer, { targetId: id, modelId, roleLens });
  return {
    targetId: id,
    modelId,
    roleLens,
    verdict: said.verdict,
    readinessScore: scoreOf(said),
    summary: said.summary || undefined,
    logicBlueprintMarkdown: said.logic_blueprint_markdown || undefined,
    mermaidDiagram: sanitizeCouncilDiagram(said.mermaid_diagram) ?? undefined,
    comparisonRows: said.comparison_table.filter(({ aspect }) => aspect)
      .map(({ current_plan: currentPlan, ...row }) => ({ ...row, currentPlan })),
    strengths: said.strengths,
    findings: said.findings.slice(0, mostFindings).map((finding, index) => ({
      id: `${id}#${index + 1}`,
      severity: finding.severity,
      agreementRatioLabel: "",
      sectionRef: finding.section_ref || wholePlan,
      trap: finding.trap,
      whyItBreaks: finding.why_it_breaks || undefined,
      concreteFix: finding.concrete_fix || noFix,
      verificationStep: finding.verification_step || undefined,
      codeOrSpecSnippet: withoutFence(finding.code_or_spec_snippet) || undefined,
    })),
  };
}

/** Small models like to give the whole answer a name: {"review": {…}}. */
function unwrapped(json: unknown): unknown {
  // Only a sole field that holds an object is opened: `{"summary": "Fine"}` stays as it is.
  const [first, ...others] = isRecord(json) ? Object.values(json) : [];
  return isRecord(first) && others.length === 0 ? first : json;
}

/** Chats on the web like to answer in their own form; their verdict tells it from an excuse. */
function readCritique(answer: string, seat: Pick<CouncilLegResult, "targetId" | "modelId" | "roleLens">): CouncilLegResult | null {
  if (!/\bVERDICT\s*:/i.test(answer)) return null;
  const { verdict, topBullets, cleanedMarkdown } = parseReviewVerdict(answer);
  const isApproved = verdict === "approved";
  const told = findingsInProse(cleanedMarkdown).slice(0, mostFindings);
  // An approval has no findings; its bullets count as strengths instead. Otherwise the bullets
  // step in only where the prose yields no findings, with blanks that the defaults below fill.
  const found = isApproved ? [] : told.length > 0 ? told : topBullets.map((trap) => ({ severity: "", section: "", trap, why: "", fix: "" }));
  // Used only where a finding names no severity of its own. Even a critical verdict gives no more
  // than "high".
  const usualSeverity = verdict === "critical" ? "high" : "medium";
  return {
    ...seat,
    verdict: verdicts[verdict],
    summary: topBullets[0],
    logicBlueprintMarkdown: cleanedMarkdown,
    comparisonRows: [],
    strengths: isApproved ? topBullets : [],
    findings: found.map(({ severity, section, trap, why, fix }, index) => ({
      id: `${seat.targetId}#${index + 1}`,
      severity: severityIn(severity) ?? usualSeverity,
      agreementRatioLabel: "",
      sectionRef: section || wholePlan,
      trap,
      whyItBreaks: why || undefined,
      concreteFix: fix || noFix,
    })),
  };
}

/** Closes what was cut off and mends what small models get wrong. */
function repaired(json: string): unknown {
  try {
    const found: unknown = JSON.parse(jsonrepair(json));
    // With words behind it, the object comes as the first of a list.
    return Array.isArray(found) ? found[0] : found;
  } catch {
    // `jsonrepair` throws on what it can't mend. That mustn't end the reading, as the answer may
    // still be a review in prose.
    return undefined;
  }
}

function withoutFence(snippet: string): string {
  // Strips a fence only at the very start and end, with its language name, so that fences inside
  // the snippet stay.
  return snippet.replace(/^```\w*\s*\n/, "").replace(/\n?```\s*$/, "");
}
