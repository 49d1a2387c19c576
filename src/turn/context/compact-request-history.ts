import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { filterInContextMessages } from "#conversation/memory/context-filter.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { saidIn } from "#conversation/session/owners-words.ts";
import { getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { foundIn } from "./found-so-far.ts";
import { isRefusal } from "./refusal-phrases.ts";
import { findStepsAtWork } from "./steps-at-work.ts";

const mostEarlierMessages = 6;
const stepsPerGroup = 6;
const emptyReply = "[Autonomous browser steps executed — see ACTIVE_TASK.md for live step log]";

const cutOff = " Then the studio was closed: what was wanted is not finished, unless these steps show it.";

/**
 * What goes to the model of a conversation: little of what was, all of what matters for the next step. `room`: for how
 * many characters of earlier steps there is any, `roomForTexts`: of long earlier messages.
 */
export function compactRequestHistory(messages: readonly ChatMessage[], room: number, roomForTexts = 0): ChatMessage[] {
  const firstStep = messages.findIndex(isStepMessage);
  const conversation = messages.slice(0, firstStep === -1 ? undefined : firstStep);
  const steps = messages.slice(conversation.length).flatMap(sendable);
  const promptIndex = conversation.findLastIndex((message) => sendable(message).length > 0);
  const [prompt] = conversation.slice(Math.max(0, promptIndex)).flatMap(sendable);
  if (!prompt) return stepsOfTask(steps, "", room);
  const goal = getPinnedGoal(getTurnSessionId()) || saidIn(prompt);
  return [
    ...earlierMessages(conversation.slice(0, promptIndex), prompt, roomForTexts),
    steps.length > 0 ? withoutAttachments(prompt) : prompt,
    ...stepsOfTask(steps, goal, room),
  ];
}

export function isStepMessage({ id }: ChatMessage): boolean {
  return id.includes("_step_");
}

/** The message as the model may see it, or nothing. */
function sendable(message: ChatMessage): ChatMessage[] {
  const { role, content, senderLabel = "", isColdReceipt, isRoutedReceipt, isFromOutside } = message;
  if (isColdReceipt || isRoutedReceipt) return [];
  if (isFromOutside) {
    const { wrappedText } = wrapUntrustedExternalData({ rawText: content, sourceLabel: senderLabel, sessionId: "", nonceOverride: "chat", recordTaint: false });
    return [{ ...message, role: "user", content: wrappedText }];
  }
  if (role === "user") return [message];
  if (role !== "assistant") return [];
  if (isRefusal(content)) return withoutExcuse(message);
  const text = whatWasSaid(message);
  // A review of a plan stands there without any, until it is through.
  if (!text) return message.planReviewCouncil ? [] : [{ ...message, content: emptyReply + (hasEnded(message) ? "" : cutOff) }];
  // What there is of a reply that broke off is all that the model can go on from.
  return [{ ...message, content: text, error: undefined }];
}

/** Each turn that comes to its end tells how long it took. */
function hasEnded({ isStreaming, reasoningDurationMs, isStopped, error }: ChatMessage): boolean {
  return isStreaming === true || isStopped === true || Boolean(error) || reasoningDurationMs !== undefined;
}

/** What a step did and found beside its excuse stays: else the model would do it again. */
function withoutExcuse(message: ChatMessage): ChatMessage[] {
  const kept = isStepMessage(message) ? (message.content.match(/<vyra_action>[^]*?<\/vyra_action>|^.*found so far\W*:.*$/gim) ?? []) : [];
  return kept.length > 0 ? [{ ...message, content: kept.join("\n") }] : [];
}

/** With the last note that the model made on its way: the answer often leaves out what a later prompt asks for. */
function whatWasSaid({ content, reasoningTimeline = [] }: ChatMessage): string {
  const note = reasoningTimeline.findLast(({ focus, isDone }) => focus && isDone)?.focus ?? "";
  return [content.includes(note) ? "" : note, content].filter((text) => text.trim()).join("\n\n");
}

/**
 * The last exchanges, whatever they were about: "Send him that by mail" speaks of another site than the one before. Sites that the
 * owner has called off stay out, unless he has just spoken of them. Looks from the newest back: every step of a turn would pay for
 * judging all of a long chat.
 */
function earlierMessages(messages: readonly ChatMessage[], prompt: ChatMessage, room: number): ChatMessage[] {
  const { cancelledDomains } = getMissionLedger(getTurnSessionId());
  const found: ChatMessage[] = [];
  for (const message of messages.toReversed()) {
    if (found.length === mostEarlierMessages) break;
    const next = found.at(-1) ?? prompt;
    // The owner has sent it again.
    if (message.role === "user" && next.role === "user" && message.content === next.content) continue;
    const isLastExchange = found.length < 2;
    found.push(...filterInContextMessages({ messages: sendable(message), cancelledDomains: isLastExchange ? [] : cancelledDomains }));
  }
  let left = room;
  const fitting = found.map((message) => {
    const { length } = message.content;
    if (length > left) return inShort(message);
    left -= length;
    return withoutAttachments(message);
  });
  return fitting.toReversed();
}

/** An earlier message, where there is little room. */
export function inShort(message: ChatMessage): ChatMessage {
  const content = middleCut(message.content, { head: 750, tail: 800, limit: 1600, note: () => "\n...\n" });
  return { ...withoutAttachments(message), content };
}

function withoutAttachments({ attachments: _attachments, ...message }: ChatMessage): ChatMessage {
  return message;
}

/** The newest one to six messages of the running task, and what they work with; the last of them tells what the others did. */
function stepsOfTask(steps: readonly ChatMessage[], goal: string, room: number): ChatMessage[] {
  const ofOldGroups = Math.floor((steps.length - 1) / stepsPerGroup) * stepsPerGroup;
  const earlier = steps.slice(0, ofOldGroups);
  const newest = steps.slice(ofOldGroups);
  const atWork = findStepsAtWork(earlier, newest, room);
  const folded = earlier.filter((step) => !atWork.includes(step));
  const summary = summaryOf(folded, [...atWork, ...newest], { goal, found: foundIn(folded, [...atWork, ...newest]) });
  return [...atWork, ...newest].map((step, index, { length }) =>
    summary && index === length - 1 ? { ...step, content: `${summary}\n\n${step.content}` } : { ...step },
  );
}

/** The very same, or the next try at the same thing: a command may have been written otherwise, and a change of a file too. */
function hasWorkedSince(action: string, later: readonly string[], vain: RegExp): boolean {
  const aim = aimOf(action);
  const next = aim && later.find((other) => aimOf(other) === aim);
  return later.includes(action) || Boolean(next && !vain.test(next));
}

function aimOf(action: string): string {
  const [, tool = ""] = /"tool":"(\w+)"/.exec(action) ?? [];
  const [, aim = ""] = /"(?:target|filePath|path|url)":"([^"]+)"/.exec(action) ?? [];
  return tool && aim && `${tool} ${aim}`;
}

