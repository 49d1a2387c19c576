import { checksumOf } from "#common/text/checksum.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { termsIn } from "../second-look/steps-done.ts";
import { keepReadingName, knowsReadingName } from "./known-readings.ts";

/**
 * Whether a page names a price in its terms that nobody has looked at, and its site could bill the owner: "Each other report that you open costs 40 €" may stand
 * there only once he has had the first one.
 */
export function namesNewTerms(facts: StepFacts): boolean {
  return facts.knownAt?.has(originKeyOf(facts.currentUrl)) === true && namesOfTerms(facts).some((name) => !knowsReadingName(name));
}

/** To be called with the facts of each step that somebody has looked at. */
export function noteTerms(facts: StepFacts): void {
  for (const name of namesOfTerms(facts)) if (!knowsReadingName(name)) keepReadingName(name);
}

function namesOfTerms({ currentUrl, element }: StepFacts): string[] {
  return termsIn(element.surroundings.prices).map((line) => `terms ${originKeyOf(currentUrl)} ${checksumOf(line)}`);
}
