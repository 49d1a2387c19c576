/*
 * Picks at most two playbooks that suit a prompt and joins their recipes into a block for the
 * model. The coding mode is settled first, because it filters the playbooks and also heads the
 * block. Small talk ends the search before any scoring, unless an X-Ray matter is open. What
 * passes the filters is scored by patterns, keywords and X-Ray state, and a low score drops it.
 */
import { isSmallTalkPrompt } from "#common/prompts/small-talk.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { detectCodingModeOverride, type CodingMode } from "./coding-mode.ts";
import { getIntentRegexes, listSystemPlaybooks } from "./system-playbook-registry.ts";
import { codingDomain, xrayDomain, type SystemPlaybook } from "./system-playbook.ts";

export interface PlaybookQuery {
  userPrompt: string;
  /** How the active project has its code written. */
  configuredCodingMode?: string | undefined;
  botRole?: string | undefined;
  /** 1 or 2. */
  maxResults: number;
  /** The owner is asked what an X-Ray inspection may lead to, or has said so. */
  activePendingXRay?: boolean | undefined;
  activeApprovedXRay?: boolean | undefined;
  /**
   * Leaves out the whole coding domain, the standalone coder's guide included.
   */
  skipCodingDirectorPlaybooks?: boolean | undefined;
  /** What the model can call: a guide that names anything else would only mislead it. All tools when left out. */
  offeredTools?: Pick<ReadonlySet<string>, "has"> | undefined;
}

export interface SystemPlaybookMatch {
  /**
   * Filled in even when no playbook matched.
   */
  effectiveCodingMode: string;
  overriddenByPrompt: boolean;
  matchedPlaybooks: SystemPlaybook[];
  /** For the model's prompt; "" when nothing matched. */
  injectedPromptBlock: string;
}

/**
 * One single-word keyword is just enough.
 */
const fewestPoints = 3;
/** Delivered patterns run on every prompt, and what a prompt is about stands at its beginning. */
const matchedLength = 4000;

export function matchSystemPlaybooks(query: PlaybookQuery): SystemPlaybookMatch {
  const coding = detectCodingModeOverride(query.userPrompt, query.configuredCodingMode);
  const isAboutXRay = query.activePendingXRay || query.activeApprovedXRay;
  // With an X-Ray matter open even "thanks!" is scored, since that state can bring in a guide by
  // itself.
  const matches = !isAboutXRay && isSmallTalkPrompt(query.userPrompt) ? [] : bestPlaybooks(query, coding);
  return {
    effectiveCodingMode: coding.mode,
    overriddenByPrompt: coding.overriddenByPrompt,
    matchedPlaybooks: matches,
    injectedPromptBlock: matches.length > 0 ? promptBlock(matches, coding) : "",
  };
}

/**
 * The sort is stable: at equal points the order of the registry's list stands, built-in playbooks
 * before newly delivered ones. `maxResults` can lower the limit of two, but not raise it.
 */
function bestPlaybooks(query: PlaybookQuery, coding: CodingMode): SystemPlaybook[] {
  const { offeredTools } = query;
  return listSystemPlaybooks()
    .filter(({ referencedTools }) => !offeredTools || referencedTools.every((tool) => offeredTools.has(tool)))
    .filter(({ domainId }) => !(query.skipCodingDirectorPlaybooks && domainId === codingDomain))
    .filter(({ codingExecutionModes: modes }) => modes.length === 0 || modes.includes(coding.mode))
    .map((playbook) => ({ playbook, points: pointsFor(playbook, query, coding) }))
    .filter(({ points }) => points >= fewestPoints)
    .sort((one, other) => other.points - one.points)
    .slice(0, Math.min(2, query.maxResults))
    .map(({ playbook }) => playbook);
}

function pointsFor(playbook: SystemPlaybook, query: PlaybookQuery, { mode, overriddenByPrompt }: CodingMode): number {
  const { domainId, referencedTools, intentKeywords, codingExecutionModes, botRoles } = playbook;
  const prompt = firstCharacters(query.userPrompt, matchedLength);
  // Keywords are looked for in the whole prompt, while the patterns see only its beginning.
  const lowerCased = query.userPrompt.toLowerCase();
  let points = 0;
  if (domainId === xrayDomain) {
    if (query.activePendingXRay && referencedTools.includes("xray_compare_project_gap")) points += 18;
    if (query.activeApprovedXRay && referencedTools.includes("compile_three_plans")) points += 20;
  }
  // A pattern counts once, however often it matches. The registry compiles without the "g" flag,
  // so `test` carries no position over to the next prompt.
  points += 10 * getIntentRegexes(playbook).filter((pattern) => pattern.test(prompt)).length;
  for (const keyword of intentKeywords) {
    // Found inside longer words too: "Gutter" matches "gutters" and gives 3, while "by yourself"
    // has a space and gives 5.
    if (lowerCased.includes(keyword.toLowerCase())) points += keyword.includes(" ") ? 5 : 3;
  }
  // For a prompt that names a mode but hits nothing else: "hand off to claude code" gives the
  // director guide 8. A playbook without listed modes passes the filter but gets nothing here.
  if (points === 0 && overriddenByPrompt && domainId === codingDomain && codingExecutionModes.includes(mode)) points = 8;
  // Added only above the threshold, so that a fitting role can't bring in a playbook by itself.
  if (points >= fewestPoints && botRoles.includes(query.botRole ?? "general")) points += 1;
  return points;
}

function promptBlock(matches: SystemPlaybook[], { mode, overriddenByPrompt }: CodingMode): string {
  // One match whose id lacks the prefix is enough to change the heading for the whole block.
  const areStarters = matches.every(({ playbookId }) => playbookId.startsWith("starter_"));
  const isAboutCode = overriddenByPrompt || matches.some(({ domainId }) => domainId === codingDomain);
  const override = overriddenByPrompt ? " (Explicit User Turn Override)" : "";
  return [
    areStarters
      ? "=== 📚 MATCHED VYRA STARTER GUIDES ==="
      : "=== 📚 MATCHED VYRA SYSTEM PLAYBOOKS (TAVRENT HIVE VERIFIED) ===",
    isAboutCode ? `[⚙️ ACTIVE CODING EXECUTION MODE: ${mode.toUpperCase()}${override}]` : "",
    ...matches.map(({ compactRecipeMarkdown }) => compactRecipeMarkdown),
  ].filter(Boolean).join("\n");
}
