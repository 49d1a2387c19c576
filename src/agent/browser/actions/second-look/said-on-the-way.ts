import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { shorten } from "#common/text/shorten.ts";
import { stepMark } from "#common/text/step-mark.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { unreadOnTheWay } from "./left-pages.ts";
import { saidAtSite } from "./said-at-site.ts";
import { saidElsewhere } from "./said-elsewhere.ts";
import { besides, linesOf, stepsLeadingOn, typedIn, type DoneStep } from "./steps-done.ts";

const [mostEntries, longestButton] = [20, 80];

/** What pages have said and shown on the way to a step, and the one in front doesn't. `isNoted`: the step itself is noted already. */
export function shownOnTheWay(task: TaskFacts, isNoted: boolean, facts: StepFacts): string[] {
  const { entries, elsewhere = "", around = "", page = "" } = facts.element.surroundings;
  const steps = stepsLeadingOn(task, isNoted);
  const said = saidBefore(steps, [around, page].join("\n"));
  return [said, ...entriesGone(steps, [entries, elsewhere.replaceAll(" · ", "\n")].join("\n")), saidAtSite(facts, said, typedIn(task)), saidElsewhere(steps, facts, typedIn(task)), unreadOnTheWay(task, facts), newerTab(steps, facts)].filter(Boolean);
}

/** What the page before said around the link or button that has led here: what a form is for, or what comes of it, may stand only there. */
function saidBefore(steps: readonly DoneStep[], told: string): string {
  const isNew = (line: string) => line !== stepMark && !told.includes(line);
  const leading = steps.findLast(({ said }) => linesOf(said).filter(isNew).length * 2 > linesOf(said).length);
  const lines = linesOf(leading?.said ?? "").filter((line) => line === stepMark || isNew(line));
  return leading ? `Where the assistant pressed what led here, ${buttonIn(leading.name)}, the page said:\n${lines.join("\n")}` : "";
}

/**
 * Many a form takes each of its parts out of the page once it is filled in, and sends all of them in the end. Of the steps that are told, what stood
 * there then, and stands nowhere by now. `told` is what is known without that.
 */
function entriesGone(steps: readonly DoneStep[], told: string): string[] {
  const known = new Set(linesOf(told));
  const gone = steps.toReversed().map(({ name, entries }) => {
    const left = entries.filter((line) => !known.has(line));
    for (const line of entries) known.add(line);
    return left.length > 0 ? `As the assistant did this, ${buttonIn(name)}, the fields there showed: ${left.slice(0, mostEntries).join(" · ")}` : "";
  });
  return gone.filter(Boolean).toReversed();
}

function buttonIn(name: string): string {
  return JSON.stringify(shorten(name.split(besides)[0] ?? "", longestButton));
}

/** Many a program works for one company in all tabs, and the older one doesn't show that it has changed. */
function newerTab(steps: readonly DoneStep[], { currentUrl }: StepFacts): string {
  const here = normalizeUrlForComparison(currentUrl);
  const { address = "", left } = steps.findLast(({ opened }) => opened && (normalizeUrlForComparison(opened.address) === here || (opened.left === currentUrl && originKeyOf(opened.address) === originKeyOf(currentUrl))))?.opened ?? {};
  return left === currentUrl && normalizeUrlForComparison(address) !== here ? `The page in front is older than another tab of its site, ${shorten(address, 200)}. Where that one shows another company or account, the site may do this step for that one.` : "";
}
