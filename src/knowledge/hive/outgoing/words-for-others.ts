import { firstCharacters } from "#common/text/first-characters.ts";
import { namePlaceholder } from "../../sites/learned-text.ts";
import { everydayWords, smallWords } from "./everyday-words.ts";

const small = new Set(smallWords.trim().split(/\s+/));
const known = new Set([...small, ...everydayWords.trim().split(/\s+/)]);
/** Pasted texts have no end, and what they are about stands at their beginning. */
const longestText = 4000;
const word = /[\p{L}\p{M}\p{N}]+/gu;

/** The text without the words that could be somebody's name or tell of the owner's affairs. */
export function wordsForOthers(text: string, domain = ""): string {
  return firstCharacters(text, longestText)
    .replace(word, (written) => (isEveryday(written, domain) ? written : ""))
    // What stood around them.
    .replace(/([\s_-])[\s_-]+/g, "$1")
    .replace(/^[^\p{L}\p{N}:/]+|[^\p{L}\p{N})]+$/gu, "");
}

/** What a page calls something, with ":name" for the words that others may not know: cut short, nobody would find it. */
export function labelForOthers(text: string, domain = ""): string {
  const unknown = "\0";
  return firstCharacters(text, longestText)
    .replace(word, (written) => (isEveryday(written, domain) ? written : unknown))
    .replace(/\0(?:[^\p{L}\p{N}]*\0)*/gu, namePlaceholder);
}

/** What a task is about, in the words that are left of it. */
export function taskForOthers(text: string, domain = ""): string {
  const words = firstCharacters(text, longestText).toLowerCase().replace(/https?:\S+/g, " ").match(word) ?? [];
  return [...new Set(words)].filter((written) => !small.has(written) && isEveryday(written, domain)).join(" ");
}

/** For what is of no use in part. */
export function textForOthers(text: string, domain = ""): string {
  return (text.match(word) ?? []).every((written) => isEveryday(written, domain)) ? text : "";
}

/** The address without the names in it: "/clients/ana-smith" is one of many "/clients/:id". "" for one of another site. */
export function addressForOthers(address: string, domain: string): string {
  const home = `https://${domain}`;
  const url = URL.canParse(address, home) ? new URL(address, home) : null;
  if (!url || !`.${url.hostname}`.endsWith(`.${domain}`)) return "";
  const path = url.pathname.split("/").map((segment) => (textForOthers(segment, domain) === segment ? segment : ":id")).join("/");
  const isWhole = /^https?:/i.test(address);
  return (isWhole ? url.origin : "") + path + textForOthers(url.search, domain);
}

function isEveryday(written: string, domain: string): boolean {
  const lower = written.toLowerCase();
  // The exchange is told of the site in any case.
  const stem = lower.replace(/(?:ing|ed|es|s)$/, "");
  return [lower, `${lower}s`, stem, `${stem}e`, stem.replace(/i$/, "y")].some((form) => known.has(form))
    || (lower.length > 3 && domain.split(/[.-]/).includes(lower));
}
