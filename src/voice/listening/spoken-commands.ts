import { bareOrder } from "#common/guards/owner/plain-words.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { withoutWakePhrase } from "./heard-words.ts";

const wholeOrder = (words: string) => new RegExp(`^(?:(?:done|got it|i['’]?m done|sorry)[\\s,.!]+)*(?:${words})\\??$`, "i");
const nextStep = wholeOrder("(?:go to |read(?: me)? |show me |what(?:['’]?s| is) )?(?:the )?next(?: step| one)?|move on|skip(?: (?:it|(?:that|this)(?: one| step)?))?");
const repeat = wholeOrder("repeat(?: (?:that|it|(?:the|this|that)(?: last)? (?:step|one)))?(?: again)?|say (?:(?:that|it) )?again|once more|one more time|again|pardon|huh|what(?: (?:was that|did you say))?|come again|i did ?n['’]?t (?:catch|get|hear) (?:it|that)");
/** "Ready for Step 2, or want me to repeat that?" */
const asksForNextStep = /^Ready for Step \d/;
const isReady = wholeOrder("yes|yeah|yep|sure|ok|okay|(?:(?:i['’]?m|(?:it|that)['’]?s) )?(?:all )?(?:ready|done|finished)|done with (?:it|that)|(?:i )?did (?:it|that)|got it|go (?:on|ahead)|continue");
const keepReading = wholeOrder("(?:keep(?: on)?|go on|carry on|continue|resume)(?: (?:reading|talking|speaking))|read on");

/** Does what the owner asks of the speech itself; false when his words are for the model. */
export function obeySpokenCommand(engine: VoiceEngine, words: string): boolean {
  const order = bareOrder(withoutWakePhrase(words));
  if (engine.instructionalStepsQueue.length > 0) {
    const isAsked = asksForNextStep.test(engine.getStatus().currentSpokenSentence);
    if (nextStep.test(order) || (isAsked && isReady.test(order))) return engine.advanceInstructionalStep().ok;
    if (repeat.test(order)) return engine.repeatInstructionalStep().ok;
  }
  return keepReading.test(order) && engine.resumeBookmarkedSpeech();
}
