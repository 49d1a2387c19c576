/*
 * Keeps a stored count of rejections in a row for each scope and hands the matter to the owner
 * once the limit is reached. A rejection is added to the scope's earlier state, stored, and then
 * announced to the window with the same state that the caller gets. The count goes on until a
 * reset removes the scope. Both recording and resetting bring the key into one form first, so
 * spelling differences in case or spacing meet in one entry.
 */
import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";

const maxStrikes = 3;
/**
 * This limits the history and not the count: after seven strikes the history holds numbers 2 to 7.
 */
const mostKept = 6;
const mostScopes = 50;

const strikeStateSchema = z.object({
  /** A project and one of its milestones: "<project id>::<milestone>". */
  scopeKey: z.string(),
  consecutiveStrikes: z.number(),
  maxStrikes: z.number(),
  escalatedToHuman: z.boolean(),
  mode: z.string(),
  failureHistory: z.array(z.object({
    strike: z.number(), summary: z.string(), details: z.string().optional(), timestamp: z.string(),
  })),
  escalationReportMarkdown: z.string().optional(),
  runId: z.string().optional(),
});
export type QaBounceStrikeState = z.infer<typeof strikeStateSchema>;

interface Rejection {
  scopeKey: string;
  /** The check that found the fault: several faults of one run are one strike. */
  runId?: string;
  mode?: string;
  failureSummary?: string;
  consoleOrCompilerDetails?: string;
}

/** By scope. The one that was hit last comes last. */
const strikes = storedRecord({ key: "daravor_qa_bounce_strikes_v1", schema: entriesByName(strikeStateSchema), initial: {} });

/** Counts how often in a row a milestone's work was rejected. From the third time on, the owner decides. */
export function recordQaBounceStrike({ scopeKey, runId, mode, failureSummary, consoleOrCompilerDetails }: Rejection): QaBounceStrikeState {
  const scope = scopeOf(scopeKey);
  const known = strikes.getState()[scope];
  // A further fault of the same run changes nothing and sends no event. Without a run id, each
  // call counts as a strike of its own.
  if (known && runId && known.runId === runId) return known;
  const strike = (known?.consecutiveStrikes ?? 0) + 1;
  // An empty or blank summary gets the default words. Both texts are cut, since they are kept in
  // storage.
  const failure = {
    strike,
    summary: firstCharacters(failureSummary?.trim() || "QA check failed", 260),
    details: consoleOrCompilerDetails ? firstCharacters(consoleOrCompilerDetails, 500) : undefined,
    timestamp: new Date().toISOString(),
  };
  const state: QaBounceStrikeState = {
    scopeKey: scope,
    consecutiveStrikes: strike,
    maxStrikes,
    escalatedToHuman: strike >= maxStrikes,
    mode: mode || known?.mode || "director",
    failureHistory: [...(known?.failureHistory ?? []), failure].slice(-mostKept),
    runId,
  };
  // Made anew at every strike from the third on, so the report has the latest history.
  if (state.escalatedToHuman) state.escalationReportMarkdown = reportOf(state);
  // The scope is taken out and put back at the end, so the cut drops the one that was hit longest
  // ago: with 50 others stored, the first of them goes.
  strikes.update(({ [scope]: _before, ...others }) => Object.fromEntries([...Object.entries(others), [scope, state]].slice(-mostScopes)));
  sendWindowEvent("supervisor:qa-bounce-strike", state);
  return state;
}

/** For a milestone whose work has passed, or for all of a project. */
export function resetQaBounceStrikes(scopeKey: string): void {
  const scope = scopeOf(scopeKey);
  // The "::" keeps projects with a like beginning apart: "shop" clears "shop" and "shop::cart",
  // but not "shop2::cart".
  strikes.update((all) => Object.fromEntries(Object.entries(all).filter(([key]) => key !== scope && !key.startsWith(`${scope}::`))));
}

function scopeOf(scopeKey: string): string {
  return oneLine(scopeKey).toLowerCase();
}

function reportOf({ mode, consecutiveStrikes, scopeKey, failureHistory }: QaBounceStrikeState): string {
  return [
    `### 🛑 3-Strike Autonomous QA / Bridge Escalation (${mode.toUpperCase()})`,
    `Paused automatic re-patching after **${consecutiveStrikes}/${maxStrikes}** consecutive rejections on \`${scopeKey}\` to prevent an infinite bounce loop:`,
    ...failureHistory.map(({ strike, summary, details }) =>
      `- **Strike ${strike}**: ${summary}${details ? ` — \`${firstCharacters(oneLine(details), 160)}\`` : ""}`),
    "**Action Needed**: Review the root cause above and reply with your preferred direction (or take the project back in the dock's tab **Checkpoints**).",
  ].join("\n");
}
