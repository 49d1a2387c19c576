import { wordsIn } from "#common/text/words-in.ts";
import { impersonalWords, stemOf } from "../../sites/impersonal-words.ts";
import { parseSiteUrl } from "../../sites/site-address.ts";
import type { PlaybookStep, SitePlaybook } from "../playbook-types.ts";

/**
 * What the way of a task is called, without those whom the owner has named. Who asks for the same in other words, or for
 * somebody else's, asks for this.
 */
export function nameTask(
  prompt: string, urlPathPattern: string, steps: readonly PlaybookStep[],
): Pick<SitePlaybook, "intentCategory" | "intentSummary"> {
  const labels = steps.map(({ exactText, targetUrlPattern = "" }) => exactText ?? parseSiteUrl(targetUrlPattern).urlPathPattern);
  const said = impersonalWords(prompt, [urlPathPattern, ...labels].join(" "));
  const words = said.length > 0 ? said : wordsIn(`${urlPathPattern} ${labels.at(-1) ?? ""}`).filter((word) => word !== "id" && word !== "name");
  return { intentCategory: [...new Set(words.map(stemOf))].toSorted().join("_"), intentSummary: words.join(" ") };
}
