import { forgetLastDone } from "#agent/browser/actions/press/done-before.ts";
import { pressesButton } from "#agent/browser/actions/press/press-of-step.ts";
import type { StepResult } from "#agent/browser/actions/step-result.ts";
import { stepSoFar } from "#agent/browser/actions/step-so-far.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { callInPage } from "#agent/browser/page/script-methods.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { PageBefore } from "../ending/shown-deeds.ts";
import type { TurnRun } from "../turn-run.ts";

/** Nobody waits long for a page that has gone elsewhere meanwhile. */
const longestWaitMs = 1500;
const mostFrames = 4;
const longestAlert = 200;
const mostListed = 6;

/**
 * The result of a step with what the page has answered: a button may be pressed well, and the page, or its server, not do what it stands for.
 * That the page shows as an error, or the server with its status, and the step doesn't count as done.
 */
export async function withPagesAnswer(run: TurnRun, action: AgentAction, result: StepResult, before: PageBefore): Promise<StepResult> {
  if (result.outcome !== "done" || run.isStopped || !pressesButton(action)) return result;
  const { hasSent, sentTo } = stepSoFar(run.task);
  const { lastReadFrames, currentUrl } = dockedBrowserAgent;
  const sinceMs = performance.now() - before.at;
  const answers = await Promise.all(lastReadFrames.slice(0, mostFrames).map((frame) => callInPage(dockedBrowserAgent, "readTroubles", [sinceMs, sentTo], { frame, timeoutMs: longestWaitMs })));
  const troubles = answers.flatMap((answer) => (answer.ok && answer.value ? [answer.value] : []));
  // A page that is only opened may show anything in red.
  const isAnswer = hasSent !== "no" || (currentUrl === before.url && troubles.some(({ hasWrongField }) => hasWrongField));
  if (!isAnswer) return result;

  const shown = troubles.flatMap(({ errors }) => errors);
  const hasNews = dockedBrowserAgent.currentVisibleAlerts.some((alert) => !before.alerts.includes(alert));
  // Who is refused the same thing twice reads it in the same words.
  const errors = shown.filter((error) => !wasShown(error, before) || (!hasNews && run.lastDeed?.turnedDown?.includes(quote(error))));
  const status = hasSent === "yes" ? (troubles.find((trouble) => trouble.status > 0)?.status ?? 0) : 0;
  const turnedDown = errors.length > 0 ? `The page shows an error: ${errors.map(quote).join(" / ")}.` : status > 0 ? `The page's server has answered with error ${status}.` : "";
  if (!turnedDown) return result;
  forgetLastDone(run.task);
  return { ...result, turnedDown, text: `⚠️ Pressed, but nothing shows that it is done. ${turnedDown}\n\n${result.text.replace(/^✅ .*\n*/, "")}` };
}

/** A reading lists only the first alerts of a page. */
function wasShown(error: string, { alerts, text }: PageBefore): boolean {
  return alerts.includes(error) || (alerts.length >= mostListed && oneLine(text).includes(error));
}

function quote(alert: string): string {
  return `“${escapeOutsideText(shorten(oneLine(alert), longestAlert))}”`;
}
