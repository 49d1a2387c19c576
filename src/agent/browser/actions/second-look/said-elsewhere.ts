import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { Reading } from "#conversation/limits/word-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { linesAbout } from "./lines-about.ts";
import { tellPage } from "./page-text.ts";
import { notOfPage } from "./said-at-site.ts";
import { ofStudio } from "./sightings.ts";
import type { DoneStep } from "./steps-done.ts";

const [mostPlaces, mostPages, longestPage] = [3, 2, 1200];
const [mostLatest, shortMessage] = [8, 200];
const isFile = /^[^\n:]*\.\w{2,5}$/;

/**
 * What the assistant has read elsewhere for the same task: "the cheapest of the three", "on the day that Tom writes", "by their price list". What it types
 * is looked up by its words, but whoever only presses "Book" has chosen by what stood elsewhere.
 */
export function saidElsewhere(steps: readonly DoneStep[], { currentUrl, currentTitle, pageHeadings = "", typedText, element, ownersWords, ownersChat, wordOrigins: { readings } }: StepFacts, typed: readonly string[]): string {
  const here = originKeyOf(currentUrl);
  const named = [ownersWords, currentTitle, pageHeadings, element.beside, typedText].join("\n");
  const isOther = ({ source, text }: Reading) => placeOf(source) !== here && !notOfPage.test(source) && !typed.includes(text);
  const visited = steps.toReversed().flatMap(({ url, opened }) => [url, opened?.address ?? "", opened?.left ?? ""]).map(originKeyOf).filter((site) => site !== "" && site !== here);
  // "Book the cheapest" means what was read for the message before.
  const isAboutEarlier = visited.length === 0 && ownersWords.length <= shortMessage && ownersChat.length > ownersWords.length;
  const latest = readings.slice(0, mostLatest).filter(isOther).filter(({ source }) => (/^https?:/.test(source) ? isAboutEarlier : isFile.test(source)));
  const places = [...new Set([...visited, ...latest.map(({ source }) => placeOf(source))])].slice(0, mostPlaces);
  const told = places.flatMap((place) => readings.filter((reading) => placeOf(reading.source) === place && isOther(reading)).slice(0, mostPages).map(({ source, text }) => {
    const said = text.split("\n").filter((line) => line.trim() && !ofStudio.test(line)).join("\n");
    const short = said.length > longestPage ? [...linesAbout(said, named), "…", middleCut(tellPage(said, element.button, { onlyOpens: true }), { head: longestPage / 2, tail: longestPage / 2 })].join("\n") : said;
    return `${shorten(source, 100)}: ${JSON.stringify(short.replace(/\s*\n\s*/g, " · "))}`;
  }));
  return told.length > 0 ? `What the assistant has read elsewhere for this task, the latest first:\n${told.join("\n")}` : "";
}

/** Its site, or the file itself. */
function placeOf(source: string): string {
  return originKeyOf(source) || source;
}
