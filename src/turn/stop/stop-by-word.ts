import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { refusing } from "#common/guards/owner/owners-speech.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { isOnlyStop, isStopCommand, mayStopSomethingElse } from "#common/prompts/prompt-cues.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { runningReviewWork } from "#plans/reviews/running-work.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { answersApproval } from "../answers-question.ts";
import { chatWaitingForDevice } from "../relay/remote-work.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { doEach } from "./do-each.ts";
import { haltTurn } from "./halt-turn.ts";
import { stopPlatform } from "./stop-all-activity.ts";
import { stopElsewhere } from "./stop-elsewhere.ts";

const stopped = "🛑 **Stopped immediately.**";
const whatTurnsHold = " Halted active stream, evicted queued GPU tasks, and cancelled background browser harvesters.";

/**
 * Whether the owner wants the studio to stop. Where nothing is at work, "Cancel it" and "Stop running the old script every night" are tasks
 * like any other.
 */
export function asksToStop(sessionId: string, text: string): boolean {
  if (!isStopCommand(text)) return false;
  if (isAnythingAtWork() || isOtherWindowReplying(sessionId)) return true;
  // Nobody "cancels" what is read aloud: he has heard of something that he doesn't want.
  const isAboutSpeech = botVoiceEngine.getStatus().isSpeaking && !/\bcancel\b/i.test(text);
  return isOnlyStop(text) && (isAboutSpeech || !mayStopSomethingElse(text));
}

function isAnythingAtWork(): boolean {
  const { waitingPrompts, platformProgress } = turnState.getState();
  return getRunningTurn() !== null
    || waitingPrompts.length > 0
    || (platformProgress !== null && !platformProgress.isStopped)
    || chatWaitingForDevice() !== null
    || runningReviewWork.getState().length > 0;
}

