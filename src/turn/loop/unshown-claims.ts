import { z } from "zod";
import { hasSentDeed } from "#agent/browser/actions/press/sent-deeds.ts";
import { anySignal } from "#common/any-signal.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { askReviewer } from "#models/clients/ask-reviewer.ts";
import { modelFromNowOn } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { TurnRun } from "../turn-run.ts";
import { isVerdictOpen } from "./after-turn-checks.ts";
import { claimsPrompt } from "./claims-prompt.ts";
import type { Reminder, TurnEnd } from "./open-work.ts";
import { openFault } from "./shown-deeds.ts";

export const orSayHowItStands = "Do what is missing, or tell the owner how it really stands, in an answer that takes the place of your last one.";

/** The owner has the answer already, and only waits for his turn. */
const [longestMs, busyMs] = [8000, 1500];
const [mostEarlier, longestClaim] = [30, 200];

const comparisonSchema = z.object({ unshown: z.string().catch(""), fails: z.boolean().catch(false) });

/** The answer says more than the steps show. The model hears of it once; if it insists, the owner reads under its answer what they show. */
export async function checkClaims({ run, told }: TurnEnd): Promise<Reminder | null> {
  if (!told || !isWorthComparing(run)) return null;
  const found = await compareWithSteps(run, told);
  run.isUncompared = found === null;
  run.tellsOfFault = found?.fails ?? false;
  if (!found?.unshown) return null;
  const fault = openFault(run);
  const unshown = escapeOutsideText(shorten(found.unshown, longestClaim));
  const nothing = run.lastDeed || run.hasDone ? "" : "For this answer, nothing was sent, saved or changed.";
  const doubt = `⚠️ ${fault || nothing || `No step shows this: ${unshown}`}`;
  if (run.toldAtEnd.has("claims")) {
    run.doubt = doubt;
    return null;
  }
  run.toldAtEnd.add("claims");
  return { text: `[⚠️ SYSTEM]: Your answer says more than your steps show: ${unshown}. ${fault} ${orSayHowItStands} If you only speak of what was done in an earlier turn, say so.`, doubt };
}

/** Whoever has only read something is believed: the question costs a request. */
function isWorthComparing(run: TurnRun): boolean {
  const hasFailed = run.lastDeed !== null && run.lastDeed.outcome !== "done";
  return hasFailed || run.hasChanged || run.hasHeardPage || hasSentDeed(run.task) || wantsChange(run) || isVerdictOpen();
}

/** Then an answer may tell of it without a single step. The rules alone take many a question about an app for work on it. */
function wantsChange({ sessionId }: TurnRun): boolean {
  const { kind, isReadOnly = true, source } = getSessionIntentClassification(sessionId) ?? {};
  return !isReadOnly && (kind === "web_account_admin_action" || (kind !== "casual_chat" && source !== "offline_fallback"));
}

/** Null where no model answers in time, or only one on this computer: the question would take its place, and the chat's next reply would read all anew. */
async function compareWithSteps(run: TurnRun, told: string): Promise<z.infer<typeof comparisonSchema> | null> {
  const { provider, model } = modelFromNowOn(run.task.model, loadSettings());
  if (provider === "local") return null;
  const signal = anySignal(AbortSignal.timeout(longestMs), run.signal);
  const answer = await askReviewer({ provider, model, system: claimsPrompt, prompt: describe(run, told), thinkingLevel: "low", patienceMs: busyMs, signal });
  return (answer.ok && comparisonSchema.safeParse(jsonInReply(answer.text)).data) || null;
}

function describe({ goal, history, shownSteps }: TurnRun, told: string): string {
  // Nothing in there may look like the end of it.
  const shown = (text: string) => text.replace(/<(?=\s*(?:\/\s*)?steps)/gi, "‹");
  const earlier = history.flatMap(({ executedActions = [] }) => executedActions).slice(-mostEarlier);
  return [
    `The owner wants:\n${JSON.stringify(middleCut(goal, { head: 1000, tail: 500 }))}`,
    earlier.length > 0 && `Steps of earlier turns:\n${escapeOutsideText(shown(earlier.join("\n")))}`,
    `<steps>\n${middleCut(shown(shownSteps.join("\n")), { head: 2000, tail: 6000 }) || "None."}\n</steps>`,
    `The answer:\n${JSON.stringify(middleCut(told, { head: 2500, tail: 1500 }))}`,
    isVerdictOpen() && 'Something was delivered, and is being tested. Add "fails": true if the answer says that it doesn\'t work.',
  ].filter(Boolean).join("\n\n");
}
