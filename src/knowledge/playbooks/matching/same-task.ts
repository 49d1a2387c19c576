import { asksForDeed, isQuestion } from "#common/guards/owner/owners-speech.ts";
import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { deedsIn, tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { withoutNames } from "../impersonal-words.ts";
import { isSaving } from "../playbook-steps.ts";
import type { SitePlaybook } from "../playbook-types.ts";
import { playbookText } from "./playbook-fit.ts";

/** Whichever of these he says, the way is called "create". */
const making = phrasePattern("create", "write", "prepare", "add", "generate", "make", "new");

/**
 * Tells whether a prompt says all that a learned way is called by, and orders nothing beside that. Who asks for the same in other words has it
 * done once without the way, which then is known by these words as well.
 */
export function doesTaskOf(prompt: string): (playbook: SitePlaybook) => boolean {
  const wanted = withoutNegatedClauses(prompt);
  const said = wanted.toLowerCase();
  const ordered = deedsIn(withoutNames(wanted));
  const onlyAsks = isQuestion(prompt) && !asksForDeed(prompt);
  return (playbook) => {
    const { intentSummary, workflowKind, stepsJson } = playbook;
    if (onlyAsks && (workflowKind === "mutation" || stepsJson.some(isSaving))) return false;
    const name = [...tokenizePromptIntent(intentSummary).featureTokens, ...deedsIn(intentSummary)];
    const done = playbookText(playbook).toLowerCase();
    return name.length > 0 && name.every((word) => isSaid(word, said)) && ordered.every((deed) => isSaid(deed, done));
  };
}

export function isMaking(word: string): boolean {
  return making.test(word);
}

function isSaid(word: string, text: string): boolean {
  return saysWord(text, word) || (isMaking(word) && isMaking(text));
}
