import { isCode, isMadeUp, isNoPassword, isPasswordLikeWord, isSentence } from "./password-shapes.ts";

export interface SpokenPassword {
  password: string;
  /** Where it begins in the text. */
  start: number;
  /** With the words that only lead to it: "with the password Tulip!2024x". */
  phrase: string;
}

export const passwordNames = "pass(?:words?|code|phrase|wort|wd|(?=\\s*[:=]))|pass?[wor]{2,4}d|pwd|psw|mdp|kennwort|contrase[ñn]a|(?<=\\bmi )clave|mot de passe|senha|(?<![a-z])pw(?![a-z])|wachtwoord|парол[ья]"
  + "|has[łl](?:o|em)|[şs]ifre(?:m|miz|si)?(?!\\p{L})|lösenord|adgangskode|heslo|salasana|jelsz[óo]|密[码碼]|パスワード|비밀번호";
export const being = "(?:is|was|ist|lautet|est|es|é|è)(?: (?:now|jetzt|ahora|maintenant))?";
const anyName = new RegExp(`(${passwordNames})|\\b(?:pass|pin|secret|token|(?:api|access|secret|private)[ _-]?key|(?:access|backup|recovery|security|verification) code(?=\\s+(?:${being})\\s|\\s*[:=]))(?![a-z])`, "giu");
/** " for the tea shop", " für shop.test", " (shop.test)", where a sign or a verb follows. */
export const whatFor =
  "(?:\\s+(?:\\([^()\\n]{1,40}\\)|there|dort|[\\w-]{1,40}(?:\\.[\\w-]{1,40}){1,3})|\\s+(?:at|for|of|on|to|auf|bei|beim|de[rs]?|del|du|en|für|para|pour|sur|von|vom|zu[mr]?)"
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
/** "user ana, " */
const ownersUserName = /\buser(?:name)?:? [^\s,]{1,30},? $/i;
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
/** "Here is the login: ana@shop.test / Tulip!2024x" */
const besideAddress = /(?<=@[\w.-]{1,60}\.[a-z]{2,20})(\s{0,3}[:/|,\n]\s{0,3}|\s[-–]\s)([^\s,;]{6,200})(?=[,;]|\s*(?:$|\n)|\s+(?:and|for|to|um|und|zum)(?!\w))/gi;
export const speaksOfAccess = /\b(?:log-?ins?|(?:log|sign)(?:ged)?[ -]?(?:in|on)|cred(?:ential)?s|access (?:data|for|to)|zugang(?:sdaten)?|anmelde\w*)\b/i;
/** "Sign in", but not "the login fails" */
const signIn = /(?<!\b(?:an?|new|our|the|this|why)\s+)\b(?:(?:log|sign)(?:ged)?[ -]?(?:in|on)(?:to)?\b(?!\s+(?:button|fail|flow|form|page|screen|take))|cred(?:ential)?s\b)/gi;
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

/** Up to the end of the sentence: a password may have several words. */
export function withoutSpokenPasswords(text: string): string {
  let [hidden, end] = ["", 0];
  for (const { start, password } of [...spokenPasswords(text)].toSorted((one, other) => one.start - other.start)) {
    if (start < end) continue;
    hidden += `${text.slice(end, start)}•••`;
    const last = start + password.length - 1;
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
  const isLed = leadIn.test(before) || ownersUserName.test(before);
  const isTold = Boolean(sign ?? verb) || ownersAccount.test(before);

  const [quoted, , inQuotes] = quotedValue.exec(rest) ?? [];
  const word = withoutEnd(plainValue.exec(rest)?.[0] ?? "");
  const canBeSeveral = name[1] && !quoted && !isMadeUp(word) && (isTold || isLed || between.trim() || /[,/(]\s*$/.test(before));
  const words = canBeSeveral ? ((isTold ? severalWords : wordsWithNumber).exec(rest)?.[0] ?? "") : "";
  const password = inQuotes ?? (words.includes(" ") ? words : word);
  if (password.length < 4 || isNoPassword(rest) || isSentence(words)) return null;

  const whole = quoted ?? password;
  const endsClause = clauseEnd.test(rest.slice(whole.length));
  // In the next sentence, only its looks tell.
  if (sentenceEnd && (words || password.length < shortestAlone || !isMadeUp(password) || !endsClause)) return null;
  const isPin = /^pin$/i.test(name[0]) && /^\d{4,12}$/.test(password) && endsClause;
  const isNamed = name[1] && (sign ? !isCode(rest) : verb && (ownersName.test(before) || quoted));
  const [firstWord = ""] = password.split(" ", 1);
  const isWord = name[1] && (verb ? !anyOne.test(before) : isLed || words) && (endsClause || words) && isPasswordLikeWord(firstWord);
  if (!isPin && !isNamed && !isWord && (words || !isMadeUp(password))) return null;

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
  const found = [...sentence.matchAll(signInValue)].findLast(({ index: start, 0: lead, 1: value = "" }) =>
    isMadeUp(withoutEnd(value)) && !isSubject(lead, sentence.slice(start + lead.length + value.length)));
  if (!found) return null;
  const password = withoutEnd(found[1] ?? "");
  return { password, start: index + found.index + found[0].length, phrase: found[0] + password };
}

/** A password may end with "!", but hardly with the full stop of its sentence. */
function withoutEnd(value: string): string {
  return value.replace(/&[\w.-]+=.*$/, "").replace(/[.)\]}"'`]+$/, "");
}
