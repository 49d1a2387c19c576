/*
 * Builds the system and user prompts for one seat, cut to what its model can read. The context
 * size yields a budget in characters; the plan may take a fixed share of it, and the project files
 * get what plan and diff leave over. Texts for the cloud are cleaned before they are measured and
 * cut. The result also says whether something was left out, and which checklist rules were
 * matched.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ThinkingLevel } from "#models/clients/thinking-level.ts";
import type { CouncilTarget, RoleLens } from "../council-types.ts";
import { buildLivingChecklistBlock, type LivingChecklistRule } from "../learning/living-checklist.ts";
import { buildPlaybookHintBlock, findPlaybookHints } from "../learning/playbook-hints.ts";

export interface GroundTruthFile {
  /** From the project's folder on. */
  relPath: string;
  content: string;
}

/** Where a seat names none. */
export const usualContextTokens = 16_384;
/**
 * Caps the third of the context that `answerTokensOf` sets aside; it takes effect from 12,000
 * tokens on.
 */
const longestAnswerTokens = 4000;
const instructionTokens = 1200;
/** Low enough for texts full of code, which take more tokens. */
const charactersPerToken = 3.2;
/**
 * In characters, not tokens. A seat reaches it at a context of 67,700 tokens, and a larger one
 * gets no more.
 */
const longestContext = 200_000;
/**
 * Keeps a long plan from pushing out the files: when it is cut, 38 percent of the budget is left
 * for the diff and the files.
 */
const planShare = 0.62;
/**
 * For one file, in characters, so that a single large one doesn't use up the room of those after
 * it.
 */
const longestFile = 3200;
/**
 * The files get this much even where plan and diff have used up the budget, so the prompt can then
 * run over it.
 */
const leastForFiles = 1200;
const studiosOwnStack = ["react", "typescript", "node"];

const lenses: Record<RoleLens | "generalist", string> = {
  architecture: "System architecture. Judge boundaries, state ownership, data flow, contracts between parts, and the order of the steps.",
  security_dlp: "Security and data protection. Judge access rights, secrets, input from outside, personal data, and what an attacker would try first.",
  scale_cost: "Scale and cost. Judge load, latency, memory, running costs, and what breaks at ten times the size.",
  ux_edge_cases: "User experience and edge cases. Judge what the user sees when something is slow, empty, wrong, interrupted or done twice.",
  generalist: "Generalist. Judge the plan as a whole and name its weakest spot first.",
};

const depths: Record<ThinkingLevel, string> = {
  low: "Reasoning Depth: low. Name only the flaws that stand out at once.",
  medium: "Reasoning Depth: medium. Follow each main path once, from its trigger to its end.",
  high: "Reasoning Depth: high. Follow every path, also where steps fail, repeat or overlap, before you judge.",
};

/**
 * The doubled backslashes are needed: the model has to see \n and \" as they are written inside a
 * JSON string, not a real line break.
 */
const answerForm = '{"verdict":"APPROVED"|"WARNINGS"|"CRITICAL","readiness_score":0-100,"summary":"2-3 sentence executive brief of architectural soundness & biggest risk","logic_blueprint_markdown":"Structured markdown deep-dive tracing how components, state, IPC/APIs, and failure paths interact","mermaid_diagram":"flowchart TD\\n  A[\\"Input\\"] --> B[\\"Core Logic\\"]","comparison_table":[{"aspect":"Component/Decision","current_plan":"What plan does now","recommended":"Hardened blueprint","impact":"Latency/Risk/Security gain"}],"strengths":["short concrete strength"],"findings":[{"severity":"critical"|"high"|"medium"|"low","category":"architecture|security|scale|ux|data","section_ref":"exact section or file","trap":"concrete engineering flaw","why_it_breaks":"step-by-step causal logic trace of how it fails at runtime","concrete_fix":"exact minimal fix","verification_step":"exact test or check proving the fix works","code_or_spec_snippet":"optional short code or contract patch"}]}';

/** How long an answer may be: a third of a small model's context, for the plan needs the rest. */
export function answerTokensOf({ contextWindowTokens = usualContextTokens }: CouncilTarget): number {
  // 4096 tokens give 1365. The usual 16,384 would give 5461 and are capped at 4000.
  return Math.min(longestAnswerTokens, Math.floor(contextWindowTokens / 3));
}

/** How many characters of plan and files the reviewer can take in. */
export function reviewerContextBudgetChars(target: CouncilTarget): number {
  const { contextWindowTokens = usualContextTokens } = target;
  const tokens = contextWindowTokens - answerTokensOf(target) - instructionTokens;
  // The usual 16,384 tokens leave 11,184, which make 35,788 characters. At 2048 tokens only 166
  // are left, or 531 characters, so the lower bound of 2400 steps in.
  return Math.min(longestContext, Math.max(2 * leastForFiles, Math.floor(tokens * charactersPerToken)));
}

