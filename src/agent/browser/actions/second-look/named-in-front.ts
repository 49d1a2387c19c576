import { wordsIn } from "#common/text/words-in.ts";
import { longestSourceName } from "#conversation/limits/untrusted-data.ts";
import type { StepFacts } from "../guards/step-guards.ts";

const [mostNamed, longestLine, longestLabel] = [8, 80, 30];
/** Two such words in a row are somebody's name in many languages. */
const twoNames = /\p{Lu}[\p{L}'’-]+ \p{Lu}[\p{L}'’-]+/u;
const likeName = new RegExp(`${twoNames.source}|[^\\s|]@[^\\s|]`, "u");

/** Where a list had two of the name that heads the page: how it told them apart. A letter to one of them names only its number. */
export function namesakesOf({ currentUrl, pageHeadings = "", wordOrigins: { readings } }: StepFacts): string[] {
  const names = [...new Set(pageHeadings.match(new RegExp(twoNames, "gu")) ?? [])];
  const here = currentUrl.slice(0, longestSourceName);
  const lists = readings.filter(({ source }) => /^https?:/.test(source) && !source.endsWith("#elements") && source !== here);
  return names.flatMap((name) => lists.reduce<string[]>((most, { text }) => {
    const lines = text.split("\n").map((line) => line.replace(/^[\s|]+|[\s|]+$/g, "")).filter(Boolean);
    const entries = [...new Set(lines.flatMap((line, index) => (line.includes(name) && line.length <= longestLine ? `${line}${line === name ? ` · ${lines[index + 1] ?? ""}` : ""}`.slice(0, longestLine) : [])))];
    return entries.length > Math.max(1, most.length) ? entries : most;
  }, [])).slice(0, mostNamed);
}

/**
 * Whom the page in front names, each with what stands before it, as in "Customer · Dora Storm": its address and headings may hold only the code of a
 * record. Those come first whom the owner may mean.
 */
export function namedInFront({ currentUrl, ownersWords, wordOrigins: { readings } }: StepFacts): string[] {
  const page = currentUrl && readings.find(({ source }) => source === currentUrl.slice(0, longestSourceName));
  const lines = page ? page.text.split("\n").map((line) => line.replace(/^[\s|]+|[\s|]+$/g, "")).filter(Boolean) : [];
  const said = new Set(wordsIn(ownersWords));
  const countSaid = (line: string) => wordsIn(line).filter((word) => word.length > 2 && said.has(word)).length;
  const named = lines.flatMap((line, index) => {
    if (/^#\d+ /.test(line) || line.length > longestLine || !(likeName.test(line) || (!/\p{Script=Latin}/u.test(line) && countSaid(line) > 0))) return [];
    const label = lines[index - 1] ?? "";
    return [{ text: (label.length <= longestLabel && !line.includes("|") ? `${label} · ${line}` : line).replace(/^ · /, ""), said: countSaid(line) }];
  });
  const sorted = named.toSorted((one, other) => other.said - one.said).map(({ text }) => text);
  return [...new Set(sorted)].slice(0, mostNamed);
}
