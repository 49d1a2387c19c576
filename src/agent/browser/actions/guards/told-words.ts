import { parseWebAddress } from "#common/net/address.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";

export interface ToldFacts {
  ownersChat: string;
  hasReadOutside: boolean;
  wordOrigins: WordOrigins;
}

/** What follows in the owner's words may be the secret itself, which isn't for every site. */
const toldSecret = /(?<!\p{L})(?:pass(?:wor[dt]|phrase|code)|pin|secret|token|key|code(?=(?: is)?[ :=]+\S*\d)|kennwort|contraseña|clave|mot de passe|hasło|пароль)(?!\p{L})[^\n;]{0,60}/giu;

/** Whether a text tells a site nothing: each of its words is the owner's, or stood on that very site. */
export function tellsNothing(text: string, address: string, { ownersChat, hasReadOutside, wordOrigins }: ToldFacts): boolean {
  if (!hasReadOutside) return true;
  const owners = new Set(wordsIn(ownersChat.replace(toldSecret, " ")));
  const there = wordOrigins.bySite.get(originKeyOf(address));
  return wordsIn(text).every((word) => owners.has(word) || there?.has(word) === true);
}

/** The names of sites in a text, but for those of mail addresses and files. */
const siteName = /(?<![@\p{L}\p{N}._-]|[^/]\/)(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}/gu;

/** Whether the owner has written this text right after the site's name, as in "shop.test (ana / sesame)". */
export function isMeantFor(text: string, address: string, ownersChat: string): boolean {
  const site = originKeyOf(address);
  return site !== "" && ownersChat.split("\n").some((line) => {
    const names = [...line.matchAll(siteName)];
    return names.some(({ 0: name, index }, place) => originKeyOf(`https://${name}`) === site && line.slice(index + name.length, names[place + 1]?.index).includes(text.trim()));
  });
}

/** All of an address that its site gets to read, but for the site's own name. */
export function wordsSentBy(address: string): string {
  const url = parseWebAddress(address);
  if (!url) return "";
  const { username, password, hostname, pathname, search, hash, href } = url;
  const subdomains = hostname.slice(0, -originKeyOf(href).length).replace(/^www\./, "");
  return decoded(`${username} ${password} ${subdomains} ${pathname} ${search} ${hash}`.replaceAll("+", " "));
}

/** Whether a text holds part of a secret that belongs to another site. */
export function holdsSecret(text: string, address: string, { secrets }: WordOrigins): boolean {
  const site = originKeyOf(address);
  const words = secrets.size > 0 ? ` ${wordsIn(decoded(text)).join(" ")} ` : "";
  return [...secrets].some(([secret, home]) => words.includes(` ${secret} `) && (site === "" || home !== site));
}
