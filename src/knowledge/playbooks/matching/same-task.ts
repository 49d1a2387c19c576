import { asksForDeed, isQuestion } from "#common/guards/owner/owners-speech.ts";
import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { deedsIn, tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { withoutNames } from "../impersonal-words.ts";
import { isMultiStepPlaybook, isSaving } from "../playbook-steps.ts";
import type { SitePlaybook } from "../playbook-types.ts";
import { playbookText } from "./playbook-fit.ts";

/** Whoever writes an invoice, creates it, and may press "New invoice". */
const making = phrasePattern("create", "write", "prepare", "add", "generate", "make", "new");
const changing = ["edit", "update", "change", "modify"];
/** Other words for one deed. */
const alike = [
  ["export", "download"], ["schedule", "book"], ["send", "email", "mail"], changing, ["delete", "remove"], ["import", "upload"],
];
/** "Mark the order as shipped" orders nothing: these are deeds only where they come first. */
const mostlyThings = ["book", "order", "post"];
/** "my order", "Ana's last order", "all orders" */
const asThing = /(?<!\p{L})(?:(?:(?:an?|any|her|his|its|last|my|new|next|our|that|the|their|this|your)|\p{L}+['’]s) (?:book|order|post)|(?:book|order|post)s)(?!\p{L})/giu;
/** What is gone stays gone, so it must be the very thing. */
const endings = ["cancel", "delete", "remove", "archive", "disable", "revoke", "reject", "refund", "unsubscribe"];
const takingAway = phrasePattern(...endings);
const grave = phrasePattern(...endings, "pay", "buy", "send", "publish", "post");

/** "… of client Ana", "… from the list" */
const belonging = /(?<!\p{L})(?:at|by|for|from|in|of|on|to|with) (?:(?:all|her|his|my|our|the|their) )*[\p{L}\p{N}-]+/gu;

/**
 * Tells whether a prompt orders what can't be taken back: "Delete the note of client Ana" deletes no client, nor does "Who has deleted the
 * client?" And who asks for new clients wants to see them, not to fill in the form for one.
 */
export function ordersGraveDeedsOf(prompt: string): (playbook: SitePlaybook) => boolean {
  const wanted = withoutNegatedClauses(prompt).toLowerCase();
  const isOrder = !isQuestion(prompt) || asksForDeed(prompt);
  const things = wanted.replace(belonging, " ");
  return ({ intentSummary, stepsJson }) => {
    if (!isOrder && stepsJson.some(isSaving)) return false;
    if (!grave.test(intentSummary)) return true;
    const { featureTokens } = tokenizePromptIntent(intentSummary);
    return isOrder && (!takingAway.test(intentSummary) || featureTokens.length === 0 || featureTokens.some((thing) => saysWord(things, thing)));
  };
}

/** Tells whether a playbook does what the prompt asks for, and nothing else: who wants to see an invoice doesn't go the way to a new one. */
export function doesTaskOf(prompt: string): (playbook: SitePlaybook) => boolean {
  const order = withoutNegatedClauses(prompt);
  const wanted = order.toLowerCase();
  const ordered = withoutNames(order).replace(asThing, " ").toLowerCase();
  const wantedDeeds = deedsIn(ordered);
  return (playbook) => {
    const done = playbookText(playbook).toLowerCase();
    const { featureTokens, actionTokens } = tokenizePromptIntent(playbook.intentSummary);
    const isThing = (word: string) => mostlyThings.includes(word) && !playbook.intentSummary.toLowerCase().startsWith(word);
    const things = [...featureTokens, ...actionTokens.filter(isThing)];
    const deeds = deedsIn(playbook.intentSummary).filter((word) => !isThing(word));
    // One can write and change many things, but hardly book or print more than one kind on a site.
    const mayBeAnother = !deeds.every((deed) => isMaking(deed) || changing.includes(deed)) && !deeds.some((deed) => grave.test(deed));
    // "Find" alone would fit whatever the page is about.
    const saysNothing = things.length + deeds.length === 0 && !actionTokens.some((word) => saysWord(wanted, word));
    const isSaidOf = (thing: string) => saysWord(wanted, thing);
    // Without a deed that is known as such, the things alone tell: "mark invoice paid" is no way to see the invoices.
    const isAboutThem = deeds.length > 0 ? things.some(isSaidOf) || mayBeAnother : things.every(isSaidOf);
    const isSameThing = !saysNothing && (things.length === 0 || isAboutThem);
    return isSameThing && wantedDeeds.every((deed) => isSaid(deed, done)) && deeds.every((deed) => isSaid(deed, mostlyThings.includes(deed) ? ordered : wanted));
  };
}

/** Tells whether a prompt asks for all that a way does: who plans a move has no use for the one on which a subscription was cancelled. */
export function wantsDeedsOf(prompt: string): (playbook: SitePlaybook) => boolean {
  const wanted = withoutNegatedClauses(prompt).toLowerCase();
  return (playbook) => {
    // What leads to a page is called by that page alone. What was done there helps with others, but for what can't be taken back.
    const deeds = isMultiStepPlaybook(playbook) ? deedsIn(playbook.intentSummary) : deedsIn(playbookText(playbook)).filter((deed) => grave.test(deed));
    return deeds.every((deed) => isSaid(deed, wanted));
  };
}

/** Whether a prompt says all that a learned way is called by, whatever names and figures it adds. */
export function saysTaskOf(prompt: string, { intentSummary }: SitePlaybook): boolean {
  const { featureTokens, actionTokens } = tokenizePromptIntent(intentSummary);
  const words = [...featureTokens, ...actionTokens];
  const said = prompt.toLowerCase();
  return words.length > 1 && words.every((word) => isSaid(word, said));
}

export function isMaking(word: string): boolean {
  return making.test(word);
}

function isSaid(deed: string, text: string): boolean {
  return saysWord(text, deed) || (isMaking(deed) && isMaking(text))
    || alike.some((words) => words.includes(deed) && words.some((word) => saysWord(text, word)));
}
