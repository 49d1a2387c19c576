import { tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { textForOthers } from "../../hive/outgoing/words-for-others.ts";
import { parseSiteUrl } from "../../sites/site-address.ts";
import { impersonalWords, stemOf, withoutNames } from "../impersonal-words.ts";
import { stepSignature } from "../playbook-steps.ts";
import type { PlaybookStep, SitePlaybook } from "../playbook-types.ts";
import { isMaking } from "./same-task.ts";

/**
 * What the way of a task is called, without those whom the owner has named. Who asks for the same in other words, or for
 * somebody else's, asks for this.
 */
export function nameTask(
  prompt: string, urlPathPattern: string, steps: readonly PlaybookStep[],
): Pick<SitePlaybook, "intentCategory" | "intentSummary"> {
  // What a form asks for is another thing each time. One field alone is a search, and tells for what.
  const isFilledIn = ({ action }: PlaybookStep) => action === "type" || action === "select";
  const hasForm = new Set(steps.filter(isFilledIn).map(stepSignature)).size > 1;
  const labels = steps.filter((step) => !(hasForm && isFilledIn(step))).map(({ exactText, targetUrlPattern = "" }) => exactText ?? parseSiteUrl(targetUrlPattern).urlPathPattern);
  const known = impersonalWords(prompt, [urlPathPattern, ...labels].join(" "));
  // "Book a table" where the page speaks of reservations.
  const isWithoutThing = known.length > 0 && tokenizePromptIntent(known.join(" ")).featureTokens.length === 0;
  const said = isWithoutThing ? [...known, ...tokenizePromptIntent(withoutNames(prompt)).featureTokens.filter((word) => textForOthers(word))] : known;
  // "Make" and "new" mostly say nothing of a task. Without them, "Make an invoice" would lead whoever asks for one to a new one.
  const isMade = hasForm && isMaking(prompt) && tokenizePromptIntent(said.join(" ")).actionTokens.length === 0;
  const words = said.length > 0 ? [...(isMade ? ["create"] : []), ...said] : wordsIn(`${urlPathPattern} ${labels.at(-1) ?? ""}`).filter((word) => word !== "id" && word !== "name");
  return { intentCategory: [...new Set(words.map((word) => (isMaking(word) ? "create" : stemOf(word))))].toSorted().join("_"), intentSummary: [...new Set(words)].join(" ") };
}
