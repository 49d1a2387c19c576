import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isTextIn, withWholeText } from "#agent/browser/snapshot/visible-text.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { ModelChoice } from "#settings/chosen-model.ts";
import { compactRequestHistory, isStepMessage } from "../context/compact-request-history.ts";
import { withNotesOnce } from "../context/standing-notes.ts";
import { readingStart } from "../context/steps-at-work.ts";
import type { TurnRun } from "../turn-run.ts";

/** In characters. Every step pays for them again. */
const roomForSteps = 48_000;
const address = /^CURRENT URL: .*$/m;
const pageText = /^--- (?:NEW IN THE PAGE TEXT|VISIBLE PAGE TEXT) /m;
const unchangedText = /--- VISIBLE PAGE TEXT ---\n\[VISIBLE PAGE TEXT UNCHANGED .*/;

/** Filling in a form reads it after every field: only the last reading tells what can be pressed, the others keep their text. */
export function withoutOutdatedReadings(results: readonly string[]): string[] {
  const readings = results.map((result) => {
    const start = result.search(readingStart);
    return { start, url: start === -1 ? "" : (address.exec(result.slice(start))?.[0] ?? "") };
  });
  return results.map((result, index) => {
    const { start, url } = readings[index] ?? { start: -1, url: "" };
    if (!url || !readings.slice(index + 1).some((later) => later.url === url)) return result;
    const reading = result.slice(start);
    const textStart = reading.search(pageText);
    return textStart === -1 ? result : (result.slice(0, start) + reading.slice(textStart).replace(unchangedText, "")).trimEnd();
  });
}

/** The conversation as the model gets it. Where a reading only says that the page's text is known, that text is in there. */
export function requestHistory(run: TurnRun, chosen: ModelChoice): ChatMessage[] {
  const history = historyFor(run, chosen);
  const index = run.stepMessages.findLastIndex(({ content }) => readingStart.test(content));
  const newest = run.stepMessages[index];
  if (!newest || isTextIn(history.map(({ content }) => content), dockedBrowserAgent)) return history;
  const content = withWholeText(newest.content, dockedBrowserAgent);
  if (content === newest.content) return history;
  run.stepMessages.splice(index, 1, { ...newest, content });
  return historyFor(run, chosen);
}

function historyFor(run: TurnRun, { provider, model }: ModelChoice): ChatMessage[] {
  // A quarter of what a local model takes in, at four characters a token.
  const room = provider === "local" ? localModelHost.resolveOptimalLocalNumCtx(model) : roomForSteps;
  const history = compactRequestHistory(run.conversation, room);
  const firstStep = history.findIndex(isStepMessage);
  if (firstStep === -1) return history;
  const steps = history.slice(firstStep);
  const contents = withoutOutdatedReadings(steps.map(({ content }) => content));
  return [...history.slice(0, firstStep), ...withNotesOnce(steps.map((step, index) => ({ ...step, content: contents[index] ?? "" })))];
}
