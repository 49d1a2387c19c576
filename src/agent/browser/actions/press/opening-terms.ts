import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { termsIn } from "../second-look/steps-done.ts";

/** Those that somebody has looked at. */
const seen = storedRecord<string[]>({ key: "daravor_seen_terms_v1", schema: entriesOf(z.string()), initial: [] });
const mostKept = 1000;

/**
 * Whether a page names a price in its terms that nobody has looked at, and its site could bill the owner: "Each other report that you open costs 40 €" may stand
 * there only once he has had the first one.
 */
export function namesNewTerms(facts: StepFacts): boolean {
  return facts.knownAt?.has(originKeyOf(facts.currentUrl)) === true && namesOfTerms(facts).some((name) => !seen.getState().includes(name));
}

/** To be called with the facts of each step that somebody has looked at. */
export function noteTerms(facts: StepFacts): void {
  const names = namesOfTerms(facts);
  if (names.some((name) => !seen.getState().includes(name))) seen.update((known) => [...new Set([...known, ...names])].slice(-mostKept));
}

function namesOfTerms({ currentUrl, element }: StepFacts): string[] {
  return termsIn(element.surroundings.prices).map((line) => `terms ${originKeyOf(currentUrl)} ${checksumOf(line)}`);
}
