import { bareOrder } from "#common/guards/owner/plain-words.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { extractInstructionalStepsFromText } from "../text/instructional-steps.ts";
import { spokenPartOf } from "../text/spoken-part.ts";
import { withoutWakePhrase } from "./heard-words.ts";

const done = "(?:(?:(?:i['’]?m|i am|(?:it|that)['’]?s) )?(?:all )?(?:done|finished|ready)(?: with (?:it|that))?|(?:i(?:['’]?ve)? )?(?:did|done) (?:it|that)|got it)";
const wholeOrder = (words: string) => new RegExp(`^(?:(?:sorry|${done})[\\s,.!]+)*(?:${words})\\??$`, "i");
const nextStep = wholeOrder("(?:go (?:on )?to |read(?: me)? |show me |what(?:['’]?s| is) )?(?:the )?next(?: step| one)?|move on|skip(?: (?:it|(?:that|this)(?: one| step)?))?");
/** Without its last word, "What now?" asks for the same step again. */
const whatNow = new RegExp(`^(?:(?:alright|good|ok|okay|so|yes|${done})[\\s,.!]+)*(?:(?:and|what|and what|what do i do) (?:next|now|then)|then what)\\W*$`, "i");
const repeat = wholeOrder("(?:no[\\s,.!]+)?(?:repeat(?: (?:that|it|(?:the|this|that)(?: last)? (?:step|one)))?(?: again)?|say (?:(?:that|it) )?again|once more|one more time|again|pardon|huh|what(?: (?:was that|did you say))?|come again|i did ?n['’]?t (?:catch|get|hear) (?:it|that))");
const isReady = wholeOrder(`${done}(?: for (?:it|(?:the )?next(?: one| step)?|step \\w+))?|yes|yeah|yep|sure|ok|okay|please|go (?:on|ahead)|continue`);
const keepReading = wholeOrder("(?:keep(?: on)?|go on|carry on|continue|resume)(?: (?:reading|talking|speaking))|read on");

/** Does what the owner asks of the speech itself; false when his words are for the model. */
export function obeySpokenCommand(engine: VoiceEngine, words: string, isAsked = isAskedForNextStep(engine)): boolean {
  const said = withoutWakePhrase(words);
  const order = bareOrder(said);
  // Steps wait while he asks something else: "Say that again" is about the answer then.
  const isAboutSteps = engine.activeVoiceMode === "instructional" || /\bstep\b/i.test(order);
  if (isAboutSteps && engine.instructionalStepsQueue.length > 0) {
    if (nextStep.test(order) || whatNow.test(said) || (isAsked && isReady.test(order))) return engine.advanceInstructionalStep().ok;
    if (repeat.test(order)) return engine.repeatInstructionalStep().ok;
  }
  return keepReading.test(order) && engine.resumeBookmarkedSpeech();
}

/** The same for what he types, below the very steps that are read to him: under another reply, "Yes" answers that. */
export function obeyTypedCommand(engine: VoiceEngine, words: string, lastReply: string): boolean {
  const { voiceEnabled, autoSpeak } = loadSettings();
  const { text } = spokenPartOf(lastReply);
  const [first] = extractInstructionalStepsFromText(text).steps;
  const isReadOut = voiceEnabled && (autoSpeak || engine.isLiveSession) && first !== undefined && first === engine.instructionalStepsQueue[0];
  // "Or shall I do it for you?" stands before his eyes.
  return isReadOut && obeySpokenCommand(engine, words, isAskedForNextStep(engine) && !/[?？]/.test(text));
}

/** "Ready for Step 2, or want me to repeat that?" */
function isAskedForNextStep(engine: VoiceEngine): boolean {
  return /^Ready for Step \d/.test(engine.getStatus().currentSpokenSentence);
}
