/*
 * Turns a pattern of code into one that shows how it is built, but not whose it is. One expression
 * cuts the template into comments, texts, names and numbers, and a single pass treats each kind in
 * its own way. Texts and names are judged by the same test of words, which accepts keywords,
 * members of built-in objects and everyday words. What this leaves of the template is anonymized
 * and scrubbed last.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { anonymizeLearnedText } from "../../sites/learned-text.ts";
import type { CodeBlueprint } from "../hive-types.ts";
import { taskForOthers, textForOthers, wordsForOthers } from "./words-for-others.ts";

/** What languages call their own parts, beside everyday words. */
const keywords = new Set(`
async await boolean catch const def dom else enum extends false finally implements infer instanceof interface keyof let never null readonly
satisfies static string super switch this throw true try typeof undefined unknown var void while yield
`.trim().split(/\s+/));
const builtIns = { Array, Date, Error, JSON, Map, Math, Number, Object, Promise, RegExp, Set, String };
/**
 * Members such as "flatMap" have to stand here: "flat" is no everyday word, so the call would get
 * a made-up name.
 */
const builtInNames = new Set(Object.entries(builtIns).flatMap(([name, part]) => [name, ...Object.getOwnPropertyNames(part), ...("prototype" in part ? Object.getOwnPropertyNames(part.prototype) : [])]));

const comment = /\/\*[^]*?\*\/|\/\/.*/;
const text = /"[^"\n]*"|'[^'\n]*'|`[^`]*`/;
const name = /[\p{L}_$][\p{L}\p{M}\p{N}_$]*/u;
const number = /\p{N}[\p{L}\p{N}_.]*/u;
/**
 * The leftmost match wins, so "//" inside a text belongs to the text, and a quote inside a comment
 * goes away with the comment.
 */
const parts = new RegExp([comment, text, name, number].map(({ source }) => source).join("|"), "gu");

/** How a pattern of code is built, without what its project says in it: also its names and numbers may be the owner's affair. */
export function codeForOthers(blueprint: CodeBlueprint): CodeBlueprint {
  const renamed = new Map<string, string>();
  const rename = (own: string) => {
    // A name gets the same substitute wherever it stands in the template. One counter serves both
    // kinds: "AcmeClient" and then "acmeTotal" become "Name1" and "name2".
    const known = renamed.get(own) ?? `${/^\p{Lu}/u.test(own) ? "Name" : "name"}${renamed.size + 1}`;
    renamed.set(own, known);
    return known;
  };
  const code = blueprint.codeTemplate.replace(parts, (written) => {
    if (written.startsWith("/")) return "";
    if (/^\p{N}/u.test(written)) return "0";
    const [quote = ""] = written;
    if (/["'`]/.test(quote)) return quote + withoutOwnWords(written.slice(1, -1)) + quote;
    return isKnown(written) ? written : rename(written);
  });
  // Fields that are not named here, such as the hash and the counts, go out as they are.
  return {
    ...blueprint,
    stackCategory: blueprint.stackCategory.split("-").filter(isKnown).join("-"),
    dependenciesJson: blueprint.dependenciesJson.filter((library) => withoutOwnWords(library) === library),
    patternSummary: taskForOthers(blueprint.patternSummary),
    codeTemplate: scrubSensitiveText(anonymizeLearnedText(code)).scrubbedText,
    updatedAt: new Date().toISOString(),
  };
}

function withoutOwnWords(said: string): string {
  return (said.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).every(isKnown) ? said : wordsForOthers(said);
}

/** "useFormState" is made of words that anybody may read. */
function isKnown(written: string): boolean {
  const words = written.split(/(?<=\p{Ll})(?=\p{Lu})|[_$]+/u).filter(Boolean);
  return builtInNames.has(written) || words.every((word) => keywords.has(word.toLowerCase()) || textForOthers(word) !== "");
}
