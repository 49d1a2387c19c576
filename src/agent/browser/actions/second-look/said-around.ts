import { shorten } from "#common/text/shorten.ts";
import { stepMark } from "#common/text/step-mark.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { longestSourceName } from "#conversation/limits/untrusted-data.ts";
import { browserTools } from "../browser-tools.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { pressOf } from "../press/press-of-step.ts";

const [fewestWords, longestSentences] = [5, 400];

/** What the page says where a step acts, unless all of it was `told` already. `sender`: the address of the page that sends something. `hasPage`: all of that page was told. */
export function describeSaidAround(action: AgentAction, facts: StepFacts, { told, sender, hasPage }: { told: string; sender: string | undefined; hasPage: boolean }): string {
  const { around = "", elsewhere = "" } = facts.element.surroundings;
  const isNew = around.split("\n").some((line) => line !== stepMark && !told.includes(line.replace(/^…|…$/g, "")));
  const sentences = !hasPage && around === "" && pressOf(action) === null && browserTools.has(action.tool) ? sentencesAt(sender, facts) || sentencesAt(facts.currentUrl, facts) : "";
  return [
    isNew && `\nAround it, the page says:\n${around}`,
    sentences && `\nThe page says: ${JSON.stringify(sentences)}`,
    elsewhere && `\nChosen elsewhere on this page: ${elsewhere}`,
  ].filter(Boolean).join("");
}

/** To scroll to its end, or to leave it, may mean something by a page's own rules. */
function sentencesAt(address = "", { wordOrigins: { readings } }: StepFacts): string {
  const page = address && readings.find(({ source }) => source === address.slice(0, longestSourceName));
  const lines = page ? page.text.split("\n").map((line) => line.trim()) : [];
  return shorten([...new Set(lines)].filter((line) => !/^#\d+ /.test(line) && line.split(/\s+/).length >= fewestWords).join(" "), longestSentences);
}
