import type { VoiceEngine } from "../engine/engine-context.ts";
import { withoutWakePhrase } from "./heard-words.ts";

const wholeOrder = (words: string) => new RegExp(`^(?:(?:and|now|please|ok|okay)[\\s,]+)*(?:${words})(?:[\\s,]+(?:please|now))?[\\s.!?]*$`, "i");
const nextStep = wholeOrder("(?:go to |show me |what(?:'s| is) )?(?:the )?next(?: step| one)?");
const repeat = wholeOrder("(?:(?:can|could) you )?(?:repeat(?: (?:that|it|(?:the|this|that)(?: last)? (?:step|one)))?(?: again)?|say (?:that|it) again|once more|again)");
/** "Ready for Step 2, or want me to repeat that?" */
const asksForNextStep = /^Ready for Step \d/;
const isReady = wholeOrder("(?:(?:yes|yeah|yep|sure)[\\s,]+)?(?:yes|yeah|yep|sure|ok|okay|(?:i['’]m )?(?:ready|done)|got it|go (?:on|ahead)|continue)");
const keepReading = wholeOrder("(?:keep|go on|continue|resume)(?: (?:reading|talking|speaking))|read on");

/** Does what the owner asks of the speech itself; false when his words are for the model. */
export function obeySpokenCommand(engine: VoiceEngine, words: string): boolean {
  const order = withoutWakePhrase(words);
  if (engine.instructionalStepsQueue.length > 0) {
    const isAsked = asksForNextStep.test(engine.getStatus().currentSpokenSentence);
    if (nextStep.test(order) || (isAsked && isReady.test(order))) return engine.advanceInstructionalStep().ok;
    if (repeat.test(order)) return engine.repeatInstructionalStep().ok;
  }
  return keepReading.test(order) && engine.resumeBookmarkedSpeech();
}
