import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { stemOf } from "../impersonal-words.ts";
import type { SitePlaybook } from "../playbook-types.ts";
import { playbookText } from "./playbook-fit.ts";
import { deedsIn, tokenizePromptIntent } from "./prompt-intent.ts";

/** Whoever writes an invoice, creates it, and may press "New invoice". */
const making = phrasePattern("create", "write", "prepare", "add", "generate", "make", "new");

/** Tells whether a playbook does what the prompt asks for, and nothing else: who wants to see an invoice doesn't go the way to a new one. */
export function doesTaskOf(prompt: string): (playbook: SitePlaybook) => boolean {
  const wanted = withoutNegatedClauses(prompt).toLowerCase();
  const wantedDeeds = deedsIn(wanted);
  return (playbook) => {
    const done = playbookText(playbook).toLowerCase();
    const { featureTokens: things } = tokenizePromptIntent(playbook.intentSummary);
    const deeds = deedsIn(playbook.intentSummary);
    // One can write many things, but hardly book or print more than one kind on a site.
    const isSameThing = things.length === 0 || things.some((thing) => wanted.includes(stemOf(thing))) || !deeds.every(isMaking);
    return isSameThing && wantedDeeds.every((deed) => isSaid(deed, done)) && deeds.every((deed) => isSaid(deed, wanted));
  };
}

/** Whether a prompt says all that a learned way is called by, whatever names and figures it adds. */
export function saysTaskOf(prompt: string, { intentSummary }: SitePlaybook): boolean {
  const { featureTokens, actionTokens } = tokenizePromptIntent(intentSummary);
  const words = [...featureTokens, ...actionTokens];
  const said = prompt.toLowerCase();
  return words.length > 1 && words.every((word) => isSaid(stemOf(word), said));
}

export function isMaking(word: string): boolean {
  return making.test(word);
}

function isSaid(deed: string, text: string): boolean {
  return text.includes(deed) || (isMaking(deed) && isMaking(text));
}
