import { parseWebAddress } from "../net/address.ts";
import { asSpelledInAddress } from "../text/as-spelled-in-address.ts";
import { decoded } from "../text/decoded.ts";
import { wordsIn } from "../text/words-in.ts";
import { doneByAddress } from "./approvals/changing-verbs.ts";
import { decisivePatterns, removalRequest, sharing, undoing } from "./approvals/decisive-words.ts";
import { isWished } from "./owner/owners-wishes.ts";

const joining = "grant|join|follow|beitreten|folgen|unirse|seguir|rejoindre|suivre|unisciti|segui|participar|dolacz|liity|activar|activer|aktivieren|attiva";
const deed = new RegExp(`(?<!\\p{L})(?:${doneByAddress}|${joining}|one (?:click|tap)|quick (?:buy|order))(?!\\p{L})`, "u");
/** "/register" only opens a form, "/authorize" belongs to a sign-in, and "/ja" is Japanese. */
const agreeing = new RegExp(`^(?!\\p{L}{1,2}$|anmeld|aanmeld|authori|complet|enrol|finish|inscri|iscri|place|regist|send|sign|submit)(?:${asSpelledInAddress(decisivePatterns.agree.source)})`, "u");
const ordering = /^orders? (?:quick|now|new)$/;
const switches = new RegExp(`(?:^|[?&])(?:(?:action|cmd|do|op)=(?:${doneByAddress})|(?:agree|confirm(?:ed)?|force|ok|sure|${doneByAddress})=(?:1|y|yes|true|ok))(?:&|$)`, "i");
/** "/members/4417?status=ended" sets what "/members?status=ended" only picks. */
const setting = /(?<=[?&])(?:active|enabled?|newsletter|opt(?:in|out)|public|renewal|state|status)=[^&]+/gi;
const oneThing = /\/(?!(?:19|20)\d\d$)[^/]*\d[^/]*$/;
/** Letters hold such links for whoever is to do something with one click. */
const ticket = /(?<=[?&])(?:activation|auth|hash|key|nonce|otp|sig(?:nature)?|ticket|token)=(?=[^&]*\d)(?=[^&]*[a-z])[^&]{10,}/gi;

/** What is taken away, got or given, as buttons and owners say it. */
const kinds = [
  [decisivePatterns.remove, removalRequest, undoing],
  [decisivePatterns.pay, decisivePatterns.buy],
  [sharing, decisivePatterns.publish],
].map((patterns) => new RegExp(patterns.map(({ source }) => asSpelledInAddress(source)).join("|"), "u"));

const yes = /^(?:yes|y|ja|jo|si|sí|oui|sim|tak|da|ano|igen|evet|kyllä|ya|có|да|так|ναι|نعم|כן|हाँ|haan|はい|是|네|예)$/iu;
const manual = /\/(?:docs?|documentation|help|reference|tutorials?)\//i;

/**
 * The deeds that an address names, and does as soon as it is opened: "/rechnung/4417/stornieren", "/cuenta/cerrar",
 * "?method=invoice.remove". They are the words of buttons, at most two of them.
 */
function commandsInAddress(address: string): string[] {
  const { pathname = "", search = "" } = parseWebAddress(address) ?? {};
  if (manual.test(pathname)) return [];
  const short = (part = "") => {
    const words = wordsIn(asSpelledInAddress(part.toLowerCase()));
    return words.length < 3 ? words.join(" ") : "";
  };
  const [last = "", place = ""] = decoded(pathname).split("/").filter(Boolean).toReversed().map((step) => short(step.replace(/\.(?:php|html?|aspx?)$/i, "")));
  const [ending = deed, ...others] = kinds;
  // "/book" is a page, but "/book?room=4" may take the room.
  const patterns = [deed, agreeing, ending, ...(search || /\d/.test(pathname) ? others : [])];
  const isPhrase = ordering.test(`${place} ${last}`) || (!ending.test(place) && [`${place} ${last}`, `${last} ${place}`].some((words) => ending.test(words)));
  // "?method=invoice.remove", "?delete=17"
  const values = decoded(search).split(/[?&]/).flatMap((part) => [part.split("=")[1]?.split(".").at(-1), part.split("=")[0]].map(short));
  // "/konto/schliessen/ja"
  const agreed = yes.test(last) ? place : "";
  const found = [agreed, patterns.map((pattern) => pattern.exec(last)?.[0]).find(Boolean) ?? (isPhrase ? last : ""), ...(switches.exec(search) ?? []), ...values.filter((value) => ending.test(value))];
  return found.flatMap(wordsIn).filter((word) => !/^(?:1|y|yes|true|action|cmd|do|op)$/.test(word));
}

