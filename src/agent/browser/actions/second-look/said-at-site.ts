import { oddLines } from "#common/text/odd-lines.ts";
import { shorten } from "#common/text/shorten.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { longestSourceName } from "#conversation/limits/untrusted-data.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { tellPage } from "./page-text.ts";
import { ofStudio } from "./sightings.ts";

const fewestWords = { here: 4, elsewhere: 5 };
const [mostLines, mostTelling, longestLine, longestInAll] = [8, 8, 250, 2500];
/** Lists that the studio makes itself. */
export const notOfPage = /#(?:elements|page|title)$/;
const longestHeading = 80;
const sentences = new Intl.Segmenter(undefined, { granularity: "sentence" });
const words = new Intl.Segmenter(undefined, { granularity: "word" });

/**
 * The sentences that the assistant has read at the site of the page in front, in its frames or before, and that aren't `told` by the page's own text: as
 * whom the owner is signed in, who reads what is written there, or by how many a thing is sold.
 */
export function saidAtSite({ currentUrl, element, wordOrigins: { readings } }: StepFacts, told: string, typed: readonly string[]): string {
  const { surroundings } = element;
  const site = originKeyOf(currentUrl);
  const here = currentUrl.slice(0, longestSourceName);
  let known = lettersOf([surroundings.page, surroundings.around, surroundings.formText, surroundings.entries, told].join("\n"));
  const isOfSite = ({ source, text }: Reading) => originKeyOf(source) === site && !notOfPage.test(source) && !typed.includes(text);
  const read = (site ? readings.filter(isOfSite) : []).map(({ source, text }) => {
    const tells = source === here ? hasWords : isSentence;
    const lines = [...new Set(text.split("\n").flatMap(sentencesIn).map((line) => line.trim()))].filter((line) => tells(line) && !known.includes(lettersOf(line)));
    known += lettersOf(lines.join("\n"));
    return { source, text, lines };
  });
  const tellingIn = (lines: readonly string[]) => {
    const told = new Set(tellPage(lines.join("\n"), element.button || element.label, { onlyOpens: true }).split("\n"));
    return [...lines.filter((line) => told.has(line)).slice(0, mostTelling), ...oddLines(lines, mostLines)];
  };
  let room = longestInAll;
  const withRoom = (lines: readonly string[]) => lines.filter((line) => (room -= Math.min(line.length, longestLine)) > 0);
  // What binds him for years may stand on the first of many pages.
  const ofAll = new Set(read.length > 1 ? withRoom([...new Set(tellingIn(read.flatMap(({ lines }) => lines)))]) : []);
  const pages = read.flatMap(({ source, text, lines }) => {
    const chosen = new Set(withRoom([...new Set(tellingIn(lines))].filter((line) => !ofAll.has(line))));
    const kept = lines.filter((line) => ofAll.has(line) || chosen.has(line)).map((line) => shorten(line, longestLine));
    // Whose mail it is, mostly its heading alone says.
    const [heading = ""] = text.split("\n").map((line) => line.trim()).filter((line) => line && !ofStudio.test(line));
    const named = source === here || kept.includes(heading) ? "" : ` (${shorten(heading, longestHeading)})`;
    return kept.length > 0 ? [`${source === here ? "This page, in its frames or before" : shorten(source, 100) + named}: ${JSON.stringify(kept.join(" "))}`] : [];
  });
  return pages.length > 0 ? `What else was read at this site, the latest first:\n${pages.join("\n")}` : "";
}

function sentencesIn(line: string): string[] {
  return line.length > longestLine ? [...sentences.segment(line)].map(({ segment }) => segment) : [line];
}

/** Rows of other pages, and the names of links and buttons, say nothing by themselves. */
function isSentence(line: string): boolean {
  return !line.includes(" | ") && hasWords(line, fewestWords.elsewhere);
}

function hasWords(line: string, fewest = fewestWords.here): boolean {
  return !ofStudio.test(line) && [...words.segment(line)].filter(({ isWordLike }) => isWordLike).length >= fewest;
}

function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, "").toLowerCase();
}
