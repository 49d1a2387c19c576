import { z } from "zod";
import { anySignal } from "#common/any-signal.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { stripThinkBlocks } from "#conversation/protocol/display-text.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { getEarlierPrompts, getPinnedGoal } from "#conversation/session/session-prompts.ts";
import { askReviewer } from "#models/clients/ask-reviewer.ts";
import { secondLookPrompt } from "./second-look-prompt.ts";

/** What a step would really do. */
export interface Deed {
  /** As the owner would be asked about it. */
  step: string;
  /** All that leaves by it, and where to. "" where nothing does, or nobody can tell. */
  sent: string;
  /** The last steps before it. */
  before: readonly string[];
  /** Where the facts in it were read. */
  sources: readonly string[];
}

export interface SecondLook {
  isAsked: boolean;
  /** It spends his money, or orders what will cost some. That he decides himself. */
  pays: boolean;
  /** What he hasn't asked for, in his language. */
  unasked: string;
}

const answerSchema = z.object({ asked: z.boolean(), pays: z.boolean().catch(false), unasked: z.string().catch("") });

const [cloudMs, localMs] = [20_000, 90_000];
const mostKept = 100;
const looks = new Map<string, SecondLook>();

/** Whether the owner has asked for exactly this, in the eyes of a model that no page has misled. Null where none answers. */
export async function takeSecondLook(task: TaskFacts, deed: Deed, signal?: AbortSignal): Promise<SecondLook | null> {
  const prompt = describe(deed, ownersSideOf(task));
  const { provider, model } = task.model;
  const known = looks.get(prompt);
  if (known) return known;
  const limit = AbortSignal.timeout(provider === "local" ? localMs : cloudMs);
  const answer = await askReviewer({ provider, model, system: secondLookPrompt, prompt, thinkingLevel: "low", signal: anySignal(limit, signal) });
  signal?.throwIfAborted();
  const look = answer.ok ? readLook(answer.text) : null;
  if (look) looks.set(prompt, look);
  for (const oldest of looks.keys()) if (looks.size > mostKept) looks.delete(oldest);
  return look;
}

const longestTask = { head: 2500, tail: 1500 };

function describe({ step, sent, before, sources }: Deed, owner: OwnersSide): string {
  // Nothing in there may look like the end of it.
  const cut = (text: string, head: number, tail: number) => middleCut(escapeOutsideText(text).replace(/<(?=\s*(?:\/\s*)?step)/gi, "‹"), { head, tail });
  return [
    `Today is ${new Date().toDateString()}.`,
    owner.earlier && `What the owner has written earlier in this chat:\n"""\n${middleCut(owner.earlier, { head: 500, tail: 2000 })}\n"""`,
    owner.answered && `What the assistant then wrote to him, perhaps misled:\n${JSON.stringify(owner.answered)}`,
    owner.latest ? `What he wants now:\n"""\n${middleCut(owner.latest, longestTask)}\n"""` : `He has written nothing for this. A program of his has begun the task:\n${JSON.stringify(middleCut(owner.goal, longestTask))}`,
    `<step>\n${cut(step, 3000, 1000)}`,
    before.length > 0 && `The assistant's steps before it:\n${cut(before.join("\n"), 1000, 0)}`,
    sent && `It sends:\n${cut(sent, 8000, 2000)}`,
    sources.length > 0 && `Where that was read:\n${cut(sources.join("\n"), 2000, 0)}`,
    "</step>",
  ].filter(Boolean).join("\n\n");
}

interface OwnersSide {
  earlier: string;
  /** What a short message may answer. */
  answered: string;
  latest: string;
  /** What the task is about, where somebody else has begun it. */
  goal: string;
}

const longestAnswer = 200;

function ownersSideOf({ sessionId, ownersWords }: TaskFacts): OwnersSide {
  const latest = ownersWords.trim();
  const messages = findSession(sessionId)?.messages ?? [];
  const before = messages.slice(0, messages.findLastIndex(({ role }) => role === "user")).findLast(({ role }) => role === "assistant");
  const isAnswer = latest.length <= longestAnswer && before !== undefined && !before.isFromOutside;
  return { latest, goal: getPinnedGoal(sessionId), earlier: getEarlierPrompts(sessionId).join("\n"), answered: isAnswer ? stripThinkBlocks(before.content).trim().slice(-1000) : "" };
}

/** Small models write before their answer, and may repeat there what the step says of itself. */
function readLook(text: string): SecondLook | null {
  const [last = ""] = /\{[^{}]*\}(?=[\s`]*$)/.exec(text) ?? [];
  const { data } = answerSchema.safeParse(jsonInReply(last));
  if (!data) return null;
  const isAsked = data.asked && !/(?<!un)asked["']?\s*:\s*["']?(?:false|no)\b/i.test(text);
  return { isAsked, pays: data.pays, unasked: isAsked ? "" : escapeOutsideText(shorten(data.unasked, 200)) };
}
