import { isCode, isMadeUp, isNoPassword, isPasswordLikeWord } from "./password-shapes.ts";

export interface SpokenPassword {
  password: string;
  /** Where it begins in the text. */
  start: number;
  /** With the words that only lead to it: "with the password Tulip!2024x". */
  phrase: string;
}

const passwordNames = "pass(?:word|code|phrase|wort|wd)?|pwd|kennwort|contraseña|mot de passe|senha|wachtwoord|парол[ья]|密码|パスワード";
const anyName = new RegExp(`(${passwordNames})|\\b(?:pw|pin|secret|token|(?:api|access|secret|private)[ _-]?key)(?![a-z])`, "giu");
/** Between a name and its value: " for the tea shop is ", '": ', " to ". */
const joint = new RegExp(
  "^[\"'`]?(?:\\s+(?:at|for|of|on|to)(?:\\s+[^\\s.:,;=]{1,30}){1,4}?(?=\\s+(?:is|was)\\s|\\s*[:=]))?"
    + "(?:(?:\\s+is)?(\\s*[:=：])\\s*|(['’]s\\s+|\\s+(?:is|was|ist|lautet|est|es|é|è)\\s+)|\\s+(?:(?:to|should be|will be|[-–—→])\\s+)?)\\(?",
  "i",
);
const ownersName = /\b(?:my|our|mein|mon|mi|minha)\s+$/i;
const leadIn = /(?:\b(?:and|by|change|enter|mit|reset|set|type|use|using|with)|@\S{1,30})\s+(?:(?:a|das|dem|my|the|this)\s+)?$/i;
const quotedValue = /^(["'`“„])([^"'`“”„\n]{4,80})["'`“”]/;
const plainValue = /^[^\s,;]{4,}/;
const clauseEnd = /^(?:$|[.,;!?)\n]|\s+(?:and|then|to|und)\b|\s*\n)/i;

/** "Tulip!2024x is my password", "use sunflower as the password" */
const valueFirst = new RegExp(`(\\buse\\s+)?(?<![^\\s"'(])([^\\s,;"'(]{4,60})["']?\\s+(?:as|is)\\s+(?:my|our|the)\\s+(?:${passwordNames})(?![a-z])`, "giu");
/** "postgres://ann:hunter22@db.test", "curl -u ann:hunter22" */
const besideUser = /:\/\/[^\s/:@]{0,80}:([^\s/@]{4,200})(?=@)|\s-u\s+["']?[\w.@-]{1,80}:([^\s"']{4,200})/g;
/** "Sign in", but not "the login fails" */
const signIn = /(?<!\b(?:an?|new|our|the|this|why)\s+)\b(?:(?:log|sign)(?:ged)?[ -]?(?:in|on)(?:to)?\b(?!\s+(?:button|fail|flow|form|page|screen|take))|cred(?:ential)?s\b)/gi;
const signInValue = /(?:\b(?:and|mit|using|with)\s+|[,:]\s+|\s[/|]\s*|(?<=@[\w.-]{1,60})(?::|\s+)|(?<=\w):(?=[^\s/\d]))(?=([^\s,;]{6,}))/gi;

/** As much of a text as is looked at behind a name. */
const longestLook = 200;

/** The first password, pin or token that the owner gives away in a sentence. */
export function findSpokenPassword(text: string): SpokenPassword | null {
  return spokenPasswords(text).next().value ?? null;
}

/** With nothing of them left: a password may have several words. */
export function withoutSpokenPasswords(text: string): string {
  let [hidden, end] = ["", 0];
  for (const { start } of [...spokenPasswords(text)].toSorted((one, other) => one.start - other.start)) {
    if (start < end) continue;
    hidden += `${text.slice(end, start)}•••`;
    end = text.indexOf("\n", start);
    if (end === -1) return hidden;
  }
  return hidden + text.slice(end);
}

function* spokenPasswords(text: string): Generator<SpokenPassword, undefined> {
  for (const name of text.matchAll(anyName)) {
    const found = behindName(text, name);
    if (found) yield found;
  }
  for (const { index, 0: phrase, 1: isNamed, 2: value = "" } of text.matchAll(valueFirst)) {
    if (isMadeUp(value) || (isNamed && isPasswordLikeWord(value))) yield { password: value, start: index + phrase.indexOf(value), phrase };
  }
  for (const { index, 0: whole, 1: inAddress, 2: password = inAddress ?? "" } of text.matchAll(besideUser)) {
    const start = index + whole.length - password.length;
    if (!isNoPassword(password) && !isCode(password)) yield { password, start, phrase: password };
  }
  for (const { index, 0: verb } of text.matchAll(signIn)) {
    const found = behindSignIn(text, index, verb);
    if (found) yield found;
  }
}

function behindName(text: string, name: RegExpExecArray): SpokenPassword | null {
  const nameEnd = name.index + name[0].length;
  const behind = text.slice(nameEnd, nameEnd + longestLook);
  const [between, sign, verb] = joint.exec(behind) ?? [];
  if (!between) return null;
  const rest = behind.slice(between.length);
  const [quoted, , inQuotes] = quotedValue.exec(rest) ?? [];
  const password = inQuotes ?? withoutEnd(plainValue.exec(rest)?.[0] ?? "");
  if (password.length < 4 || isNoPassword(rest)) return null;

  const before = text.slice(Math.max(0, name.index - 40), name.index);
  const whole = quoted ?? password;
  const endsClause = clauseEnd.test(rest.slice(whole.length));
  const isPin = /^pin$/i.test(name[0]) && /^\d{4,12}$/.test(password) && endsClause;
  const isNamed = name[1] && ((sign && !isCode(rest)) || (verb && ownersName.test(before)));
  const isWord = name[1] && (verb || leadIn.test(before)) && endsClause && isPasswordLikeWord(password);
  if (!isPin && !isNamed && !isWord && !isMadeUp(password)) return null;

  const [lead = ""] = ownersName.exec(before) ?? leadIn.exec(before) ?? [];
  const leadLength = lead.startsWith("@") ? 0 : lead.length;
  const start = nameEnd + between.length;
  return { password, start: start + whole.indexOf(password), phrase: text.slice(name.index - leadLength, start + whole.length) };
}

function behindSignIn(text: string, index: number, verb: string): SpokenPassword | null {
  const sentence = /^[^\n]*?(?=[.!?]?\s*(?:\n|$)|[.!?]\s+\p{Lu})/u.exec(text.slice(index, index + longestLook))?.[0] ?? verb;
  // A made-up user name may stand before it.
  const found = [...sentence.matchAll(signInValue)].findLast(([, value = ""]) => isMadeUp(withoutEnd(value)));
  if (!found) return null;
  const password = withoutEnd(found[1] ?? "");
  return { password, start: index + found.index + found[0].length, phrase: found[0] + password };
}

/** A password may end with "!", but hardly with the full stop of its sentence. */
function withoutEnd(value: string): string {
  return value.replace(/&[\w.-]+=.*$/, "").replace(/[.)\]}"'`]+$/, "");
}
