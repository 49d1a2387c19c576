import { z } from "zod";
import { createId } from "#common/ids.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { Observable } from "#platform/state/observable.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { saysTheSame } from "../says-the-same.ts";
import { fadeSince, fadingMs } from "./fading.ts";

/** What the owner has chosen is looked for in every review, so there is room for more than he usually has. */
const mostRules = 20;
const longestBlock = 4000;
const longestRule = 400;
const leastScore = 0.25;

const ruleSchema = z.object({
  id: z.string(),
  ruleText: z.string(),
  /** "react@19" also stands for "react"; "general" fits everything a little. */
  stackTags: z.array(z.string()),
  ownerConfirmed: z.boolean(),
  createdAtMs: z.number(),
  lastMatchedAtMs: z.number().optional(),
  helpfulCount: z.number(),
});
/** What the owner wants every review to look for. */
export type LivingChecklistRule = z.infer<typeof ruleSchema>;

const rules = storedList({ key: "daravor_living_checklist_v1", schema: ruleSchema, idOf: ({ id }) => id });

export const reviewRules: Observable<readonly LivingChecklistRule[]> = rules;

/** The owner wants every review to look for this from now on, or no longer. */
export function setReviewRule(text: string, isWanted: boolean): void {
  const ruleText = asRule(text);
  const rule = { id: createId("rule"), ruleText, stackTags: ["general"], ownerConfirmed: true, createdAtMs: Date.now(), helpfulCount: 0 };
  rules.update((current) => [...current.filter((known) => known.ruleText !== ruleText), ...(isWanted ? [rule] : [])]);
}

export function isReviewRule(text: string): boolean {
  const ruleText = asRule(text);
  return rulesInForce().some((rule) => rule.ruleText === ruleText);
}

/** What no review has used for long is looked for no more. */
export function rulesInForce(): readonly LivingChecklistRule[] {
  return rules.getState().filter((rule) => isInForce(rule, Date.now()));
}

function isInForce(rule: LivingChecklistRule, nowMs: number): boolean {
  return rule.ownerConfirmed && nowMs - lastUse(rule) <= fadingMs;
}

function lastUse({ lastMatchedAtMs, createdAtMs }: LivingChecklistRule): number {
  return lastMatchedAtMs ?? createdAtMs;
}

/** One line of the block; a long one would leave no room for others. */
function asRule(text: string): string {
  return firstCharacters(oneLine(text), longestRule);
}

/** A rule has helped when the owner keeps a later finding that says the same. */
export function noteHelpfulRules(keptTraps: readonly string[], reviewedAtMs: number): void {
  const hasHelped = ({ ruleText, createdAtMs }: LivingChecklistRule) =>
    createdAtMs < reviewedAtMs && keptTraps.some((trap) => saysTheSame(trap, ruleText));
  rules.update((current) => current.map((rule) => (hasHelped(rule) ? { ...rule, helpfulCount: rule.helpfulCount + 1 } : rule)));
}

/** A rule that reviews go on using doesn't fade. */
export function noteMatchedRules(matched: readonly LivingChecklistRule[]): void {
  const ids = new Set(matched.map(({ id }) => id));
  if (ids.size === 0) return;
  const lastMatchedAtMs = Date.now();
  rules.update((current) => current.map((rule) => (ids.has(rule.id) ? { ...rule, lastMatchedAtMs } : rule)));
}

/** The rules that fit a project's stack, for a reviewer's prompt; "" when none does. */
export function buildLivingChecklistBlock({ stackTags, nowMs = Date.now(), rulesOverride = rules.getState() }: {
  stackTags: readonly string[];
  nowMs?: number;
  rulesOverride?: readonly LivingChecklistRule[];
}): { matchedRules: LivingChecklistRule[]; promptBlock: string } {
  const wanted = new Set(stackTags.map((tag) => tag.trim().toLowerCase()).filter(Boolean));
  const best = rulesOverride
    .filter((rule) => isInForce(rule, nowMs))
    .map((rule) => ({ rule, score: fitOf(rule, wanted) * fadeSince(lastUse(rule), nowMs) + rule.helpfulCount * 0.05 }))
    .filter(({ score }) => score > leastScore)
    .toSorted((one, other) => other.score - one.score)
    .slice(0, mostRules);

  const matchedRules: LivingChecklistRule[] = [];
  const lines: string[] = [];
  let length = 0;
  for (const { rule } of best) {
    const line = `- [${rule.stackTags[0] ?? "stack"}] ${rule.ruleText}`;
    length += line.length + 1;
    if (length > longestBlock) break;
    matchedRules.push(rule);
    lines.push(line);
  }
  const promptBlock = lines.length > 0 ? ["<vyra_living_checklist>", ...lines, "</vyra_living_checklist>"].join("\n") : "";
  return { matchedRules, promptBlock };
}

function fitOf({ stackTags }: LivingChecklistRule, wanted: ReadonlySet<string>): number {
  const fits = stackTags.map((tag) => {
    const name = tag.trim().toLowerCase();
    if (wanted.has(name) || wanted.has(name.replace(/@.*/, ""))) return 2;
    return name === "general" ? 0.5 : 0;
  });
  return fits.reduce<number>((sum, fit) => sum + fit, 0);
}
