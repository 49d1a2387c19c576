import { withoutQuotations } from "../guards/owner/owners-speech.ts";
import { inPlainWords } from "../guards/owner/plain-words.ts";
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
const bareStop = new RegExp(
  "^(?:(?:please|hey|whoa|emergency|wait|hold on|no|oh|ok|okay|now|just|never ?mind|(?:that['’]?s )?enough|i said|(?:can|could|will|would) you|you (?:can|must|should|have to|need to)|i (?:need|want) you to|let['’]?s)[,.!]* ){0,4}"
    + "(?:(?:stop|cancel|abort|halt)[,.!]* ){0,4}(?:stop|cancel|abort|halt|kill|quit)"
    + "(?: (?:now|it|this|that|right now|immediately|everything(?: you?(?:['’]?re| are)? doing)?|all(?: (?:task|run|job|loop)s?)?|"
    + `what you(?:['’]?re?| are) doing|you are doing|running|looping|working|(?:right )?t?here|mission|task|agent|${runningWork}))?`
    + "(?:[,.!]* (?:please|(?:right )?now|immediately|already|(?:for )?a (?:minute|moment|second|sec)|for (?:now|today)|thanks|thank you)){0,2}[^\\p{L}\\p{N}]*$",
  "iu",
);
/** "Cancel the task for Friday", "the backup plan" */
const partOfName = "(?! ?[\"“]| (?:about|called|named|plan|software|subscription|with)\\b| for (?!a |good|me|now|today))";
/** "Cancel all unpaid invoices" and "Stop all ads for Pardell" are tasks, no orders to stop. */
const allOf = (work: string) =>
  `all(?= (?:(?:the|of|your|my|running) )*(?:${work}|this|that|these|it|you|and|now|right|immediately|please)\\b| ?[.!?;,]|$)`;
const allWork = allOf("(?:task|run|job|loop|bot|agent)s?|activity|activities|work");
const stopPhrase = new RegExp(
  "(?:^|[.!?;,\"] *|\\b(?:please|just|now|wait|hold on|ok|okay) )(?:"
    + `stop (?:everything|${allWork}|(?:what )?you(?:['’]?re| are) doing|doing that|it (?:right )?now|it immediately|`
    + `this (?:(?:right )?now|run|task|loop)|right now|immediately|running|looping|${runningWork})|`
    + `abort (?:everything|${allWork}|now|it|this|the (?:task|run|loop))|`
    + `halt (?:everything|${allWork}|now|it|this)|`
    + `cancel (?:everything(?! (?:after|at|before|from|i|in|on|with|for (?!now|today))\\b)|${allOf("tasks?")}|this (?:task|run)|the (?:task|run|backup|export|harvest)${partOfName}))\\b`,
  "i",
);
/** "If it fails, …", "Bob says, …", but not "I said, …" nor "I don't know if that is right, …" */
const notForNow = /(?:(?:^|,\s*|\b(?:and|but|or|then)\s)(?:if|in case|once|unless|until|when(?:ever)?|as soon as)\s.*|(?:^|[\s,])(?<!\bi )(?:asked|said|says|told \S+|writes|wrote),?\s*)$/i;
/** "… if it fails", but not "… if you can" */
const laterOn = /^ (?:after|as soon as|if|once|unless|when)\b(?! (?:and for all|possible|you (?:can|could|would)\W*$))/i;

/** The owner wants everything to stop at once; false where the text is about stop buttons and the like. */
export function isStopCommand(text: string): boolean {
  // 221 words are too long already, so the rest of a pasted text isn't read.
  const words = inPlainWords(text.trim().split(/\s+/, 221).join(" "));
  if (words.length > 220 || stopThing.test(words) || workOnStopping.test(words)) return false;
  return isOnlyStop(words) || oneLine(withoutQuotations(inPlainWords(text))).split(/(?<=[.!?;])\s*/).some(ordersStop);
}

function ordersStop(sentence: string): boolean {
  const order = stopPhrase.exec(sentence);
  return order !== null && !notForNow.test(sentence.slice(0, order.index)) && !laterOn.test(sentence.slice(order.index + order[0].length));
}

const namedWork = /\b(?:cancel|(?:stop|abort|halt|kill) (?:it|this|that|the (?:backup|export|harvest|stream)s?)|stop doing that)\b/i;

/** "Cancel" may also be about the table that was booked just now, and "Stop the backup" about one on a website. */
export function mayStopSomethingElse(stopCommand: string): boolean {
  return namedWork.test(inPlainWords(stopCommand));
}

/** "No, stop!" says nothing that a later turn would want to know. */
export function isOnlyStop(text: string): boolean {
  return text.length <= 90 && bareStop.test(inPlainWords(text));
}

const keySetup = phrasePattern(
  "(?:api|secret|site)[-_\\s]*keys?", "access[-_\\s]*tokens?", "(?:webhook|signing|client)[-_\\s]*secrets?", "integration\\s*vault",
  "(?:paste|register|configure|install|update|add|save|enter|check|verify|rotate|set(?:[-_]|\\s*)up) (?:(?:the|my|all) )?"
    + "(?:(?:api|secret|site|webhook|provider|integration) )?keys?",
  "save (?:ai|maps|payments|email|sms|integrations?) config(?:uration)?",
);
const keyPagePath = /\/(?:settings|integrations|api[-_]?keys|credentials|webhooks)(?![\w-])/i;

/** The task is about API keys and the like, not about signing in. */
export function isKeySetupGoal(goal: string): boolean {
  return keySetup.test(goal) || keyPagePath.test(goal);
}

const readOnlyCue = phrasePattern(
  "read(?:-|\\s*)only", "(?:do not|don't) (?:delete|modify|create|change|edit|write|paste|save|touch|update)",
  "just (?:check|look|inspect|list|audit|report)", "report back only",
  "without (?:modifying|changing|deleting|editing|saving)",
);
const writeRequest = phrasePattern(
  "(?:paste|inject|install|register|configure|save) (?:(?:the|my|this|these) )?"
    + "(?:(?:api|secret|site|maps|gemini|turnstile) )?keys?",
  "create (?:a )?(?:new )?(?:api|server|browser|secret) key",
  "save (?:in|into|to) (?:admin/)?settings",
  "click [\"“”\\x27‘’`*]*(?:save|apply|submit|update|publish|enable)",
  "(?:enable|check|select|add|toggle|update|edit|fix|modify|restrict)(?:\\W+\\w+){0,5}\\W+"
    + "(?:apis?|restrictions?|keys?|settings?|permissions?|widget|checkbox(?:es)?)",
  "save (?:changes|it|the key|settings)",
);
const negatedClause = /\b(?:do\s+not|don['’]?t|never|without)\b[^.!?;\r\n]{0,140}/gi;

/** The task changes nothing: the goal says so and asks for no change beside that. */
export function isReadOnlyIntent(goal: string): boolean {
  return readOnlyCue.test(goal) && !writeRequest.test(withoutNegatedClauses(goal));
}

/** What the owner does want, without what he doesn't. */
export function withoutNegatedClauses(text: string): string {
  return text.replace(negatedClause, " ");
}