const lead = "^(?:(?:no|oh|ok|okay|hey|wait|please|just|(?:can|could|will|would) you|you can)[,.!\\s]+)*";
/** Who speaks makes no signs: "stop that's the wrong client". */
const whatIsWrong = "don['’]?t|do not|(?:that|it)(?:['’]?s| is)|this is|you(?:['’]?re| are)|not|wrong|the (?:other|wrong)|i (?:said|meant)|(?:i|you) (?:\\w+ )?(?:did|have|had|made)";
/** "Stop! Don't send it", "No, stop clicking there": whoever watches the agent can't wait until it is done. */
const beginsWithStop = new RegExp(
  `${lead}(?:stop|halt|abort)(?: please)?(?:(?:\\s+(?:it|that|there|here|this|now))?(?:\\s*(?:[,.!;:…–—]|-(?!\\w))|\\s+(?:${whatIsWrong})\\b)|\\s+\\w+ing\\s+(?:it|that|them|there|these|this|those)\\b|\\s+(?!reading|speaking|talking)\\w+ing(?:\\s+\\w+){0,2}[.! ]*$`
    + "|\\s+(?:the|this|that)(?!\\s+(?:alarm|music|radio|timer)\\b)(?:\\s+\\w+){1,2}[.! ]*$"
    + "|\\s+(?:sending|paying|posting|deleting|booking|ordering|buying|calling|doing|going|working|downloading|exporting|harvesting|logging|clicking|typing|entering|opening|scrolling|searching|trying)\\b)",
  "i",
);
const onlySays = (words: string) => new RegExp(
  `^\\P{L}*(?:(?:no|oh|ok|okay|hey|please|just|now|(?:can|could|will|would) you)\\P{L}+)*(?:${words})(?:(?: for)? (?:a|one) (?:minute|moment|second|sec))?(?:\\P{L}+(?:now|please|there|thanks|thank you|bitte))*\\P{L}*$`, "iu",
);
/** "Stop I forgot the attachment", "Stop a second let me check", "Cancel that wrong client": in a hurry, nobody types a comma. */
const goesOnAfterStop = new RegExp(
  `${lead}(?:stop|halt|abort)\\s+(?:(?:it|that|this|now|please|(?:for )?a (?:minute|moment|second|sec))\\s+){0,2}`
    + "(?:(?:i|we|s?he|they)(?:['’]\\w+)?|i(?:m|ve|ll)|s?hes|they(?:re|ve)|there(?:['’]?s| are| is)|let me|go back|what are|why|(?:before|until) (?:i|it|we|you)|(?:and|first) (?:ask|check|explain|let|show|tell|wait))(?![\\w-])"
    + `|${lead}cancel (?:it|that|this)[,.!\\s]+(?:${whatIsWrong})(?!\\w)`,
  "i",
);
/** "Never mind, I found it", "Cancel that I changed my mind", "No need anymore": what it is still looking for is of no use. */
const callsOff = new RegExp(
  "^(?:(?:no|oh|ok|okay|sorry|actually|wait|stop|cancel|it|that|this|please)[,.!\\s]+)*(?:(?:never mind|forget it)(?=[,.!\\s]+\\w)"
    + "|i(?:['’]?ve| have)? (?:changed my mind|(?:already |just )?(?:did|done|found|got) it)|i(?:['’]?ll| will) (?:do|finish) (?:it|that|this|the rest) myself"
    + "|(?:(?:there|it|that)(?:['’]?s| is) )?(?:no (?:longer needed|need (?:any ?more|now))|not needed any ?more))(?!\\w)",
  "i",
);
/** "Wait!", "Hold on a second" */
const onlyWaits = onlySays("wait|hold (?:it|on|up)|hang on|pause(?: (?:it|that|this))?|not yet|warte[nt]?|moment|attends|attendez|espera");
/** "Hold on, let me check that first" */
const wantsTime = /^(?:(?:no|oh|ok|okay|hey|please|just)[,.!\s]+)*(?:wait|hold on|hang on|(?:one|a|just a) (?:minute|moment|second|sec))[,.!\s]+(?:let me|i(?:['’]?ll| have to| must| need to| want to)) (?:check|find|get|look|read|see|think)\b/i;
/** "That's enough", "Don't!" */
const onlyHalts = onlySays(
  "(?:(?:that|this)(?:['’]?s| is) )?enough|quit it|(?:end|pause|stop) (?:(?:the|this|your) )?(?:current )?(?:task|work)|forget (?:it|that)|leave (?:it|that)(?: alone)?|never mind|don['’]?t(?= *!)|no+(?= *!)|(?:don['’]?t|do not) (?:continue|do (?:anything|it|that)|go on)"
    + "|hör auf|aufhören|genug|arr[êe]te[zr]?|para|basta|alto",
);
/** "That's the wrong client, stop!", but not "If one bounces, stop" nor "Bob says, stop" */
const endsWithStop = /^(?!.*(?<!\p{L})(?:after|and|as soon as|if|once|then|unless|until|when(?:ever)?|asked|sa(?:id|ys)|tell|told|writes?|wrote)(?!\p{L}))(?:\S+\s+){1,12}(?<=[,.!;:…–—-]\s+|\s(?:please|you can)\s+)(?:please\s+)?(?:stop|halt)(?:\s+(?:it|now|please|that))*[.!\s]*$/iu;
/** "Don't send it" */
const forbidsDeed = new RegExp(
  `${lead}(?:don['’]?t|do not)\\s+(?:accept|add|approve|book|buy|call|cancel|change|charge|click|confirm|create|delete|deploy|do (?:it|that)|e-?mail|install|invite|merge|message|move|order|overwrite|pay|post|press|publish|push|refund|remove|reply|save|send|share|sign|submit|subscribe|text|touch|transfer|upload)\\b[^?]{0,40}$`,
  "i",
);

/** "That's the wrong client!", "Not that one" */
const complaint = new RegExp(
  `${lead}(?:(?:(?:(?:that|it|this)(?:['’]?s| is)|you(?:['’]?re?)?(?: (?!anything|if|never|not|something|what)\\w+){0,2}) )?(?:the )?wrong(?: \\w+){0,2}|(?:(?:that|it|this)(?:['’]?s| is) )?not (?:correct|her|him|it|right|that|there|this|what i \\w+(?: for)?|the (?:one|right))(?: one| way)?)[.! ]*$`,
  "i",
);
/** "No, the other one", "Wait! Only the roasted tea". Without such a sign, "no" begins a sentence like any other: "No sugar in mine". */
const beginsWithNo = new RegExp(`^(?!non[ -]stop)(?:(?:oh|ah|ok|okay|hey|sorry|actually)[,.!\\s]+)*(?:${refusing}|wait|hold on|wrong(?: one)?|warte|halt|attends|espera)(?:(?:\\s*[,.!;:…–—，、。！]|\\s+-)\\s*[^\\s\\d]|\\s+(?:${whatIsWrong}|i (?:mean|need|want)|choose|click|pick|take|use|no|wait|stop)(?!\\p{L}))`, "iu");
/** "Sorry, I meant Ana" */
const meantElse = /^(?:(?:oh|ok|okay|sorry|actually)[,.!\s]+)*(?:i meant|scratch that|correction\s*[:,])(?!\w)/i;
/** "No, that's fine", "No, don't stop", "No, that's all" */
const letsGoOn = new RegExp(
  "^\\P{L}*(?:no|nope|nah|nein|non|wait)\\P{L}+(?:sorry\\P{L}+)?(?!.*(?:but|except|wrong)(?!\\p{L}))(?:(?:don['’]?t|do not) (?:stop|worry)|go (?:on|ahead)|keep (?:at it|going|on)|continue|carry on|take your time"
    + "|thanks?|danke|merci|gracias|grazie|weiter so|(?:all|looks) good|(?:no|not a) (?:hurry|problem|rush|worries)|you(?:['’]?re| are) right|(?:i['’]?m (?:fine|good)|(?:that['’]?s|that is) (?:all|it)|nothing (?:else|more)|(?:that|it|this) works)(?=(?:\\P{L}+(?:for now|thanks|thank you))?\\P{L}*$)"
    + "|(?:that|it|this|all|everything)(?:['’]?s| is| looks)? (?:all )?(?:correct|exactly what i (?:need|want|meant)|fine|good|great|ok|okay|perfect|right))(?!\\p{L})",
  "iu",
);

/** He corrects what the agent is doing. An answer to what it asks him at the moment is none of that. */
export function interruptsWork(text: string): boolean {
  // Long blanks take the patterns minutes, and nobody shouts this much.
  const said = inPlainWords(oneLine(firstCharacters(text, 1000)));
  if (letsGoOn.test(said)) return false;
  if (wantsTime.test(said)) return !isWaitingForOwner();
  if ([beginsWithStop, goesOnAfterStop, endsWithStop].some((sign) => sign.test(said))) return true;
  const signs = [beginsWithNo, meantElse, forbidsDeed, complaint, onlyHalts, ...(isWaitingForOwner() ? [] : [onlyWaits, callsOff])];
  return signs.some((sign) => sign.test(said)) && !answersApproval(text);
}

/** "One moment" then says that he is still at it. */
function isWaitingForOwner(): boolean {
  const { controlMode, pendingApproval } = dockedBrowserAgent.getState();
  return controlMode === "user" || pendingApproval !== null;
}

/** The owner typed "stop". Gives the reply's text. */
export function stopByWord(sessionId: string, text: string): string {
  const isInOtherWindow = isOtherWindowReplying(sessionId);
  const content = getRunningTurn() || isInOtherWindow ? stopped + whatTurnsHold : stopped;
  if (isInOtherWindow) stopElsewhere(sessionId);
  else if (!isAnythingAtWork() && !botVoiceEngine.getStatus().isSpeaking) stopElsewhere();
  haltTurn("user_typed_hard_stop", { typed: text });
  doEach(stopPlatform);
  const { activeProvider: provider, activeModel: model } = loadSettings();
  const timestamp = Date.now();
  // The other window ends its reply itself, with all that it has written.
  if (!isInOtherWindow) chatStore.updateMessages(sessionId, (messages) =>
    messages.map((message) => (message.isStreaming ? { ...message, isStreaming: false } : message)));
  chatStore.appendMessages(
    sessionId,
    { id: newMessageId("stop_u"), role: "user", content: text, ownersWords: text, timestamp },
    { id: newMessageId("stop_a"), role: "assistant", content, timestamp, provider, model, isStreaming: false },
  );
  return content;
}
