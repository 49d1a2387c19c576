/*
 * Small readings of the owner's wording that the rules and the reply parser share, so that both
 * judge a bridge reply, a ban on changes and the goal line alike.
 */
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { saysToChangeNothing } from "../reading/changes-nothing.ts";
import type { IntentClassifierInput } from "./task-intent.ts";

const bridgeReply = wishPattern("(?:reply|report|send) (?:back )?(?:over|to|on) (?:the )?bridge");
/**
 * The clause runs to the next sentence mark or line break, commas included.
 */
const questionClause = /\b(?:check|see|verify|confirm|tell\s+me)\s+(?:whether|if)\b[^.?!\r\n]*/gi;
/**
 * The lookbehind lets "set up the webhook" count and keeps "is already set up" out.
 */
const accountChange = phrasePattern(
  "change", "update", "enable", "disable", "turn on", "turn off", "toggle", "configure",
  "set(?<!\\b(?:are|is|was|were|be|been|already|correctly|properly)\\s+set) up",
  "create (?:an? )?(?:new )?(?:api key|key|webhook|record|user|account|rule|invoice)",
  "add (?:my|our|the|a) (?:privacy|url|domain|record|key|card|bank|user|webhook|restriction)",
  "fill out", "fill in", "submit", "save (?:(?:the|my|our) )?(?:settings|changes|form|key)",
  "(?:delete|remove) (?:the|this|that|my)", "upload", "connect (?:my|our|the)",
);

/**
 * A false flag does not outweigh a prompt that asks for the reply.
 */
export function wantsBridgeReply({ replyToBridge, userPrompt }: IntentClassifierInput): boolean {
  return replyToBridge === true || bridgeReply.test(userPrompt);
}

/**
 * Here too either source is enough; false from the bridge cannot lift the owner's own ban.
 */
export function wantsNoChange({ bridgeReadOnly, userPrompt }: IntentClassifierInput): boolean {
  return bridgeReadOnly === true || saysToChangeNothing(userPrompt);
}

/** Whether something is set up is a question, not a change. */
export function asksForAccountChange(prompt: string): boolean {
  return accountChange.test(prompt.replace(questionClause, " "));
}

export function goalLine(text: string): string {
  return firstCharacters(oneLine(text), 180);
}
