import { firstCharacters } from "#common/text/first-characters.ts";
import { foldBlankLines } from "#common/text/fold-blank-lines.ts";
import { focusTag, reasoningTag, stepsTag, takeClosedBlocks, takeOpenBlock, takeThoughts, thoughtChannelTag } from "#common/text/tagged-blocks.ts";
import { readReply } from "../protocol/read-reply.ts";
import type { LiveProgress, LiveProgressStep, ReasoningTimelineEntry } from "./live-progress.ts";
import { parseStepList } from "./step-list.ts";

export interface ParsedAssistantStream {
  /** Actions, plans and speech are still in it: `cleanDisplayText` takes them out. */
  visibleMarkdown: string;
  thinkingText: string;
  focusLabel: string | null;
  /** One line for each finished action. */
  toolSummaries: string[];
  isStillThinking: boolean;
  reasoningTimeline: ReasoningTimelineEntry[];
  liveProgress: LiveProgress | null;
}

/**
 * Takes a reply apart, finished or cut off anywhere by the stream. `now` becomes the start of the
 * progress record: pass the turn's start, so that it stays the same.
 */
export function parseAssistantStream(reply: string | null | undefined, now = Date.now()): ParsedAssistantStream {
  const thoughts = takeThoughts(reply ?? "", reasoningTag);
  const channels = takeThoughts(thoughts.rest, thoughtChannelTag);
  const focuses = takeClosedBlocks(channels.rest, focusTag);
  const stepLists = takeClosedBlocks(takeOpenBlock(focuses.rest, focusTag).rest, stepsTag);
  const visibleMarkdown = foldBlankLines(takeOpenBlock(stepLists.rest, stepsTag).rest).trim();

  const thinkingText = [...thoughts.contents, ...channels.contents, thoughts.openContent ?? "", channels.openContent ?? ""]
    .map((thought) => thought.trim()).filter(Boolean).join("\n\n");
  const isStillThinking = thoughts.openContent !== null || channels.openContent !== null;
  const focusLabel = firstCharacters(focuses.contents.map((label) => label.trim()).findLast(Boolean) ?? "", 140) || null;
  const steps = stepLists.contents.map(parseStepList).findLast((list) => list.length > 0) ?? [];
  const toolSummaries = summarizeActions(readReply(reply ?? "").actions);

  const focus = focusLabel ?? (isStillThinking ? "Thinking..." : null);
  const timelineEntry: ReasoningTimelineEntry = {
    stepIndex: 1,
    ...(thinkingText && { thinking: thinkingText }),
    ...(focus && { focus }),
    ...(toolSummaries.length > 0 && { toolSummaries: toolSummaries.slice(-10) }),
    isDone: !isStillThinking && visibleMarkdown !== "",
  };
  return {
    visibleMarkdown,
    thinkingText,
    focusLabel,
    toolSummaries,
    isStillThinking,
    reasoningTimeline: thinkingText || focusLabel || toolSummaries.length > 0 ? [timelineEntry] : [],
    liveProgress: steps.length > 0 || focusLabel || isStillThinking ? progressOf(steps, focusLabel, now) : null,
  };
}

/** A model that is stuck writes one broken action a thousand times, and each failure to read it takes time. */
function summarizeActions(actions: readonly string[]): string[] {
  const summaries = new Map([...new Set(actions)].map((json) => [json, summarizeAction(json)]));
  return actions.map((json) => summaries.get(json) ?? "");
}

function summarizeAction(json: string): string {
  let action: Record<string, unknown> | null;
  try {
    action = JSON.parse(json);
  } catch {
    return "vyra_action";
  }
  const name = firstText(action?.action, action?.tool) || "action";
  const target = firstText(action?.filePath, action?.url, action?.target);
  return target ? `${name} (${firstCharacters(target, 60)})` : name;
}

function firstText(...values: unknown[]): string {
  const texts = values.map((value) => (typeof value === "string" || typeof value === "number" ? String(value).trim() : ""));
  return texts.find(Boolean) ?? "";
}

function progressOf(steps: LiveProgressStep[], focusLabel: string | null, startedAt: number): LiveProgress {
  const current = steps.find(({ status }) => status === "in_progress") ?? steps.find(({ status }) => status === "pending");
  return {
    label: focusLabel ?? current?.title ?? (steps.length > 0 ? "Completed" : "Reasoning..."),
    completed: steps.filter(({ status }) => status === "done").length,
    total: steps.length,
    steps,
    startedAt,
  };
}
