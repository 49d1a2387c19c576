import { phrasePattern } from "#common/text/phrase-pattern.ts";

export interface ModeCommand {
  /** Missing where the prompt leaves the mode as it is. */
  explicitMode?: "plan" | "act";
  /** The prompt without a leading command, or what the command means by itself. */
  strippedCommandPrompt: string;
}

const planCommand = /^\/plan\b\s*/i;
const actCommand = /^(?:\/act\b|⚡\uFE0F?\s*proceed\s*(?:&\s*)?execute\b)\s*/i;
/** "Fix the header, but don't change anything else" wants a change, and so does "Write the script, but do not execute it". */
const partOnly = "(?!,? (?:except|besides|(?:other|apart) (?:than|from))| (?:else|beyond|but|in|on|of|about|outside)(?!\\w))";
const noChange = "(?:don't|do not) (?:change|edit|modify|touch) (?:anything|any (?:files?|code))";
const justLook = "(?:just|only) (?:check|count|describe|explain|find|list|look|read|see|(?:show|tell) (?:me|us))";
const planOnlyWish = phrasePattern(
  // "Don't change anything in Jobber, just tell me who has to pay": then nothing else is to change either.
  `${noChange}${partOnly}`, `${noChange}[^.!?\\n]{0,80} ${justLook}`, `${justLook}[^.!?\\n]{0,120} ${noChange}`,
  "just planning(?! (?:an?|the|my|our|to)(?!\\w))", "do not execute(?! (?:it|the|this|that|them|my|our)(?!\\w))", "read(?:-| )only plan",
);
/** Not "the free plan only allows two users". */
const planOnly = /(?:^|[.!?;:,(\n])\s{0,9}(?:(?:but|and|please|just|now|for now),?\s{1,9}){0,2}plan\s{1,9}only(?!\w)/i;
const browsing = phrasePattern("watch (?:all )?(?:the )?videos?", "scroll", "click", "open messenger");

/** Whether a prompt asks to plan only, or to act on what was planned. */
export function parseModeCommand(prompt: string): ModeCommand {
  const text = prompt.trim();
  if (planCommand.test(text)) {
    const rest = text.replace(planCommand, "");
    return { explicitMode: "plan", strippedCommandPrompt: rest || "Create a clear step-by-step plan without making changes." };
  }
  if (actCommand.test(text)) {
    const rest = text.replace(actCommand, "");
    return { explicitMode: "act", strippedCommandPrompt: rest || "Proceed and execute the approved plan." };
  }
  const isPlanOnly = (planOnlyWish.test(text) || planOnly.test(text)) && !browsing.test(text);
  return { ...(isPlanOnly && { explicitMode: "plan" }), strippedCommandPrompt: text };
}
