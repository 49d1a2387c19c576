import { isRequested } from "#common/guards/owner/explicit-intent.ts";
import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "./step-guards.ts";

export { isRequested };

/** Some of the words were read, and the owner has used none of those. */
export function isForeign(words: readonly string[], { wordOrigins, wishes }: StepFacts): boolean {
  return words.some((word) => wordOrigins.has(word) && !isWished(word, wishes));
}

/** Sources and the project's own checks reach no further than the project, which the owner wants changed. */
export function isCodeWork(facts: StepFacts): boolean {
  return isGoingOn(facts) || (!facts.hasSuspectInput && isRequested("code", facts.ownersWords));
}

/** The task was at work on the project before it read anything from outside, or the owner has let it begin. */
export function isGoingOn(facts: StepFacts): boolean {
  return !facts.hasSuspectInput && !mayFilesMislead(facts) && (facts.worksOnProject || !facts.hasReadSinceAsked);
}

/** Nothing can have led the model here but the owner, and the project that he wants worked on. */
export function hasReadNothing(facts: StepFacts): boolean {
  return !facts.hasReadOutside && !facts.hasSuspectInput && !mayFilesMislead(facts);
}

/** Anybody may have written in a README or a list of tickets: who wants to know what it says, or a text changed, wants nothing done for it. */
export function mayFilesMislead({ work }: Pick<StepFacts, "work">): boolean {
  return work === "look" || work === "text";
}

/** All that the model has written into a step. */
export function subjectOf({ tool: _tool, ...parameters }: AgentAction): string {
  return Object.values(parameters).map(parameterText).join("\n");
}
