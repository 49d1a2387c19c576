import { withoutNegatedClauses } from "#common/guards/prompt-cues.ts";
import type { SitePlaybook } from "../playbook-types.ts";
import { playbookText } from "./playbook-fit.ts";
import { deedsIn } from "./prompt-intent.ts";

/** Tells whether a playbook does what the prompt asks for, and nothing else: who wants to see an invoice doesn't go the way to a new one. */
export function doesTaskOf(prompt: string): (playbook: SitePlaybook) => boolean {
  const wanted = withoutNegatedClauses(prompt).toLowerCase();
  const wantedDeeds = deedsIn(wanted);
  return (playbook) => {
    const done = playbookText(playbook).toLowerCase();
    return wantedDeeds.every((deed) => done.includes(deed)) && deedsIn(playbook.intentSummary).every((deed) => wanted.includes(deed));
  };
}
