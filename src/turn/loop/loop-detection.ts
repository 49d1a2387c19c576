import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { canonicalizeUrlForLoop, pageKeyOf } from "#knowledge/sites/loop-address.ts";

/** One step of a run, as far as it matters for whether the run gets on. */
export interface LoopStepRecord {
  /** The tab's address after the step. */
  url: string;
  tool: string;
  target: string;
  /** The step saved, wrote or found out something. */
  didMeaningfulWriteOrCapture: boolean;
  /** The step was refused, held up, or failed. */
  didStallOrFail: boolean;
}

export interface LoopCheckResult {
  level: "none" | "warn" | "halt";
  /** "" for "none". */
  reason: string;
  sameUrlCount: number;
  maxRepeatedActionCount: number;
  stallCount: number;
}

const mostStepsOnPage = 16;
const mostStepsBetweenPages = 120;
const mostHops = 12;

const pageStart =
  /^[^\S\n]*\[(?:LIVE PAGE SNAPSHOT|INTERACTIVE ELEMENTS|VISIBLE PAGE TEXT|GOOGLE CLOUD|WORKSPACE PERMISSION|KNOWN SITE ROUTES|OPEN BROWSER TABS)/im;
const refusal = /POPOVER ALREADY OPEN|2-CLICK|BLOCKED|REFUSED|ABORTED/i;
const pageAlerts = /\[ACTIVE PAGE ALERTS[^\]\n]{0,200}\]:?([^[]*)/gi;
const deadEnd = phrasePattern("go to issues?", "no apis selected");
const complaint = phrasePattern("validation error", "is required", "cannot be empty");

/** Whether what came of a step says that it got nowhere. What the page itself says counts only in its alerts. */
export function isStallObservation(observation: string, isForced = false): boolean {
  return isForced || isDeadEnd(observation) || hasAlert(observation, complaint);
}

/** Whether it was more than a form that wants another entry first: that the model can mend by itself. */
export function isDeadEnd(observation: string): boolean {
  const head = observation.slice(0, pageStart.exec(observation)?.index ?? 600);
  return refusal.test(head) || hasAlert(observation, deadEnd);
}

function hasAlert(observation: string, phrases: RegExp): boolean {
  return [...observation.matchAll(pageAlerts)].some(([, alerts = ""]) => phrases.test(alerts));
}

/** Whether a run keeps acting on one page and gets nothing from it. */
export function detectSameUrlNoProgress(earlier: readonly LoopStepRecord[], step: LoopStepRecord): LoopCheckResult {
  const page = pageKeyOf(step.url);
  if (!page) return nothing;
  const onPage: LoopStepRecord[] = [];
  for (const record of newestFirst(earlier, step)) {
    if (onPage.length === mostStepsOnPage || record.didMeaningfulWriteOrCapture || pageKeyOf(record.url) !== page) break;
    onPage.push(record);
  }
  const steps = onPage.length;
  const stalls = countStalls(onPage);
  if (steps < 4) return { ...nothing, sameUrlCount: steps, maxRepeatedActionCount: 1, stallCount: stalls };

  const looks = onPage.filter(({ tool }) => /^(?:scroll|read_page)$/i.test(tool)).length;
  const [action, repeats] = mostFrequent(onPage.map(({ tool, target }) => `${tool} ${target}`.trim()));
  const counts = { sameUrlCount: steps, maxRepeatedActionCount: repeats, stallCount: stalls };
  const place = `"${inOneLine(page)}" (repeated "${inOneLine(action)}" ${repeats}x`;

  const isStuck = looks >= 8
    || (steps >= 10 && repeats >= 4 && (stalls >= 3 || looks >= 3))
    || (stalls >= 6 && steps >= 8)
    || (steps >= 14 && repeats >= 3 && looks >= 5);
  if (isStuck) {
    const reason = `Detected ${steps} consecutive non-progressing steps on ${place}, ${stalls} guard/validation stalls, ${looks} scroll/read checks).`;
    return { level: "halt", reason, ...counts };
  }
  if ((looks >= 4 && looks === steps) || (steps >= 6 && (repeats >= 3 || stalls >= 3 || looks >= 5))) {
    const reason = `Detected ${steps} consecutive steps stuck on ${place}, ${stalls} stalls, ${looks} scroll/read checks).`;
    return { level: "warn", reason, ...counts };
  }
  return { ...nothing, ...counts };
}

/** Whether a run goes back and forth between a few pages and gets nothing from them. */
export function detectUrlPingPong(earlier: readonly LoopStepRecord[], step: LoopStepRecord): LoopCheckResult {
  const current = canonicalizeUrlForLoop(step.url);
  if (!current) return nothing;
  const passed: LoopStepRecord[] = [];
  const hops: string[] = [];
  for (const record of newestFirst(earlier, step)) {
    if (hops.length === mostHops || passed.length === mostStepsBetweenPages || record.didMeaningfulWriteOrCapture) break;
    passed.push(record);
    if (record.url === passed.at(-2)?.url) continue;
    const url = canonicalizeUrlForLoop(record.url);
    if (url && url !== hops.at(-1)) hops.push(url);
  }
  const stallCount = countStalls(passed);
  if (hops.length < 4) return { ...nothing, sameUrlCount: passed.length, maxRepeatedActionCount: 1, stallCount };

  const visits = hops.filter((url) => url === current).length;
  const pages = new Set(hops).size;
  const counts = { sameUrlCount: hops.length, maxRepeatedActionCount: mostFrequent(hops)[1], stallCount };
  const revisited = `revisited "${inOneLine(current)}" ${visits}x`;
  const isStuck = (pages <= 2 && hops.length >= 5 && visits >= 3) || (pages <= 3 && hops.length >= 6 && visits >= 3) || visits >= 4;
  if (isStuck) {
    const reason = `Detected multi-URL navigation ping-pong loop across ${pages} URL(s) over ${hops.length} transitions (${revisited} with no new verified capture or write).`;
    return { level: "halt", reason, ...counts };
  }
  if (pages <= 3 && visits >= 2) {
    const reason = `Detected repeating URL cycle (${hops.length} hops across ${pages} URL(s); ${revisited}). Move on to the next unvisited target or call finish_task with collected findings.`;
    return { level: "warn", reason, ...counts };
  }
  return { ...nothing, ...counts };
}

const nothing: LoopCheckResult = { level: "none", reason: "", sameUrlCount: 0, maxRepeatedActionCount: 0, stallCount: 0 };

function* newestFirst(earlier: readonly LoopStepRecord[], step: LoopStepRecord): Generator<LoopStepRecord> {
  yield step;
  for (let index = earlier.length - 1; index >= 0; index--) {
    const record = earlier[index];
    if (record) yield record;
  }
}

function countStalls(steps: readonly LoopStepRecord[]): number {
  return steps.filter(({ didStallOrFail }) => didStallOrFail).length;
}

/** The text that is there most often, and how often. */
function mostFrequent(texts: readonly string[]): [text: string, count: number] {
  const counts = new Map<string, number>();
  let most: [string, number] = ["", 0];
  for (const text of texts) {
    const count = (counts.get(text) ?? 0) + 1;
    counts.set(text, count);
    if (count > most[1]) most = [text, count];
  }
  return most;
}

/** Pages choose their addresses: none may look like a line of the studio's own, or fill the reply. */
function inOneLine(text: string): string {
  return firstCharacters(text.replace(/\s+/g, " "), 200);
}
