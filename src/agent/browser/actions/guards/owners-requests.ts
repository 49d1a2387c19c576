import { findRequest, hasExplicitUserIntent } from "#common/guards/owner/explicit-intent.ts";
import { isWished, wishesIn } from "#common/guards/owner/owners-wishes.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import type { Reach } from "#common/tools/tool-facts.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "./step-guards.ts";

/** Whether an owner's words ask for such a thing at all. */
export function isRequested(reach: Reach, ownersWords: string): boolean {
  const { requests = [], isAbout, requestsAboutIt = [] } = reachRules[reach];
  const matchedPhrase = findRequest(ownersWords, isAbout?.test(ownersWords) ? [...requests, ...requestsAboutIt] : requests);
  return hasExplicitUserIntent({ userPrompt: ownersWords, matchedPhrase, hasInjectionTaint: false });
}

/** Some of the words were read, and the owner has used none of those. */
export function isForeign(words: readonly string[], facts: StepFacts): boolean {
  const wishes = wishesOf(facts);
  return words.some((word) => facts.wordOrigins.has(word) && !isWished(word, wishes));
}

/** Sources and the project's own checks reach no further than the project, which the owner wants changed. */
export function isCodeWork(facts: StepFacts): boolean {
  return isGoingOn(facts) || (!facts.hasSuspectInput && isRequested("code", facts.ownersWords));
}

/** The task was at work on the project before it read anything from outside, or the owner has let it begin. */
export function isGoingOn({ worksOnProject, hasReadSinceAsked, hasSuspectInput }: StepFacts): boolean {
  return !hasSuspectInput && (worksOnProject || !hasReadSinceAsked);
}

/** Nothing from outside can have led the model here, but for the texts of the project itself. */
export function hasReadNothing({ hasReadOutside, hasSuspectInput }: StepFacts): boolean {
  return !hasReadOutside && !hasSuspectInput;
}

export function wishesOf({ ownersChat, ownersWords }: StepFacts): ReadonlySet<string> {
  return wishesIn(ownersChat, ownersWords);
}

/** All that the model has written into a step. */
export function subjectOf({ tool: _tool, ...parameters }: AgentAction): string {
  return Object.values(parameters).map(parameterText).join("\n");
}