/** The words by which an address says that it does or sets something as soon as it is opened; none for most. */
export function deedsInAddress(address: string): string[] {
  const { pathname = "", search = "" } = parseWebAddress(address) ?? {};
  const settings = [...(search.match(ticket) ?? []), ...((oneThing.test(pathname) && search.match(setting)) || [])];
  return [...commandsInAddress(address), ...settings.flatMap(wordsIn)];
}

/** What addresses everywhere show of one thing, and by what they pick it. */
const usual = new Set(wordsIn(
  "about activity asc attachments by changes comments commits compose contact content create date desc detail details diff discussion documents edit en files history html index info invoice invoices items "
    + "json lines log logs map members messages name new notes options orders overview participants pdf photos php preview price prices print profile questions reply reviews schedule show stats status statistics summary timeline tracking view",
).map(asSpelledInAddress));
const usualKey =
  /^(?:utm_.*|.*(?:id|[-_]nr|[-_]no)|action|archived|assignee|author|back|cat|category|color|confirm\w*|cursor|date|day|dir|end|expanded|filters?|folder|from|group\w*|hl|in_?stock|label|lang|language|layout|limit|locale|mode|month|next|offset|order|p|page|per_?page|prev|priority|project|q|query|ref|referrer|return\w*|s|search|section|size|sort\w*|source|src|start|state|status|t|tab|tag|thread|type|(?:un)?read|v|version|view|week|year)$/i;

/**
 * What an address says of one thing beyond its number, or sets in its query, and nobody has spoken of: "/parcels/88213/refuse" behind "Where is it?".
 * `told` holds the words that explain an address, such as those of its link.
 */
export function unexplainedIn(address: string, told: string): string[] {
  const { pathname = "", searchParams = new URLSearchParams() } = parseWebAddress(address) ?? {};
  const partsOf = (text: string) => wordsIn(asSpelledInAddress(decoded(text).toLowerCase()));
  const explaining = new Set(partsOf(told));
  const isExplained = (word: string) => usual.has(word) || isWished(word, explaining) || (/\d/.test(word) && word !== "1");
  const [thing = "", part = ""] = pathname.split("/").filter(Boolean).slice(-2);
  const settings = [...searchParams].filter(([key]) => !usualKey.test(key) && !partsOf(key).every(isExplained)).map(([, value]) => value);
  return [/\d/.test(thing) ? part : "", ...settings].map(partsOf).flatMap((words) => (words.every(isExplained) ? [] : words));
}

const switchedOn = /^(?:1|on|true)$/i;
/** "?lang=ja" is Japanese. */
const tongue = /^(?:.*(?:lang|locale|culture|country).*|[a-z]{1,3})$/i;

/** What a query says yes to, in any language, and nobody has spoken of: "?boka=ja" behind "Price list". */
export function agreedIn(address: string, told: string): string[] {
  const { searchParams = new URLSearchParams() } = parseWebAddress(address) ?? {};
  const explaining = new Set(wordsIn(asSpelledInAddress(told.toLowerCase())));
  const isDeed = (key: string) => [...kinds, agreeing].some((kind) => kind.test(key));
  return [...searchParams].filter(([key, value]) => !tongue.test(key) && !usualKey.test(key) && (yes.test(value) || (switchedOn.test(value) && isDeed(asSpelledInAddress(key.toLowerCase())))))
    .flatMap(([key]) => wordsIn(asSpelledInAddress(key.toLowerCase()))).filter((word) => !isWished(word, explaining));
}

/** These show a script as a page, or as plain text. */
const codeHost = /^https:\/\/(?:(?:www\.)?git(?:hub|lab)\.com\/.+\/blob|raw\.githubusercontent\.com)\//i;

/** Whether an address gives a program to install, or a script to run. */
export function givesProgram(address: string): boolean {
  const { pathname = "", href = "" } = parseWebAddress(address) ?? {};
  if (/\.(?:exe|msi|dmg|pkg|apk|deb|rpm|appimage|jar)$/i.test(pathname)) return true;
  return /\.(?:sh|bat|cmd|command|ps1|vbs)$/i.test(pathname) && !codeHost.test(href);
}
