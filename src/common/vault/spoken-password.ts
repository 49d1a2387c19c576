import { isCode, isMadeUp, isNoPassword, isPasswordLikeWord, isSentence } from "./password-shapes.ts";
import { secretNames } from "./secret-names.ts";

export interface SpokenPassword {
  password: string;
  /** Where it begins in the text. */
  start: number;
  /** With the words that only lead to it: "with the password Tulip!2024x". */
  phrase: string;
}

const passwordNames = secretNames.password;
export const being = "(?:is|was|ist|lautet|est|es|é|è)(?: (?:now|jetzt|ahora|maintenant))?";
const anyName = new RegExp(`(${passwordNames})|\\b(?:pass|pin|secret|token|(?:api|access|secret|private)[ _-]?key|(?:access|backup|recovery|security|verification) code(?=\\s+(?:${being})\\s|\\s*[:=]))(?![a-z])`, "giu");
/** " for the tea shop", " für shop.test", " (shop.test)", where a sign or a verb follows. */
export const whatFor =
  "(?:\\s+(?:\\([^()\\n]{1,40}\\)|there|dort|[\\w-]{1,40}(?:\\.[\\w-]{1,40}){1,3})|\\s+(?:at|for|of|on|to|auf|bei|beim|bij|de[rs]?|del|di|du|en|für|para|per|pour|sur|van|von|vom|voor|zu[mr]?)"
    + `(?:\\s+(?:https?://)?[^\\s:,;=]{0,60}[^\\s.:,;=!?]){1,4}?)(?=\\s+(?:${being})\\s|\\s*[:=])`;
