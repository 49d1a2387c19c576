import { deedsIn } from "#common/prompts/task-words.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { opensRecord } from "./impersonal-words.ts";

/** A step as it was taken. */
export interface TakenStep {
  tool: string;
  /** What the page calls the element. */
  ariaName?: string;
  url: string;
  /** Where it led, if to another page. */
  urlAfter?: string;
  /** Whether something of this name could be used there before. */
  wasShown?: (name: string) => boolean;
}

/** Fewer pages don't tell what belongs to the whole site. */
const fewestPages = 3;

/**
 * The way without the corners into which it has led in vain: what stands on every page of a site, such as its menu, leads on
 * from where it could be pressed first. Whatever may have done something stays.
 */
export function withoutWrongTurns<Step extends TakenStep>(steps: readonly Step[]): Step[] {
  const taken = steps.filter(({ tool, wasShown }) => tool !== "navigate" && wasShown);
  if (new Set(taken.map(({ url }) => pathOf(url))).size < fewestPages) return [...steps];
  const isEverywhere = (name = "") => name !== "" && taken.every(({ wasShown }) => wasShown?.(name));
  const kept: Step[] = [];
  for (const step of steps) {
    if (step.tool === "click" && isEverywhere(step.ariaName)) {
      const start = kept.findIndex((_, index) => isWrongTurn(kept.slice(index), step));
      if (start >= 0) kept.length = start;
    }
    kept.push(step);
  }
  return kept;
}

function isWrongTurn(turn: readonly TakenStep[], next: TakenStep): boolean {
  const again = turn.filter(({ ariaName }) => ariaName === next.ariaName);
  // "Next" is on each page of a form, and leads on from each to another.
  if (!turn.some(leavesPage) || again.some((step) => leadsTo(step) !== leadsTo(next))) return false;
  const [start = next] = turn;
  const end = turn.at(-1) ?? next;
  const hasGoneBack = pathOf(next.url) === pathOf(start.url) && pathOf(next.url) !== pathOf(end.urlAfter ?? end.url);
  return turn.every((step, index) => {
    const name = step.ariaName ?? "";
    const following = turn[index + 1] ?? next;
    const leadsOn = leavesPage(step) || !step.wasShown?.(following.ariaName ?? "") || again.includes(start) || hasGoneBack;
    return step.tool === "click" && leadsOn && deedsIn(name).length === 0 && !opensRecord(step.url, step.urlAfter ?? step.url);
  });
}

function leavesPage(step: TakenStep): boolean {
  return leadsTo(step) !== "";
}

/** "" for what opens a menu, or does something on its page. */
function leadsTo({ url, urlAfter = url }: TakenStep): string {
  const path = pathOf(urlAfter);
  return path === pathOf(url) ? "" : path;
}

function pathOf(address: string): string {
  return parseSiteUrl(address).urlPathPattern;
}
