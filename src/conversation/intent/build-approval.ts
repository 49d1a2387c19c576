import { isQuestion } from "#common/guards/owner/owners-speech.ts";
import { bareOrder } from "#common/guards/owner/plain-words.ts";

/** How the prompt begins that the studio sends once the owner has chosen what to build of an inspected app. */
export const approvedScope = /^\[✅\s*X-RAY\s+SCOPE\s+APPROVED\]/i;

const approval = /^(?:go ahead|(?:proceed(?: (?:&|and))? )?build(?: it)?|proceed|approved?(?: scope)?|start building(?: it)?|do it|ship it)$/i;

/** The owner lets a build begin, and says nothing else. */
export function isBuildApprovalPhrase(prompt: string): boolean {
  const text = prompt.trim();
  return approvedScope.test(text) || (text.length <= 90 && !isQuestion(text) && approval.test(bareOrder(text)));
}