/** What one seat is sent. */
export function buildCouncilReviewerPrompts(request: {
  target: CouncilTarget;
  planTitle: string;
  planMarkdown: string;
  groundTruthFiles?: readonly GroundTruthFile[];
  reReviewDiffMarkdown?: string;
  scrubForCloud?: boolean;
}): { systemPrompt: string; userPrompt: string; contextTruncatedWarning: boolean; matchedRules: LivingChecklistRule[] } {
  const { target, planTitle, groundTruthFiles = [], reReviewDiffMarkdown = "" } = request;
  // Without `scrubForCloud` the text passes unchanged, so seats that stay with the owner read the
  // plan in full.
  const clean = (text: string) => (request.scrubForCloud ? scrubSensitiveText(hideSecrets("plan.md", text)).scrubbedText : text);
  const budget = reviewerContextBudgetChars(target);
  // Cleaned before it is cut. The other way round, a secret split by the cut might no longer be
  // recognised, and half of it would go out.
  const wholePlan = clean(request.planMarkdown);
  const longestPlan = Math.floor(budget * planShare);
  const isPlanCut = wholePlan.length > longestPlan;
  const plan = isPlanCut
    ? `${firstCharacters(wholePlan, longestPlan)}\n\n...[Plan trimmed to fit ${target.label} context budget]...`
    : wholePlan;
  const reReview = clean(reReviewDiffMarkdown);
  // A plan of 10,000 characters without a diff leaves 25,788 of the usual 35,788 for the files.
  // The diff itself is never shortened, only subtracted.
  const files = fileSections(groundTruthFiles, Math.max(leastForFiles, budget - plan.length - reReview.length), clean);
  // The bare names serve as tags for the checklist, so "src/a.ts" counts as "a.ts".
  const fileNames = groundTruthFiles.map(({ relPath }) => relPath.split("/").at(-1) ?? "");
  const { matchedRules, promptBlock } = buildLivingChecklistBlock({ stackTags: [...fileNames, ...studiosOwnStack, "general"] });
  // Blocks with nothing to say are empty or false and drop out, heading included.
  const userPrompt = [
    `PLAN UNDER REVIEW: "${clean(planTitle)}"`,
    clean(promptBlock),
    clean(buildPlaybookHintBlock(findPlaybookHints(`${planTitle}\n${wholePlan}`, request.scrubForCloud ?? false))),
    reReview,
    `=== PLAN MARKDOWN ===\n${plan}`,
    files.sections.length > 0 && `=== WORKSPACE GROUND-TRUTH FILES (CONFINED TO REPO ROOT) ===\n${files.sections.join("\n\n")}`,
  ].filter(Boolean).join("\n\n");
  return { systemPrompt: systemPromptFor(target), userPrompt, contextTruncatedWarning: isPlanCut || files.isCut, matchedRules };
}

/**
 * A seat without a lens judges as a generalist, and one without a thinking level is told to go to
 * the full depth.
 */
function systemPromptFor({ roleLens, thinkingLevel }: CouncilTarget): string {
  return [
    "You are an elite Principal Software Architect conducting a deep, evidence-backed Architectural Blueprint & Plan Review inside Vyra Bot.",
    `Role Lens: ${lenses[roleLens ?? "generalist"]}`,
    depths[thinkingLevel ?? "high"],
    "STRICT RULES:",
    "1. Cite an exact plan section or workspace file path in every finding (`section_ref`).",
    '2. Ban generic filler (do NOT suggest vague "add better logging/error handling" or cosmetic style nitpicks). Explain the real underlying execution logic, state transitions, and failure mechanics.',
    "3. Cap output at 8 high-signal findings maximum.",
    '4. Include a rich `logic_blueprint_markdown` walkthrough, a clean `mermaid_diagram` (valid flowchart TD or sequenceDiagram with quoted node labels like A["Step (Detail)"], no HTML tags, no code fences), and a `comparison_table` contrasting Current Plan vs Recommended Blueprint.',
    "5. Write all texts in the language of the plan. Keys, severities and the verdict stay English.",
    "6. Respond ONLY with valid JSON matching this schema:",
    answerForm,
  ].join("\n");
}

/**
 * Takes the files in the order given until the budget is used up, so the caller should put the
 * most important ones first.
 */
function fileSections(files: readonly GroundTruthFile[], budget: number, clean: (text: string) => string) {
  const sections: string[] = [];
  let length = 0;
  for (const { relPath, content } of files) {
    // Reached only when another file is still waiting. With a budget of 1812, a first file of 9000
    // characters fills it; a second one would be left out and make `isCut` true.
    if (length >= budget) return { sections, isCut: true };
    const whole = clean(content);
    // The smaller of the limit for one file and what is left of the budget. It is above 0 here,
    // thanks to the check at the top of the loop.
    const room = Math.min(longestFile, budget - length);
    const shown = whole.length > room ? `${firstCharacters(whole, room)}\n/* ...trimmed... */` : whole;
    sections.push(`--- FILE: ${relPath} ---\n${shown}`);
    // Counts the text as shown, not the whole file, plus a flat 40 for each file.
    length += shown.length + 40;
  }
  // Stays false even if files were shortened, since the mark inside such a file already tells the
  // reviewer.
  return { sections, isCut: false };
}
