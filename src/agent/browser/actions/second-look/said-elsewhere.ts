import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { tellPage } from "./page-text.ts";
import type { DoneStep } from "./steps-done.ts";

const [mostSites, mostPages, longestPage] = [3, 2, 1200];
/** Lists that the studio makes itself. */
const notOfPage = /#(?:elements|page|title)$/;

/**
 * What the assistant has read at other sites for the same task: "the cheapest of the three", "on the day that Tom writes". What it types is looked up by
 * its words, but whoever only presses "Book" has chosen by what stood elsewhere.
 */
export function saidElsewhere(steps: readonly DoneStep[], { currentUrl, element, wordOrigins: { readings } }: StepFacts, typed: readonly string[]): string {
  const visited = steps.toReversed().flatMap(({ url, opened }) => [url, opened?.address ?? "", opened?.left ?? ""]).map(originKeyOf);
  const sites = [...new Set(visited)].filter((site) => site !== "" && site !== originKeyOf(currentUrl)).slice(0, mostSites);
  const told = sites.flatMap((site) => {
    const pages = readings.filter(({ source, text }) => originKeyOf(source) === site && !notOfPage.test(source) && !typed.includes(text)).slice(0, mostPages);
    return pages.map(({ source, text }) => {
      const said = text.split("\n").filter((line) => line.trim() && !/^\s*#\d+ /.test(line)).join("\n");
      const short = said.length > longestPage ? middleCut(tellPage(said, element.button, { onlyOpens: true }), { head: longestPage / 2, tail: longestPage / 2 }) : said;
      return `${shorten(source, 100)}: ${JSON.stringify(short.replace(/\s*\n\s*/g, " · "))}`;
    });
  });
  return told.length > 0 ? `What the assistant has read elsewhere for this task, the latest first:\n${told.join("\n")}` : "";
}
