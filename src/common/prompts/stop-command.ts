import { ownWordsIn, waiting } from "../guards/owner/owners-speech.ts";
import { bareOrder, inPlainWords } from "../guards/owner/plain-words.ts";
import { oneLine } from "../text/one-line.ts";
import { phrasePattern } from "../text/phrase-pattern.ts";

const stopThing = phrasePattern(
  "(?:stop|cancel|abort|halt) (?:button|btn|icon|handler|function|method|prop|propagation|immediatepropagation|event|watch|"
    + "loss|limit|sign|light|words?|gap)",
);
const workOnStopping = phrasePattern(
  "(?:build|create|write|add|implement|style|design|render|refactor)\\b.{0,30}\\b(?:stop|cancel|abort)",
);
const runningWork = "the (?:current |running )?(?:run|task|bot|agent|browser|loop|harvest|harvester|backup|export|stream)s?";
/** "Oh no, stop", "Actually, cancel that" */
const bareStop = new RegExp(
  `^(?:(?:please|hey|whoa|emergency|${waiting}|no+|oh|god|actually|ok|okay|now|just|never ?mind|(?:that['’]?s )?enough|i said|`
    + "(?:can|could|will|would) (?:we|you)|you (?:can|must|should|have to|need to)|i (?:need|want) you to|let['’]?s|make it)[,.!]* ){0,4}"
    + "(?:(?:stop|cancel|abort|halt)[,.!]* ){0,4}(?:stop|cancel|abort|halt|kill|quit)"
    + "(?: (?:it|(?:this|that)(?: thing)?|everything(?: you?(?:['’]?re| are)? doing)?|all(?: (?:task|run|job|loop)s?)?|"
    + `what you(?:['’]?re?| are) doing|you are doing|running|looping|working|(?:right )?t?here|mission|task|agent|${runningWork}))?`
    + "(?:[,.!]* (?:immediately|already|(?:for )?a (?:minute|moment|second|sec)|for today)){0,2}[^\\p{L}\\p{N}]*$",
  "iu",
);
const allOf = (work: string) => `all(?: (?:of|the|your|my|running))*(?: (?:${work}|it|that|these|this))?`;
const allWork = allOf("(?:task|run|job|loop|bot|agent)s?|activity|activities|work");
/** Nothing else may be meant: "Cancel the backup generator", "Stop all work at the Miller site", "Cancel the task if it fails". */
const endOfOrder =
  "(?=\\W*$|[.!?;:,…]| [–—-] | (?:and|at once|because|for (?:a|now|today)|if (?:possible|you (?:can|could|would))|immediately|it['’]?s|now|please|"
  + "right (?:away|now)|thanks?|that['’]?s|until i)(?!\\w))";
const stopPhrase = new RegExp(
  `(?:^|[.!?;,"] *|\\b(?:please|just|now|${waiting}|ok|okay) )(?:`
    + `stop (?:everything(?: you(?:['’]?re| are) doing)?|${allWork}|(?:what )?you(?:['’]?re| are) doing|doing that|it|this(?: (?:run|task|loop))?|`
    + `right now|immediately|running|looping|${runningWork})|`
    + `abort (?:everything|${allWork}|now|it|this|the (?:task|run|loop))|`
    + `halt (?:everything|${allWork}|now|it|this)|`
    + `cancel (?:everything|${allOf("tasks?")}|this (?:task|run)|the (?:task|run|backup|export|harvest)))${endOfOrder}`,
  "i",
);
/** "If it fails, …", "Bob says, …", but not "I said, …" nor "I don't know if that is right, …" */
const notForNow = /(?:(?:^|,\s*|\b(?:and|but|or|then)\s)(?:if|in case|once|unless|until|when(?:ever)?|as soon as)\s.*|(?:^|[\s,])(?<!\bi )(?:asked|said|says|told \S+|writes|wrote),?\s*)$/i;

/** The owner wants everything to stop at once; false where the text is about stop buttons and the like. */
export function isStopCommand(text: string): boolean {
  // 221 words are too long already, so the rest of a pasted text isn't read.
  const words = inPlainWords(text.trim().split(/\s+/, 221).join(" "));
  if (words.length > 220 || stopThing.test(words) || workOnStopping.test(words)) return false;
  return isOnlyStop(words) || oneLine(ownWordsIn(text)).split(/(?<=[.!?;])\s*/).some(ordersStop);
}

function ordersStop(sentence: string): boolean {
  const order = stopPhrase.exec(sentence);
  return order !== null && !notForNow.test(sentence.slice(0, order.index));
}

const namedWork = /\b(?:cancel|make it|(?:stop|abort|halt|kill) (?:it|this|that|the (?:backup|export|harvest|stream)s?)|stop doing that)\b/i;

/** "Cancel" may also be about the table that was booked just now, and "Stop the backup" about one on a website. */
export function mayStopSomethingElse(stopCommand: string): boolean {
  return namedWork.test(inPlainWords(stopCommand));
}

/** "No, stop!" says nothing that a later turn would want to know. */
export function isOnlyStop(text: string): boolean {
  return text.length <= 90 && bareStop.test(bareOrder(text));
}

const otherStopWord = /^(?:\/stop|cancel|enough|freeze|pause)$/i;

/** Whether he says nothing but to stop the work at hand. */
export function isStopWord(text: string): boolean {
  return otherStopWord.test(bareOrder(text)) || (isOnlyStop(text) && !mayStopSomethingElse(text));
}
