import { setNewest } from "#common/keep-newest.ts";
import { shorten } from "#common/text/shorten.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { longestSourceName } from "#conversation/limits/untrusted-data.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { linesAbout } from "./lines-about.ts";

/** By task and address, what pages said as a whole when a step left them, the latest last. */
const leftBy = new WeakMap<TaskFacts, Map<string, string>>();
const [mostLeft, mostTold] = [10, 3];

/** To be called before each step that may leave its page. */
export function noteLeftPage(task: TaskFacts, { currentUrl, element }: StepFacts): void {
  const { page } = element.surroundings;
  if (!page || !currentUrl.startsWith("http")) return;
  const left = leftBy.get(task) ?? new Map<string, string>();
  leftBy.set(task, left);
  setNewest(left, currentUrl.slice(0, longestSourceName), page, mostLeft);
}

/** Of a long page, the assistant reads only what is in view: "the price by their list" may stand further down, and it has typed another. */
export function unreadOnTheWay(task: TaskFacts, { currentUrl, currentTitle, pageHeadings = "", ownersWords, typedText, element, wordOrigins: { readings } }: StepFacts): string {
  const named = [ownersWords, currentTitle, pageHeadings, element.beside, typedText].join("\n");
  const others = [...(leftBy.get(task) ?? [])].filter(([address]) => address !== currentUrl.slice(0, longestSourceName)).toReversed();
  const told = others.flatMap(([address, page]) => {
    const read = lettersOf(readings.filter(({ source }) => source === address).map(({ text }) => text).join("\n"));
    const unread = linesAbout(page, named).filter((line) => !read.includes(lettersOf(line)));
    return unread.length > 0 ? [`${shorten(address, 100)}: ${JSON.stringify(unread.join(" · "))}`] : [];
  });
  return told.length > 0 ? `What stood on pages before, further down than the assistant has read:\n${told.slice(0, mostTold).join("\n")}` : "";
}

function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, "").toLowerCase();
}
