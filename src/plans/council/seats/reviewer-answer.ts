import { jsonrepair } from "jsonrepair";
import { z } from "zod";
import { readableList } from "#common/readable.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { parseReviewVerdict } from "../../reviews/records/review-verdict.ts";
import type { ReviewVerdict } from "../../reviews/review-types.ts";
import type { CouncilLegResult, CouncilRun, CouncilTarget } from "../council-types.ts";
import { sanitizeCouncilDiagram } from "../papers/council-diagram.ts";

const mostFindings = 8;
const wholePlan = "Whole plan";
const noFix = "None given.";
const verdicts: Partial<Record<ReviewVerdict, CouncilRun["verdict"]>> = { approved: "APPROVED", warnings: "WARNINGS", critical: "CRITICAL" };

/** Models leave fields out, or put other things there; the rest of their answer still counts. */
const text = z.string().trim().catch("");
const upperCase = z.string().transform((word) => word.trim().toUpperCase());
const lowerCase = z.string().transform((word) => word.trim().toLowerCase());

const answerSchema = z.object({
  verdict: upperCase.pipe(z.enum(["APPROVED", "WARNINGS", "CRITICAL"])).optional().catch(undefined),
  readiness_score: z.coerce.number().transform((score) => Math.round(Math.min(100, Math.max(0, score)))).optional().catch(undefined),
  summary: text,
  logic_blueprint_markdown: text,
  mermaid_diagram: text,
  comparison_table: readableList(z.object({ aspect: text, current_plan: text, recommended: text, impact: text })),
  strengths: readableList(z.string().trim().min(1)),
  findings: readableList(z.object({
    severity: lowerCase.pipe(z.enum(["critical", "high", "medium", "low"])).catch("medium"),
    section_ref: text,
    trap: z.string().trim().min(1),
    why_it_breaks: text,
    concrete_fix: text,
    verification_step: text,
    code_or_spec_snippet: text,
  })),
});

/** What a seat said, also where it was cut off; null when it is no review. */
export function readReviewerAnswer(
  answer: string, { id, modelId, roleLens = "architecture" }: Pick<CouncilTarget, "id" | "modelId" | "roleLens">,
): CouncilLegResult | null {
  const json = answer.slice(Math.max(0, answer.indexOf("{")));
  const said = answerSchema.safeParse(jsonInReply(json) ?? repaired(json)).data;
  if (!said || (!said.summary && !said.verdict && said.findings.length === 0)) return readCritique(answer, { targetId: id, modelId, roleLens });
  return {
    targetId: id,
    modelId,
    roleLens,
    verdict: said.verdict,
    readinessScore: said.readiness_score,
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

/** Chats on the web like to answer in their own form; their verdict tells it from an excuse. */
function readCritique(answer: string, seat: Pick<CouncilLegResult, "targetId" | "modelId" | "roleLens">): CouncilLegResult | null {
  if (!/\bVERDICT\s*:/i.test(answer)) return null;
  const { verdict, topBullets, cleanedMarkdown } = parseReviewVerdict(answer);
  const isApproved = verdict === "approved";
  return {
    ...seat,
    verdict: verdicts[verdict],
    summary: topBullets[0],
    logicBlueprintMarkdown: cleanedMarkdown,
    comparisonRows: [],
    strengths: isApproved ? topBullets : [],
    findings: isApproved ? [] : topBullets.map((trap, index) => ({
      id: `${seat.targetId}#${index + 1}`,
      severity: verdict === "critical" ? "high" : "medium",
      agreementRatioLabel: "",
      sectionRef: wholePlan,
      trap,
      concreteFix: noFix,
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
    return undefined;
  }
}

function withoutFence(snippet: string): string {
  return snippet.replace(/^```\w*\s*\n/, "").replace(/\n?```\s*$/, "");
}
