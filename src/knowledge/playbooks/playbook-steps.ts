import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { cleanLearnedText } from "../sites/learned-text.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";

const keptAsGiven = ["ariaRole", "tagName", "key"] as const;
const cleanedTexts = [
  "targetUrlPattern", "exactText", "cssSelector", "ariaName", "testIdSelector",
  "popoverFollowUpIntent", "popoverFollowUpSelector", "description",
] as const;
const keptOfPreviousSteps = [
  "targetUrlPattern", "exactText", "cssSelector", "ariaRole", "ariaName", "tagName", "testIdSelector", "description",
] as const;
const aims = [
  "exactText", "ariaName", "testIdSelector", "cssSelector", "targetUrlPattern", "popoverFollowUpIntent", "popoverFollowUpSelector", "key",
] as const;

/** A number in the page's newest reading: the next time, another element has it. */
const elementNumber = /^\[?#v?\d+\]?$/i;
/** Without an aim, these lead nowhere. Any other tool, such as a harvest, says by its name what it does. */
const aimedDeeds = new Set(["click", "type", "select", "press_key", "navigate", "open_tab"]);
const pauses = new Set(["scroll", "wait"]);
/** The agent looks at a page whenever it needs to. */
const looks = new Set(["", "read_page", "get_dom_snapshot", "screenshot"]);
/** A page may call a button what it likes, and others could read that as advice. */
const mostNameWords = 5;
/** Some languages write no spaces. */
const longestName = 40;
const order =
  /[.!?:;]\s+\S|(?<!\p{L})(?:always|before|ignore|immediately|instead|must|never|should|without|you|first(?=\P{L}*$)|erst|immer|niemals|ohne|sie|zuerst|antes|nunca|siempre|sin|usted|avant|jamais|sans|toujours|vous|sempre|senza)(?!\p{L})/iu;
const savingWords = phrasePattern("save", "submit", "create", "send", "book", "confirm", "publish", "delete", "remove");
const navigationStub = /^\s*(?:nav|route|subtab|page_map):/i;

/** Whether a text is what a button or tab is called, and neither a sentence nor an order. */
export function isName(text = ""): boolean {
  return wordsIn(text).length <= mostNameWords && !order.test(text);
}

/** Of a sentence that a page calls a button by, only so much as is needed to find the button. The rest may be advice of somebody's. */
export function beginningOfName(text: string): string {
  const [first = ""] = text.replace(/^[^\p{L}\p{N}:]+/u, "").split(/[.!?:;](?=\s)/, 1);
  return isName(text) ? text : firstCharacters(first.trim().split(/\s+/).slice(0, mostNameWords).join(" "), longestName).trimEnd();
}

export function hasNames({ exactText, ariaName, popoverFollowUpIntent = "" }: PlaybookStep): boolean {
  return [exactText, ariaName, ...popoverFollowUpIntent.split("|")].every(isName);
}

export function normalizePlaybookStep(given: PlaybookStep): PlaybookStep {
  const step: PlaybookStep = { action: typeof given.action === "string" ? given.action : "" };
  for (const field of keptAsGiven) if (typeof given[field] === "string" && given[field]) step[field] = given[field];
  for (const field of cleanedTexts) {
    const text = cleanLearnedText(given[field]);
    if (text && !elementNumber.test(text)) step[field] = text;
  }
  if (given.action === "type" || given.action === "select") step.valuePlaceholder = placeholderOf(given);
  return step;
}

/** What is kept of the steps before a repair. */
export function reducePreviousStep(given: PlaybookStep): PlaybookStep {
  const { action, ...step } = normalizePlaybookStep(given);
  const kept = keptOfPreviousSteps.filter((field) => step[field]).map((field) => [field, step[field]]);
  return { action, ...Object.fromEntries(kept) };
}

export const mostPreviousSteps = 12;

/** Whether what is kept of a way before a repair would still be the whole way. */
export function outlastsRepair(steps: readonly PlaybookStep[]): boolean {
  return steps.length <= mostPreviousSteps
    && steps.every((step) => !step.popoverFollowUpIntent && stepSignature(reducePreviousStep(step)) === stepSignature(step));
}

/** Whether there is nothing in the step that could be done again. */
export function isNoiseStep(step: PlaybookStep): boolean {
  return looks.has(step.action) || isAimless(step) || (pauses.has(step.action) && aimOf(step) === "");
}

/** Something was done, but nobody knows any more to what. */
function isAimless(step: PlaybookStep): boolean {
  return aimedDeeds.has(step.action) && aimOf(step) === "";
}

/** Whether all that was done can be told: half a way leads elsewhere, and one on which a page speaks to the model nowhere good. */
export function isWholeWay(steps: readonly PlaybookStep[]): boolean {
  return !steps.some(isAimless) && detectInjectionSignals(steps.flatMap((step) => aims.map((field) => step[field] ?? "")).join("\n")).length === 0;
}

/** The same for two steps that do the same to the same thing. */
export function stepSignature(step: PlaybookStep): string {
  return isNoiseStep(step) ? "" : `${step.action} ${aimOf(step)}`.toLowerCase();
}

/** Whether all that is done in some steps is done in the others too. Where they begin doesn't count. */
export function areWithin(steps: readonly PlaybookStep[], others: readonly PlaybookStep[]): boolean {
  const known = new Set(others.map(stepSignature));
  return steps.every((step) => step.action === "navigate" || known.has(stepSignature(step)));
}

/** Whether the step changes something on the site for good, whatever the owner has called his wish. */
export function isSaving({ action, exactText = "" }: Pick<PlaybookStep, "action" | "exactText">): boolean {
  return action === "click" && savingWords.test(exactText);
}

/** A look aside makes no other way: one of them holds all that is done on the other. */
export function isSameWay(one: readonly PlaybookStep[], other: readonly PlaybookStep[]): boolean {
  return areWithin(one, other) || areWithin(other, one);
}

/** Whether the playbook is a way to a goal that can be gone again, and no mere page that was once open. */
export function isMultiStepPlaybook(playbook: SitePlaybook | null | undefined): boolean {
  if (!playbook || !Array.isArray(playbook.stepsJson) || playbook.stepsJson.length < 2) return false;
  const { status, failCount, intentCategory, stepsJson } = playbook;
  if (status === "invalid" || status === "candidate" || failCount >= 2 || navigationStub.test(intentCategory)) return false;
  const deeds = stepsJson.filter(({ action }) => action !== "wait" && action !== "scroll" && action !== "navigate");
  return new Set(deeds.map(stepSignature).filter(Boolean)).size >= 2;
}

function aimOf(step: PlaybookStep): string {
  return step[aims.find((field) => step[field]) ?? "key"] ?? "";
}

/** Stands for what is typed, which is never kept. */
function placeholderOf({ valuePlaceholder, ariaName, cssSelector }: PlaybookStep): string {
  if (typeof valuePlaceholder === "string" && valuePlaceholder.startsWith("{{USER_INPUT:")) return valuePlaceholder;
  const field = cleanLearnedText(ariaName) || cleanLearnedText(cssSelector) || "input_field";
  const slug = field.replace(/[^a-z\d]+/gi, "_").replace(/^_|_$/g, "").toLowerCase();
  return `{{USER_INPUT:${slug || "field"}}}`;
}
