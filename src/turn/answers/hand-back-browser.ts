import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { humanControlHandoff } from "#agent/browser/handoff/human-control-handoff.ts";
import { inPlainWords } from "#common/guards/owner/plain-words.ts";
import { isContinueWord } from "#conversation/ledger/prompt-intents.ts";
import { getRunningTurn } from "../turn-slot.ts";

const his = "(?:(?!wrong|not|no )[\\w-]+ ){0,2}";
/** What he did there himself: "I've entered the code", "solved it", "captcha done". "Put in the code 1234" is an order, and "Did the payment work" a question. */
const deed = "(?:(?:i(?:['’]?(?:m|ve)| am| have)? )?(?:just |already )?(?:(?:did (?:it|that)|"
  + `(?:signed|logged) (?:(?:back|us|you) )?in(?:(?:to| (?:at|for|on|to|with)) ${his}[\\w-]+)?)`
  + "|(?:accepted|approved|completed|confirmed|done(?: with)?|entered|filled in|finished|paid|passed|(?<=\\bi(?:['’]?ve)? (?:just |already )?)(?:did|put(?: in)?)|"
  + `solved|typed(?: in)?|verified) (?:it|that|(?:my|the) ${his}[\\w-]+)(?: in)?(?: on my phone)?)`
  + "|(?:the )?(?:2fa|captcha|code|log-?in|password|sign-?in)(?:['’]?s| is)? (?:done|entered|finished|in|solved))";
/** "Das Captcha hab ich gelöst", "Ya está", but not "Ist das fertig" */
const deedElsewhere = "(?!ist )(?:(?:bin|captcha|code|das|den|der|es|habe?|ich|ist|login|mich|passwort|schon) )*(?:angemeldet|drin|eingegeben|eingeloggt|erledigt|fertig|gelöst|gemacht)"
  + "|(?:ya )?(?:hecho|listo)|ya está|c['’]est (?:bon|fait)|voilà|je suis connectée?";
/** "OK, done", "I'm signed in now", "Your turn"; and what the owner says behind it, as in "Done. Now open the invoices". */
const through = new RegExp(
  "^(?:(?:ok|okay|yes|yep|yeah|so|alright|all|and|now|there|that['’]?s it|(?:it|that)['’]?s)[,.! ]+){0,3}"
    + `(?:(?:i['’]?m |i am )?(?:done|ready|finished|through)(?: with (?:it|that|the ${his}[\\w-]+)| (?:logg|sign)ing in)?|(?:(?:i['’]?m|i am|you['’]?re|you are) )?(?:all set|good to go|signed in|logged in)|(?:i['’]?m|i am) in|${deed}|${deedElsewhere}`
    + "|t?here you go|(?:all )?yours|back to you|(?:you can )?have it back|your turn|over to you|(?:you (?:can )?)?take (?:it|over)(?: again| from here)?"
    + "|(?:you can )?(?:go(?: on)?|try(?: it)?)|you can continue|(?:hand|give) (?:it|the browser) back)"
    + "(?:[,.! ]+(?:now|again|please|thanks|go on|continue)(?!\\p{L})){0,2}(?: as \\S*[^\\s.!?])?(?:[^\\p{L}\\p{N}?]*$|[,.!;:]+ (?<more>.*))",
  "ius",
);

/**
 * Who has the browser may say that he is through, instead of pressing the button for it. True where that is all he says, and a task of the
 * chat has waited for it: as a prompt, the words would wait for the task in their turn.
 */
export function handBackBrowser(sessionId: string, text: string): boolean {
  if (dockedBrowserAgent.controlMode !== "user") return false;
  const said = through.exec(inPlainWords(text));
  const running = getRunningTurn();
  if (!(said || isContinueWord(text)) || (running && running.sessionId !== sessionId)) return false;
  humanControlHandoff.handBackToAgent();
  return running !== null && !said?.groups?.["more"];
}
