import { asksForDeed, notTold, ownWordsIn } from "#common/guards/owner/owners-speech.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { originKeyOf } from "./lease-origins.ts";

const site = "domain|site";
const siteOrPage = `${site}|page`;
const hereOn = (place: string) => `(?:this|the|the current|the open) (?:web ?)?(?:${place}|tab)`;
/** "Leave this page open" */
const asItIs = "(?! (?:alone|as|blank|empty|open))";
const leaving = "(?:leave|leaving|(?:go|going|navigate|navigating) (?:away from|off))";
const not = "(?:do not|don't|never|(?<!do )not|mustn't|can't|cannot|without)";
/** Not "The banner should stay on the page" */
const ordered = `${notTold}(?<!(?<!\\w)(?:we|(?<!you )(?:should|will|would|must|can|may)|(?:let|make(?! sure)|keep)(?: \\w+){1,3}) )`;
const unneeded = "(?:(?:don't|do not|doesn't) (?:have|need) to|needn't|no (?:longer )?(?:need|reason) to|no longer|(?:don't|do not|not))";
/** Not "Stick to this page layout", nor "Stay on the page until it has loaded" */
const alone = "(?=\\W*$| (?:again|and|as|for|now|please|to|too|you)(?!\\w))";
/** "Make the logo smaller, only on this page" says where the logo is. A border is for who looks for something, or says nothing else. */
const looksForSomething = phrasePattern(
  "browse", "compare", "do (?:it|that|this)", "find", "get", "look", "(?<!in )order", "read", "search", "shop for", "what", "which", "^\\W*\\S+(?: \\S+){0,3}\\W*$",
);
/** "It is sold only on this site" */
const statement = "(?<!\\b(?:are|available|buy|exists?|is|offer|sell|sold|valid|works?)(?: \\S+){0,4} )";

/** The border that the owner draws around the page in front: its whole site, or where he speaks of the page, the section that it belongs to. */
export function findBorder(prompt: string, page: URL): "site" | "section" | null {
  if (staysOn(site, prompt, page)) return "site";
  return staysOn(siteOrPage, prompt, page) ? "section" : null;
}

function staysOn(anyPlace: string, prompt: string, page: URL): boolean {
  const here = hereOn(anyPlace);
  const elsewhere = `(?:(?:another|any other|other|different) (?:web ?)?(?:${anyPlace})s?|anywhere else|elsewhere)`;
  const domain = originKeyOf(page.href);
  const place = domain ? `(?:${here}|(?:www\\.)?${escapePattern(domain)})` : here;
  return saysInOrder(prompt, phrasePattern(
    `${ordered}(?<!${unneeded} )(?:(?:stay|remain) (?:at|on|in|within)|(?:keep|stick) (?:to|with)) ${place}${alone}`,
    `${ordered}(?:${not}|may not)(?: allowed)?(?: to)?(?: ever)? ${leaving} ${place}${asItIs}`,
    `${ordered}(?:search|use|visit) only ${place}(?! as(?!\\w))`, "^\\W*(?:please )?stay here(?: please)?(?=\\W*$)",
    `${ordered}${not} (?:browse|go|going|look|looking|navigate|open|opening|search|switch|use|using|visit|visiting)(?: (?:at|on|to))? ${elsewhere}`,
  )) || (looksForSomething.test(prompt) && saysInOrder(prompt, phrasePattern(
    `(?=[jo])${statement}(?:just|only) (?:(?:look|search|stay|work) )?(?:on|in|use|within) ${place}`,
    `(?=[iosuw])${statement}(?:on|in|search|use|within) ${place} only`,
    `^\\W*(?:please )?(?:just|only) ${place}(?: please)?(?=\\W*$)`,
  )));
}

const thisPage = hereOn(siteOrPage);
const there = `(?:that (?:web ?)?(?:${siteOrPage}|tab)|${thisPage})`;
/** Other pages may be on the same site. */
const otherPlaces = `(?:(?:any|another|other|different) (?:(?:web ?)?site|shop|store|seller)s?|(?:any|every|some)where(?: else)?|elsewhere|wherever)${alone}`;
const allowed = "(?:^\\W*|(?<!\\w)(?:you (?:can|may)(?: now| also)?|(?:fine|free|ok|okay) to|now|ok|okay|please|then) )";
const lifting = phrasePattern(
  `${allowed}(?:browse|buy|check|compare|find|get|go|look|open|order|search|see|try|use|visit) (?:\\S+ ){0,5}?${otherPlaces}`,
  `${allowed}leave ${thisPage}${asItIs}`, `${allowed}(?:forget(?: about)?|stop (?:staying|working) (?:on|in|within)) ${there}`,
  `${ordered}${unneeded} stay (?:(?:on|in|within) ${thisPage}|here)`, "(?:any|every|other) (?:web ?)?sites? (?:is|are) (?:fine|ok|okay|allowed)",
);

/** What the agent asks him, where the border keeps it from what he wants. */
export const askToLeave = "May I leave this site?";

/** "You can leave this site now" */
export function liftsBorder(prompt: string): boolean {
  return saysInOrder(prompt, lifting);
}

const clauseEnd = /[.!?;,:]+(?:\s|$)|\n|\sbut\s/i;
const question = /^\W*(?:how|what|when|where|which|who|why|are|can|could|did|do(?! (?:all|everything|it|not|so|that|this)(?!\w))|does|is|should|was|will|would)(?!\w)/i;

/** "What does it cost? Only on this site" asks about the price, and "Do visitors stay on this page?" orders nothing. */
function saysInOrder(prompt: string, order: RegExp): boolean {
  return ownWordsIn(prompt).split(clauseEnd).some((clause) => order.test(clause) && (!question.test(clause) || asksForDeed(clause)));
}
