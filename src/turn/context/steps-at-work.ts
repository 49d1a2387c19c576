import { holdsReading } from "#agent/browser/snapshot/reading-marks.ts";
import { filesIn } from "#agent/tools/file-headings.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

/**
 * What a task works with of its earlier steps: the page in front and, as far as there is `room` for their characters,
 * the last command's output and each file as it stands, from its newest reading to its last edit.
 */
export function findStepsAtWork(earlier: readonly ChatMessage[], newest: readonly ChatMessage[], room: number): ChatMessage[] {
  const page = newest.some(isReading) ? undefined : earlier.findLast(isReading);
  /** What was read of them before is out of date. */
  const known = new Set(newest.flatMap((message) => namesIn(message).wholes));
  const found: ChatMessage[] = [];
  let left = room;
  for (const step of stepsOf(earlier).toReversed()) {
    const wholes = step.flatMap((message) => namesIn(message).wholes);
    const names = [...wholes, ...step.flatMap((message) => namesIn(message).parts)];
    const size = step.reduce((sum, { content }) => sum + content.length, 0);
    const isAtWork = size <= left && names.some((name) => !known.has(name));
    const isKept = isAtWork || (page !== undefined && step.includes(page));
    if (isKept) {
      found.unshift(...step);
      left -= size;
    }
    for (const name of isKept ? wholes : names) known.add(name);
  }
  return found;
}

function isReading({ content }: ChatMessage): boolean {
  return holdsReading(content);
}

/** Each of the model's replies with what came of it. */
function stepsOf(messages: readonly ChatMessage[]): ChatMessage[][] {
  const steps: ChatMessage[][] = [];
  for (const message of messages) {
    const last = steps.at(-1);
    if (last && message.role === "user") last.push(message);
    else steps.push([message]);
  }
  return steps;
}

/** What the model itself has written names no file's state. */
function namesIn({ role, content }: ChatMessage): ReturnType<typeof filesIn> {
  return role === "user" ? filesIn(content) : { wholes: [], parts: [] };
}
