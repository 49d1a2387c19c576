import { bareOrder, inPlainWords } from "#common/guards/owner/plain-words.ts";
import { forbidsAnyChange, justPlanning } from "#common/prompts/forbids-any-change.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";

export interface ModeCommand {
  /** Missing where the prompt leaves the mode as it is. */
  explicitMode?: "plan" | "act";
  /** The prompt without a leading command, or what the command means by itself. */
  strippedCommandPrompt: string;
}

const planCommand = /^\/plan\b\s*/i;
const actCommand = /^(?:\/act\b|⚡\uFE0F?\s*proceed\s*(?:&\s*)?execute\b)\s*/i;
/** Who dictates says no "/plan". */
const modeByName = /^(?:(?:change|go|switch)(?: back)? (?:in)?to |stay in |turn on |use )?(?:the )?(act|plan)(?:ning)? mode(?: on)?$/i;
const endOfPlanMode = /^(?:(?:end|exit|get out of|leave|quit|stop|turn off) (?:the )?plan(?:ning)? mode|plan(?:ning)? mode off)$/i;
/** "Write the script, but do not execute it" wants a change. */
const planOnlyWish = phrasePattern(
  justPlanning, "(?:just|only) (?:plan(?: (?:it|that|this))?|make (?:me )?a plan)(?= ?(?:$|[.!?;,:)]))", "do not execute(?! (?:it|the|this|that|them|my|our)(?!\\w))", "read(?:-| )only plan",
);
/** Not "the free plan only allows two users", nor "read only the first page". */
const planOnly =
  /(?:^|[.!?;:,(\n])\s{0,9}(?:(?:but|and|please|just|now|for now),?\s{1,9}){0,2}(?:plan\s{1,9}|read[-\s]?)only(?=\s{0,9}(?:$|[.!?;:,)\n]|(?:please|yet|for now)(?!\w)))/i;
const browsing = phrasePattern("watch (?:all )?(?:the )?videos?", "scroll", "click", "open messenger");

/** Whether a prompt asks to plan only, or to act on what was planned. */
export function parseModeCommand(prompt: string): ModeCommand {
  const order = bareOrder(prompt);
  // That alone doesn't carry out any plan.
  if (endOfPlanMode.test(order)) return { explicitMode: "act", strippedCommandPrompt: "Plan mode is off now. Say so, and begin nothing yet." };
  const [, named = ""] = modeByName.exec(order) ?? [];
  const text = named ? `/${named}` : prompt.trim();
  if (planCommand.test(text)) {
    const rest = text.replace(planCommand, "");
    return { explicitMode: "plan", strippedCommandPrompt: rest || "Create a clear step-by-step plan without making changes." };
  }
  if (actCommand.test(text)) {
    const rest = text.replace(actCommand, "");
    return { explicitMode: "act", strippedCommandPrompt: rest || "Proceed and execute the approved plan." };
  }
  const said = inPlainWords(text);
  const isPlanOnly = (forbidsAnyChange(text) || planOnlyWish.test(said) || planOnly.test(said)) && !browsing.test(text);
  return { ...(isPlanOnly && { explicitMode: "plan" }), strippedCommandPrompt: text };
}
