import { asksForDeed, isQuestion, ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { clausesOf, fillingClause } from "./clauses.ts";

/** Whatever stands beside it is to be planned. */
const plansOnly = fillingClause("(?:just|only) planning", "plan only", "read[- ]only plan");
const noChange = fillingClause(
  "(?:don't|do not) (?:change|edit|touch) anything", "(?:don't|do not) edit any files", "change nothing", "do not execute", "read[- ]only",
);
/** Plan mode would end such work at its first click. */
export const browsing = phrasePattern("watch (?:all )?(?:the )?videos?", "scroll", "click", "open messenger");

/** Where nobody can say whether he wants something else done, such a phrase counts beside any order: "Audit the site. Don't change anything yet" */
export function mayWantNoChange(text: string): boolean {
  return !browsing.test(text) && clausesOf(ownWordsIn(text)).some((clause) => plansOnly.test(clause) || noChange.test(clause));
}

/**
 * The owner wants nothing changed, in words that can mean nothing else. "Publish it, don't change anything" wants something done: such a phrase
 * counts beside questions alone. All else that he may say for it stands in the `Reading`.
 */
export function saysToChangeNothing(text: string): boolean {
  const clauses = clausesOf(ownWordsIn(text));
  const isAnswerable = (clause: string) => isQuestion(clause) && !asksForDeed(clause);
  return clauses.some((clause) => plansOnly.test(clause))
    || (clauses.some((clause) => noChange.test(clause)) && clauses.every((clause) => noChange.test(clause) || isAnswerable(clause)));
}
