import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { addressLabel, findLine, findReading, holdsReading, newsStart, textStart, unchangedText } from "#agent/browser/snapshot/reading-marks.ts";
import { isTextIn, withWholeText } from "#agent/browser/snapshot/visible-text.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { isForEngine, leastContextTokens } from "#models/local/llama-cpp-engine.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import type { ModelChoice } from "#settings/chosen-model.ts";
import { compactRequestHistory, isStepMessage } from "../context/compact-request-history.ts";
import type { TurnRun } from "../turn-run.ts";

/** In characters. Every step pays for them again. */
const roomForSteps = 48_000;
const tokensForAllElse = 6000;
const charactersPerToken = 3;

/** Filling in a form reads it after every field: only the last reading tells what can be pressed, the others keep their text. */
export function withoutOutdatedReadings(results: readonly string[]): string[] {
  const readings = results.map((result) => {
    const start = findReading(result);
    const lines = start === -1 ? [] : result.slice(start).split("\n");
    return { start, url: lines.find((line) => line.startsWith(addressLabel)) ?? "" };
  });
  return results.map((result, index) => {
    const { start, url } = readings[index] ?? { start: -1, url: "" };
    if (!url || !readings.slice(index + 1).some((later) => later.url === url)) return result;
    const reading = result.slice(start);
    const [firstText] = [findLine(reading, newsStart), findLine(reading, textStart)].filter((at) => at !== -1);
    if (firstText === undefined) return result;
    return (result.slice(0, start) + reading.slice(firstText).replace(`${textStart}\n${unchangedText}`, "")).trimEnd();
  });
}

/** The conversation as the model gets it. Where a reading only says that the page's text is known, that text is in there. */
export function requestHistory(run: TurnRun, chosen: ModelChoice): ChatMessage[] {
  const history = historyFor(run, chosen);
  const index = run.stepMessages.findLastIndex(({ content }) => holdsReading(content));
  const newest = run.stepMessages[index];
  if (!newest || isTextIn(history.map(({ content }) => content), dockedBrowserAgent)) return history;
  const content = withWholeText(newest.content, dockedBrowserAgent);
  if (content === newest.content) return history;
  run.stepMessages.splice(index, 1, { ...newest, content });
  return historyFor(run, chosen);
}

function roomFor({ provider, model }: ModelChoice): number {
  // A quarter of what a local model takes in, at four characters a token.
  return provider === "local" ? localModelHost.resolveOptimalLocalNumCtx(model) : roomForSteps;
}

/**
 * For long messages from before the prompt, and again for files: "And what does clause 40 say?" asks about the midst of one.
 * Only the turn's first request holds them, which has hardly any steps.
 */
export function roomForTexts(chosen: ModelChoice): number {
  return roomFor(chosen) / 2;
}

/** For the files that the owner asks about: all that a local model has left beside its instructions, the chat and the answer. */
export function roomForFiles({ provider, model }: ModelChoice): number {
  if (provider !== "local") return Infinity;
  const tokens = localModelHost.resolveOptimalLocalNumCtx(model);
  const isInEngine = isForEngine({ model, ollamaAddress: localModelHost.getProfile().ollamaEndpoint });
  const contextTokens = isInEngine ? Math.max(tokens, leastContextTokens) : tokens;
  return Math.max(contextTokens, (contextTokens - tokensForAllElse) * charactersPerToken);
}

function historyFor(run: TurnRun, chosen: ModelChoice): ChatMessage[] {
  const isFirstRequest = run.step <= run.firstReplyStep;
  const history = compactRequestHistory(run.conversation, roomFor(chosen), isFirstRequest ? roomForTexts(chosen) : 0);
  const firstStep = history.findIndex(isStepMessage);
  if (firstStep === -1) return history;
  const steps = history.slice(firstStep);
  const contents = withoutOutdatedReadings(steps.map(({ content }) => content));
  return [...history.slice(0, firstStep), ...steps.map((step, index) => ({ ...step, content: contents[index] ?? "" }))];
}