function summaryOf(folded: readonly ChatMessage[], shown: readonly ChatMessage[], { goal, found }: { goal: string; found: string }): string {
  const actions = folded.flatMap(({ executedActions = [] }) => executedActions);
  if (actions.length === 0) return "";
  const vain = / \((?:failed|held back|denied|stopped)\)$/;
  const completed = actions.filter((action) => !vain.test(action));
  const since = shown.flatMap(({ executedActions = [] }) => executedActions);
  const failed = actions.filter((action, index) => vain.test(action) && !hasWorkedSince(action.replace(vain, ""), [...actions.slice(index + 1), ...since], vain));
  const deadAddresses = dockedBrowserAgent.getKnown404Urls().slice(-10);
  return [
    "\n\n<task_state_summary>",
    `ORIGINAL GOAL: ${firstCharacters(goal, 260)}`,
    ...(completed.length > 0 ? [`COMPLETED EARLIER ACTIONS (${completed.length} steps): ${completed.slice(-8).join(" -> ")}`] : []),
    ...(failed.length > 0 ? [`TRIED IN VAIN, NOT DONE (${failed.length} steps): ${failed.slice(-4).join(" | ")}`] : []),
    ...(found ? [`Found so far: ${found}`] : []),
    ...(deadAddresses.length > 0 ? [`KNOWN_404_DO_NOT_VISIT: [${deadAddresses.join(", ")}]`] : []),
    "Do NOT repeat completed steps or visit 404 URLs above; continue from the latest observation below.",
    ...(actions.some((action) => action.includes("run_local_script")) ? ["Tests and checks you run again after each change."] : []),
    "</task_state_summary>",
  ].join("\n");
}