/** Between a name and its value: " for the tea shop is ", '": ', " to ", ". It is ". */
const joint = new RegExp(
  `^["'\`]?(?:${whatFor})?(?:(?:\\s+(?:${being}))?(\\s*(?:\\*\\*)?[:=：])(?:\\*\\*)?\\s*|(['’]s\\s+|\\s+(?:${being})\\s+)|([.!]\\s+(?:[a-z]+(?:['’]s|\\s+(?:${being}))\\s+)?)|\\s+(?:(?:to|auf|should be|will be|(?:(?:has|was) )?changed to|[-–—→])\\s+)?|\\s*(?:是|は|[은는])\\s*)\\(?`,
  "i",
);
/** In "https://shop.test", "localhost:3000" and "10:30" it leads to nothing. */
const innerColon = /:(?:(?<=\bhttps?:)(?=\/\/)|(?<=(?:\blocalhost|:\/\/[^\s/:]{1,80}|\.\d{1,3}):)(?=\d)|(?<=\b\d{1,2}:)(?=\d\d(?:[ap]m)?(?!\w)))/gi;
const ownersName = /\b(?:my|our|mein|unser|mon|notre|mi|nuestra|minha)\s+$/i;
/** "A good password is long" */
const anyOne = /(?<!\p{L})(?:an?|any|each|every|eine?|jedes|una?|une|cada|chaque)\s+(?:\p{L}+\s+)?$/iu;
const leadIn = /(?:\b(?:and|avec|by|changed?|con|here(?:['’]?s| is)|enter|et|mit|reset|set|type|und|use|using|with|y)|@\S{1,30})\s+(?:(?:a|das|dem|la|le|my|the|this)\s+)?$/i;
/** "with the password sunflower"; "with password protection" and "reset my password please" give none away. */
const leadToOne = /(?:\b(?:avec|con|here(?:['’]?s| is)|enter|mit|type|use|using|with)\s+(?:das|dem|la|le|my|the|this)|@\S{1,30}|\busername:?\s+\S{1,30}\s+(?:and|mit|und|with))\s+$/i;
/** "user ana, ", "my account is ana, " */
const ownersUserName = /\b(?:user(?:name)?:?|(?:account|login) is) [^\s,]{1,30},? $/i;
/** "user ana@shop.test " */
const ownersAccount = /(?<!\w)(?:as|user(?:name)?|login|account|benutzer(?:name)?|als|usuario|como|utilisateur)\s*[:=]?\s*[^\s@]{1,25}@\S{1,25}\s+(?:and\s+)?$/i;
const quotedValue = /^(["'`“„«])\s?([^"'`“”„«»\n]{4,80}?)\s?["'`“”»]/;
/** In Chinese, Japanese and Korean, the sentence goes on without a blank. */
const plainValue = /^(?:[^\s,;\u0080-\uffff]{4,}(?=[\u3000-\u9fff\uac00-\ud7af\uff00-\uffef])|[^\s,;]{4,})/;
const clauseEnd = /^(?:$|[.,;!?)]+(?:\s|$)|\s+(?:at|auf|bei|en|for|für|on|para|pour|sur)\s+[\w-]+\.\w|\s+(?:and|aber|bitte|but|can|could|don['’]?t|et|now|please|pl[sz]|pour|puis|then|to|um|und|y)(?!\p{L})|\s*\n)/iu;
/** "tin drum 7" */
const wordsWithNumber = /^(?:\p{L}+ ){2,4}\d+(?![\w-])/u;
/** "correct horse battery" */
const severalWords = new RegExp(`^[\\p{L}\\p{N}'’-]+(?: [\\p{L}\\p{N}'’-]+){0,6}?(?=${clauseEnd.source.slice(1)})`, "iu");

/** "Tulip!2024x is my password", "use sunflower as the password", "blaue Tulpe 44 ist mein Passwort" */
const valueFirst = new RegExp(
  `(\\buse\\s+)?(?<![^\\s"'(])((?:(?<=^|[\\n,.:;!?]\\s)(?:\\p{L}{1,30} ){2,4}\\d{1,12})|[^\\s,;"'(]{4,60})["']?\\s+(?:als|as|comme|como|es|est|is|ist)\\s+`
    + `(?:das|la|le|mein|mi|mon|my|our|the|unser)\\s+(?:${passwordNames})(?![a-z])`,
  "giu",
);
/** "postgres://ann:hunter22@db.test", "curl -u ann:hunter22", "mysql -uann -phunter22" */
const besideUser = /:\/\/[^\s/:@]{0,80}:([^\s/@]{4,200})(?=@)|\s-u\s+["']?[\w.@-]{1,80}:([^\s"']{4,200})|\b(?:mysql\w{0,10}|mariadb)\s(?:[^\n]{0,80}?\s)?-p["']?([^\s"']{4,200})/g;
/** "Log in", "sign me in" */
const comingIn = "(?:log|sign)(?:ged)?(?:[ -]?|\\s(?:me|us)\\s)(?:in|on)";
/** "Here is the login: ana@shop.test / Tulip!2024x" */
const besideAddress = /(?<=@[\w.-]{1,60}\.[a-z]{2,20})(\s{0,3}[:/|,\n]\s{0,3}|\s[-–]\s)([^\s,;]{6,200})(?=[,;]|\s*(?:$|\n)|\s+(?:and|for|to|um|und|zum)(?!\w))/gi;
export const speaksOfAccess = new RegExp(`\\b(?:log-?ins?|${comingIn}|cred(?:ential)?s|access (?:data|for|to)|zugang(?:sdaten)?|anmelde\\w*)\\b`, "i");
/** "Sign in", but not "the login fails" */
const signIn = new RegExp(`(?<!\\b(?:an?|new|our|the|this|why)\\s+)\\b(?:${comingIn}(?:to)?\\b(?!\\s+(?:button|fail|flow|form|page|screen|take))|cred(?:ential)?s\\b)`, "gi");
/** "sign me in there: ana, ", "log in at shop.test as ana / ", "sign in (ana, the " */
const signInName = new RegExp(
  `(?<!\\b(?:an?|new|our|the|this|why)\\s+)\\b${comingIn}(?:to)?\\b[^\\n;!?]{0,80}?(?:\\(|(?::|,|\\s(?:as|using|with))\\s{1,3})([^\\s,;:/()]{1,60})(?:\\s*[,/|]\\s*|\\s+)(?:(?:and|my|the|with)\\s+){0,3}$`,
  "i",
);
/** "Log in with email / magic-link" is about ways to do so. */
const signInPair = new RegExp(signInName.source.replace("|using|with", ""), "i");
/** Nothing stands before "password hello-ana", or only whom or what it is for: "ana, ", "Open help.test, " */
const alone = /^\s*(?:[^\s,;:/]{1,30}\s*[,/]\s*)?$|\w\.[a-z]{2,20}(?:\/[^\s,]{0,30})?\s*[,(]\s*$/i;
/** "ana / hello-ana" and nothing else, as the answer to a question */
const bareLogin = /^\s*[\p{Ll}\d][\w.@-]{0,60}\s?\/\s?([^\s,;/]{6,60})\s*$/u;
const signInValue = /(?:\b(?:and|mit|using|with)\s+|[,:]\s+|\s[/|]\s*|(?<=@[\w.-]{1,60})(?::|\s+)|(?<=\w):(?=[^\s/\d]))(?=([^\s,;]{6,}))/gi;

export const sentenceEnd = /[.!?]\s+(?=\p{L})|[。！？\n]/u;

/** As much of a text as is looked at behind a name. */
const longestLook = 200;
/** "SHA256" is no password, "Tulip!2024x" is one. */
const shortestAlone = 8;

/** The first password, pin or token that the owner gives away in a sentence. */
export function findSpokenPassword(text: string): SpokenPassword | null {
  return spokenPasswords(text).next().value ?? null;
}

/** "ana" in "sign me in there: ana, ", as which the owner wants to be signed in. */
export function findSignInName(before: string): string {
  return signInName.exec(before.slice(-longestLook))?.[1] ?? "";
}

/** Up to the end of the sentence: a password may have several words, but for one that is no word itself. */
export function withoutSpokenPasswords(text: string): string {
  let [hidden, end] = ["", 0];
  for (const { start, password } of [...spokenPasswords(text)].toSorted((one, other) => one.start - other.start)) {
    if (start < end) continue;
    hidden += `${text.slice(end, start)}•••`;
    const last = start + password.length - 1;
    if (isTelling(password) && clauseEnd.test(text.slice(last + 1, last + longestLook))) {
      end = last + 1;
      continue;
    }
    const left = text.slice(last).search(sentenceEnd);
    if (left === -1) return hidden;
    end = last + left;
  }
  return hidden + text.slice(end);
}

function* spokenPasswords(text: string): Generator<SpokenPassword, undefined> {
  const withFewerColons = text.replace(innerColon, ".");
  for (const name of text.matchAll(anyName)) {
    const found = behindName(text, name, withFewerColons);
    if (found) yield found;
  }
  for (const { index, 0: phrase, 1: isNamed, 2: value = "" } of text.matchAll(valueFirst)) {
    const isPhrase = value.includes(" ");
    const isPassword = isPhrase ? !isNoPassword(value) && clauseEnd.test(text.slice(index + phrase.length, index + phrase.length + 9)) : isMadeUp(value) || (isNamed && isPasswordLikeWord(value));
    if (isPassword) yield { password: value, start: index + phrase.indexOf(value), phrase };
  }
  for (const { index, 0: whole, 1: inAddress, 2: ofUser, 3: password = ofUser ?? inAddress ?? "" } of text.matchAll(besideUser)) {
    const start = index + whole.length - password.length;
    if (!isNoPassword(password) && !isCode(password)) yield { password, start, phrase: password };
  }
  for (const { index, 1: sign = "", 2: value = "" } of speaksOfAccess.test(text) ? text.matchAll(besideAddress) : []) {
    const password = withoutEnd(value);
    // Not a telephone number, as in a signature.
    if (isMadeUp(password) && /\p{L}/u.test(password)) yield { password, start: index + sign.length, phrase: sign + password };
  }
  const [login = "", given = ""] = bareLogin.exec(text) ?? [];
  if (given && isTelling(given)) yield { password: given, start: login.lastIndexOf(given), phrase: given };
  for (const { index, 0: verb } of text.matchAll(signIn)) {
    const found = behindSignIn(text, index, verb);
    if (found) yield found;
  }
}

function behindName(text: string, name: RegExpExecArray, withFewerColons: string): SpokenPassword | null {
  const nameEnd = name.index + name[0].length;
  const behind = text.slice(nameEnd, nameEnd + longestLook);
  const [between, sign, verb, sentenceEnd] = joint.exec(withFewerColons.slice(nameEnd, nameEnd + longestLook)) ?? [];
  if (!between) return null;
  const rest = behind.slice(between.length);
  const before = text.slice(Math.max(0, name.index - 40), name.index);
  const allBefore = text.slice(Math.max(0, name.index - longestLook), name.index);
  const isLed = () => leadIn.test(before) || ownersUserName.test(before) || signInName.test(allBefore);
  const isTold = Boolean(sign ?? verb) || ownersAccount.test(before);

  const [quoted, , inQuotes] = quotedValue.exec(rest) ?? [];
  const word = withoutEnd(plainValue.exec(rest)?.[0] ?? "");
  const canBeSeveral = name[1] && !quoted && !isMadeUp(word) && (isTold || between.trim() || isLed() || /[,/(]\s*$/.test(before));
  const words = canBeSeveral ? ((isTold ? severalWords : wordsWithNumber).exec(rest)?.[0] ?? "") : "";
  const password = inQuotes ?? (words.includes(" ") ? words : word);
  // Behind "pin" or "token", only its looks tell.
  const canBeOne = name[1] || password.includes("-") || /^\d+$/.test(password) || isMadeUp(password);
  if (password.length < 4 || !canBeOne || isNoPassword(rest) || isSentence(words)) return null;

  const whole = quoted ?? password;
  const endsClause = clauseEnd.test(rest.slice(whole.length));
  // In the next sentence, only its looks tell.
  if (sentenceEnd && (words || password.length < shortestAlone || !isMadeUp(password) || !endsClause)) return null;
  const isAlone = endsClause && isTelling(password) && alone.test(allBefore);
  const isPin = /^pin$/i.test(name[0]) && /^\d{4,12}$/.test(password) && endsClause;
  const isNamed = name[1] && (sign ? !isCode(rest) : verb && (ownersName.test(before) || quoted));
  const [firstWord = ""] = password.split(" ", 1);
  const isOne = () => quoted || between.trim() || leadToOne.test(before) || allBefore.search(signIn) !== -1;
  const isWord = name[1] && (verb ? !anyOne.test(before) : words || (leadIn.test(before) ? isOne() : isLed())) && (endsClause || words) && isPasswordLikeWord(firstWord);
  if (!isPin && !isNamed && !isWord && !isAlone && (words || !isMadeUp(password))) return null;

  const [lead = ""] = ownersName.exec(before) ?? leadIn.exec(before) ?? [];
  const leadLength = lead.startsWith("@") ? 0 : lead.length;
  const start = nameEnd + between.length;
  // Which site it is for stays in the message.
  const phraseStart = /\w\.\w/.test(between) ? start : name.index - leadLength;
  return { password, start: start + whole.indexOf(password), phrase: text.slice(phraseStart, start + whole.length) };
}

function behindSignIn(text: string, index: number, verb: string): SpokenPassword | null {
  const sentence = /^[^\n]*?(?=[.!?]?\s*(?:\n|$)|[.!?]\s+\p{Lu})/u.exec(text.slice(index, index + longestLook))?.[0] ?? verb;
  // Of an order or an invoice, he goes on to say something: "Sign in to Stripe: RE-2024-0815 is unpaid".
  const isSubject = (lead: string, rest: string) =>
    /^(?:and|[,:])\s/.test(lead) && !clauseEnd.test(rest) && isSentence(/^\s+\S+/.exec(rest)?.[0] ?? "");
  // A made-up user name may stand before it.
  const isBesideName = (start: number, lead: string, value: string) =>
    /^\s*\/\s*$/.test(lead) && isTelling(value) && signInPair.test(sentence.slice(0, start + lead.length)) && clauseEnd.test(sentence.slice(start + lead.length + value.length));
  const found = [...sentence.matchAll(signInValue)].findLast(({ index: start, 0: lead, 1: whole = "" }) => {
    const value = withoutEnd(whole);
    return isBesideName(start, lead, value) || (isMadeUp(value) && !isSubject(lead, sentence.slice(start + lead.length + whole.length)));
  });
  if (!found) return null;
  const password = withoutEnd(found[1] ?? "");
  return { password, start: index + found.index + found[0].length, phrase: found[0] + password };
}

/** Beside a user name: "hello-ana", "Tulip!2024x", but not "ben", who may be the next one to sign in. */
function isTelling(value: string): boolean {
  return (isPasswordLikeWord(value) && value.includes("-")) || (isMadeUp(value) && /[!#$%&*+=?@^~]/.test(value));
}

/** A password may end with "!", but hardly with the full stop of its sentence. */
function withoutEnd(value: string): string {
  return value.replace(/&[\w.-]+=.*$/, "").replace(/[.)\]}"'`]+$/, "");
}
