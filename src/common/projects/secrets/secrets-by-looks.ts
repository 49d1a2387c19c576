import { providerKeyPattern } from "../../guards/data-safety/scrub-sensitive-text.ts";
import { standsForKey } from "../../security/secret-leaks.ts";
import { withoutChance } from "../../text/without-chance.ts";
import { isCode, isMadeUp } from "../../vault/password-shapes.ts";
import { secretNamedBy } from "../../vault/secret-names.ts";
import { isOfChance, standsForOther } from "./secret-values.ts";
import { inOrder, placeOf, type SecretPlace } from "./secret-place.ts";

const privateKey = /(?<=-----BEGIN [A-Z ]{0,20}PRIVATE KEY-----)[\w+/=\s\\:,"'-]{40,8000}?(?=[+-]?-----END [A-Z ]{0,20}PRIVATE KEY-----)/g;
/** What is kept of a password, by which it can be guessed: "$2y$10$…" */
const hashed = /(?<![\w$])(?:\$2[abxy]\$\d\d\$[\w./]{53}|\$(?:[156]|apr1)\$[\w./]{1,16}\$[\w./]{22,86}|\$argon2\w{1,2}\$[^\s"'`:]{20,300}|\$P\$[\w./]{31}|pbkdf2_\w+\$\d+\$[^\s"'`:]{20,200})/g;
const serviceKey = new RegExp(providerKeyPattern, "g");
const header = /(?<=\b(?:basic|bearer) )[\w.~+/-]{16,}=*/gi;
/** "https://ann:ghp_…@github.com/a/b.git", "https://ghp_…@github.com" */
const login = /(?<=:\/\/)(?:([^\s/:@"'`<>]{0,100}):)?([^\s/:@"'`<>]{1,200})(?=@[\w[])/g;
/** Where a login is written for a program: for each, its user and its password. */
const writtenLogins = [
  // curl -u ann:…
  /(?<=\bcurl\b[^\n]{0,300}\s(?:-u|--user)[ =]?["']?)([^\s:"'`]{1,100}):([^\s"'`]{1,200})/g,
  // mysqldump -u ann -p…, where a blank would mean that it asks for the password
  /(?<=\b(?:mysql|mariadb)[\w-]{0,20}\b[^\n|;]{0,300}\s-p["']?)()([^\s"'`]{1,200})/g,
  /(?<=\b(?:sshpass -p|redis-cli\b[^\n|;]{0,300}?\s-a) ?["']?)()([^\s"'`]{1,200})/g,
  // .netrc
  /(?<=^|\s)login\s{1,9}(\S{1,100})\s{1,9}password\s{1,9}(\S{1,200})/g,
  // .pgpass: server, port, database, user
  /(?<=^[\w.*-]{1,100}:(?:\d{2,5}|\*):[\w*-]{1,100}:)([^\s:]{1,100}):([^\s:]{1,200})$/gm,
];
/** A page has other addresses than a database, of which a login is a real one more often than not. */
const ofPage = /https?$/;
/** "https://ann:pw@shop.example": nobody can have a server there. */
const noServer = /^(?:[\w-]+\.)*(?:example(?:\.(?:com|net|org))?|invalid|test)(?![\w.-])/i;

/** In a file that says of itself that it holds secrets, each value beneath "data" is one. */
const sealedFile = /^kind: Secret\b/m;
const sealedBlock = /(?<=^(?:data|stringData):[ \t]*\n)(?:[ \t]+\S.*\n?)+/gm;
const sealedValue = /(?<=^[ \t]+[\w.-]+:[ \t]+)[^\s|>].*/gm;

export function findByLooks(text: string, isSettings: boolean): SecretPlace[] {
  const headers = [...text.matchAll(header)].filter(([value]) => isOfChance(value)).map((match) => placeOf(match));
  const blocks = sealedFile.test(text) ? [...text.matchAll(sealedBlock)] : [];
  const sealed = blocks.flatMap(({ index, 0: block }) => Array.from(block.matchAll(sealedValue), (value) => placeOf(value, index)));
  return [...findKeys(text), ...findLogins(text, isSettings), ...findWrittenLogins(text), ...headers, ...sealed];
}

/** What a program has printed, without keys. A token that a server has given out just now stays: the next request needs it. */
export function withoutKeys(text: string): string {
  const found = [...findKeys(text).filter(({ start }) => !text.startsWith("eyJ", start)), ...findLogins(text, false)];
  return inOrder(text, found).reduceRight((shown, { start, end }) => `${shown.slice(0, start)}•••${shown.slice(end)}`, text);
}

function findKeys(text: string): SecretPlace[] {
  const isKey = (key: string) => !standsForKey.test(key) && !isForVisitors(key) && (!key.startsWith("sk-") || withoutChance(key) === "…");
  return [...text.matchAll(privateKey), ...text.matchAll(hashed), ...[...text.matchAll(serviceKey)].filter(([key]) => isKey(key))].map((match) => placeOf(match));
}

/** Some services have one that stands in every page of an app, and says so itself. */
function isForVisitors(key: string): boolean {
  const [, claims = ""] = /^eyJ[\w-]+\.([\w-]+)\./.exec(key) ?? [];
  try {
    return atob(claims.replaceAll("-", "+").replaceAll("_", "/")).includes('"role":"anon"');
  } catch {
    return false;
  }
}

function findLogins(text: string, isSettings: boolean): SecretPlace[] {
  return [...text.matchAll(login)].flatMap(({ index, 0: whole, 1: user, 2: password = "" }) => {
    const end = index + whole.length;
    const mayBeWord = isSettings || !ofPage.test(text.slice(Math.max(0, index - 8), index - "://".length));
    return isPasswordOf(user, password, mayBeWord) && (mayBeWord || !noServer.test(text.slice(end + 1, end + 100))) ? [{ name: "", start: end - password.length, end }] : [];
  });
}

function findWrittenLogins(text: string): SecretPlace[] {
  return writtenLogins.flatMap((pattern) => Array.from(text.matchAll(pattern)).flatMap(({ index, 0: whole, 1: user, 2: password = "" }) => {
    const end = index + whole.length;
    return isPasswordOf(user, password, true) ? [{ name: "", start: end - password.length, end }] : [];
  }));
}

function isPasswordOf(user: string | undefined, password: string, mayBeWord: boolean): boolean {
  if (standsForOther.test(password) || isCode(password) || /…|\.{3}/.test(password)) return false;
  return isMadeUp(password.replace(/%[\da-f]{2}/gi, "-")) || (mayBeWord && user !== undefined && user !== password && password.length > 3 && !/^pass$/i.test(password) && secretNamedBy(password) === null);
}
