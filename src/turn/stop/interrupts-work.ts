import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { refusing, waiting } from "#common/guards/owner/owners-speech.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { isStopWord } from "#common/prompts/stop-command.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { answersApproval } from "../answers-question.ts";

/**
 * Whoever watches the agent can't wait until it is done: does he call it back from what it does at the moment? An answer to what it asks
 * him is none of that.
 */
export function interruptsWork(text: string): boolean {
  // Long blanks take the patterns minutes, and nobody shouts this much.
  const said = inPlainWords(oneLine(firstCharacters(text, 1000)));
  const isWaiting = isWaitingForOwner();
  if (letsGoOn.test(said) || (isWaiting && wantsTime.test(said))) return false;
  if ([beginsWithStop, cancelsMistake, endsWithStop].some((sign) => sign.test(said))) return true;
  const signs = [saysEnough, objects, corrects, ...(isWaiting ? [] : [saysWait, wantsTime, callsOff])];
  return (isStopWord(said) || signs.some((sign) => sign.test(said))) && !answersApproval(text);
}

/** "One moment" then says that he is still at it. */
function isWaitingForOwner(): boolean {
  const { controlMode, pendingApproval } = dockedBrowserAgent.getState();
  return controlMode === "user" || pendingApproval !== null;
}

/** A sentence that begins so, and goes on in one of the ways. An apostrophe may be curly or missing. */
function sentence(beginning: string, ...ways: string[]): RegExp {
  return new RegExp(`^${beginning}(?:${ways.join("|")})`.replaceAll("'", "['’]?"), "iu");
}

const moment = "(?:for )?(?:a|one) (?:minute|moment|second|sec)";
const itIs = "(?:that|it|this)(?:'s| is)";
const smallWord = "no|oh|ok|okay|hey|please|just|actually";
const request = "(?:can|could|will|would) you";
const lead = `(?:(?:${smallWord}|wait|${request}|you can)[,.! ]+)*`;
const end = "[.! ]*$";
/** In a hurry, nobody types a comma before it: "stop that's the wrong client". */
const whatIsWrong = `(?:don't|do not|${itIs}|you(?:'re| are)|not|wrong|the (?:other|wrong)|i (?:said|meant)|(?:i|you) (?:\\w+ )?(?:did|have|had|made))(?!\\w)`;
const nextSentence =
  "(?:i(?:m|ve|ll)?|we|you|that one|s?hes?|they(?:re|ve)?|it(?! (?:after|as soon|if|once|when))|there(?:'s| are| is)|let me|go back|what are|why|"
  + "(?:before|till?|until) (?:i|it|we|you)|and|first)(?![\\w-])";
/** What takes a while, and can be broken off. Not "the ads" nor "the subscription" */
const longWork =
  "(?:booking|build|call|deletion|deploy(?:ment)?|download|export|harvest|import|install(?:ation)?|migration|order|payment|purchase|scan|script|search|sync|transfer|upload)s?";
/** "Don't worry" and the like call nothing back. */
const sparedVerbs = "(?:ask|be|bother|care|continue|forget|have|hurry|know|let|like|mind|rush|see|stop|think|understand|wait|want|worry|you)";

const beginsWithStop = sentence(
  `${lead}(?:stop|halt|abort)(?: please)?`,
  // "Stop! Don't send it", "Stop it you're deleting the wrong one"
  `(?: (?:it|that|there|here|this|now))?(?: ?(?:[,.!;:…–—]|-(?!\\w))| ${whatIsWrong})`,
  // "Stop I forgot the attachment", "Stop a second let me check"
  `(?: (?:it|that|this|everything|now|please|${moment})){0,2} ${nextSentence}`,
  // "Stop clicking there", "Stop sending emails to Bob", "Stop searching". "Stop talking" is for the voice.
  " \\w+ing (?:it|that|them|there|these|this|those)(?!\\w)",
  " (?:sending|paying|posting|deleting|booking|ordering|buying|calling|doing|going|working|downloading|exporting|harvesting|logging|clicking|typing|entering|opening|scrolling|searching|trying|"
    + "adding|changing|editing|filling|importing|moving|pushing|removing|saving|uploading|writing)(?!\\w)",
  ` (?:the|this|that) (?:\\w+ )?${longWork}(?: now| please)?${end}`,
);

/** "Cancel that, wrong client". What else he cancels may be a booking. */
const cancelsMistake = sentence(lead, `cancel(?: (?:it|that|this))?(?: please)?[,.! ]+${whatIsWrong}`);

/** "That's the wrong client, stop!", but not "If one bounces, stop" nor "Bob says, stop" */
const endsWithStop = sentence(
  "(?!.*(?<!\\p{L})(?:after|and|as soon as|if|once|then|unless|until|when(?:ever)?|asked|sa(?:id|ys)|tell|told|writes?|wrote)(?!\\p{L}))(?:\\S+ ){1,12}",
  `(?<=[,.!?;:…–—-] | (?:please|you can) )(?:please )?(?:stop|halt)(?: (?:it|now|please|that))*${end}`,
);

const objects = sentence(
  lead,
  // "Don't send it", but not "Don't forget the attachment"
  `(?:don't|do not) (?!\\w+ me(?!\\w)|${sparedVerbs}(?!\\w))\\w+(?:(?: [^\\s,.!?;]+){0,3}${end}| (?:her|him|it|that|them|this)(?: yet)?[,.!;]+ )`,
  // "You're in the wrong account"
  `(?:(?:${itIs}|you(?:'re?)?(?: (?!anything|if|never|not|something|what)\\w+){0,4}) )?(?:the )?wrong(?: \\w+){0,2}(?:${end}|[,.!;]+ )`,
  // "Not that one", "That's not what I asked for"
  `(?:(?:${itIs} )?not|(?:that|it|this) isn't) (?:correct|her|him|it|like that|right|that|there|this|what i \\w+(?: for)?|the (?:one|right(?: \\w+)?))(?: one| way)?${end}`,
);

const corrects = sentence(
  "(?:(?:oh|ah|ok|okay|hey|sorry|actually)[,.! ]+)*",
  // "No, the other one", "Wait! Only the roasted tea". Without such a sign, "no" begins a sentence like any other: "No sugar in mine".
  `(?!non[ -]stop)(?:${refusing}|${waiting}|wrong(?: one)?|warte|halt|attends|espera)`
    + `(?:(?: ?[,.!;:…–—，、。！]| -) ?[^ \\d]| (?:${whatIsWrong}|(?:i (?:mean|need|want)|choose|click|make|pick|take|use|no|wait|stop)(?!\\p{L})))`,
  // "Sorry, I meant Ana"
  "(?:i meant(?! to )|scratch that|correction ?[:,])(?!\\w)",
);

/** "Never mind, I found it", "Cancel that I changed my mind", "No need anymore": what it is still looking for is of no use. */
const callsOff = sentence(
  "(?:(?:no|oh|ok|okay|sorry|actually|wait|stop|cancel|it|that|this|please)[,.! ]+)*",
  "(?:never mind|forget it)[,.! ]+(?!(?:about|how|if|my|the|wh\\w+) )\\w",
  "(?:i(?:'ve| have)? )?changed my mind(?!\\w)",
  "i(?:'ve| have)? (?:(?:already |just )?(?:did|done|found|got) it)(?!\\w)",
  "i(?:'ll| will| can) (?:(?:do|finish) (?:(?:it|that|this) myself|the rest)|take it from here)(?!\\w)",
  "(?:(?:there|it|that)(?:'s| is) )?(?:no longer needed|no need (?:any ?more|now)|not needed any ?more)(?!\\w)",
);

/** "Hold on, let me check that first" */
const wantsTime = sentence(
  `(?:(?:${smallWord})[,.! ]+)*(?:${waiting}|${moment})[,.! ]+`,
  "(?:let me|i(?:'ll| have to| must| need to| want to)) (?:check|find|get|look|read|see|think)(?!\\w)",
);

/** Whoever says nothing else: "OK, hold on a second, please" */
function onlySays(...phrases: string[]): RegExp {
  return sentence(
    `\\P{L}*(?:(?:${smallWord}|now|${request})\\P{L}+)*`,
    `(?:${phrases.join("|")})(?: ${moment})?(?:\\P{L}+(?:now|please|there|thanks|thank you|bitte))*\\P{L}*$`,
  );
}

const saysWait = onlySays(
  "wait", "hold (?:it|on|up)", "hang on", "pause(?: (?:it|that|this))?", "not yet",
  "warte[nt]?(?: kurz| mal)?", "moment(?: mal)?", "attends", "attendez", "espera", "un momento?",
);

const saysEnough = onlySays(
  "(?:that|this)(?:'s| is) enough", "that(?:'ll| will) do", "never mind", "(?:drop|forget|scrap)(?: about)? (?:it|that)", "leave (?:it|that)(?: alone)?", "don't bother",
  "(?:end|pause) (?:(?:the|this|your) )?(?:current )?(?:task|work)", "(?:don't|do not) (?:continue|do (?:anything|it|that)|go on)",
  // Without the sign, both may answer something.
  "(?:don't|no+)(?= *!)",
  "hör (?:bitte )?auf(?: damit)?", "aufhören", "genug", "abbrechen", "lass (?:das|es)(?: sein)?", "schluss(?: damit| jetzt)?",
  "arr[êe]te[zr]?(?: ça)?", "laisse tomber", "para(?: ya)?", "déjalo", "basta", "alto",
);

/** "No, that's fine", "No, don't stop", "No, that's all" */
const letsGoOn = sentence(
  "\\P{L}*(?:no|nope|nah|nein|non|wait)\\P{L}+(?:sorry\\P{L}+)?(?!.*(?:but|except|wrong)(?!\\p{L}))",
  "(?:(?:don't|do not) (?:stop|worry)|go (?:on|ahead)|keep (?:at it|going|on)|continue|carry on|take your time|weiter so)(?!\\p{L})",
  "(?:thanks?|danke|merci|gracias|grazie|(?:no|not a) (?:hurry|problem|rush|worries)|you(?:'re| are) right)(?!\\p{L})",
  "(?:(?:that|it|this|all|everything)(?:'s| is| looks)? (?:all )?(?:correct|exactly what i (?:need|want|meant)|fine|good|great|ok|okay|perfect|right)|(?:all|looks) good)(?!\\p{L})",
  "(?:i'm (?:fine|good)|(?:that's|that is) (?:all|it)|nothing (?:else|more)|(?:that|it|this) works)(?:\\P{L}+(?:for now|thanks|thank you))?\\P{L}*$",
);
