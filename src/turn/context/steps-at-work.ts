import type { ChatMessage } from "#conversation/session/chat-types.ts";

/** Where the page begins in a step's result. */
export const readingStart = /^\[🛡️ ACTIVE (?:PROJECT|WORKSPACE)/mu;
/** A file from its first line to its last, or what the last command has printed. */
const whole = /^(?:=== FILE: (.+) \(.*\) ===|✅ Wrote (.+) \(\d+ lines?[,;] [^()]+\)\.|=== (?:AUTONOMOUS SCRIPT EXECUTION RESULT|✅ BUILD \/ CHECK PASSED) \((Exit Code): .*)$/gm;
const part = /^(?:=== (.+), LINES \d+ TO \d+ OF \d+ ===|✅ Edited (.+), from line \d+ on\.)$/gm;

/**
 * What a task works with of its earlier steps: the page in front and, as far as there is `room` for their characters,
 * the last command's output and each file as it stands, from its newest reading to its last edit.
 */
export function findStepsAtWork(earlier: readonly ChatMessage[], newest: readonly ChatMessage[], room: number): ChatMessage[] {
  const page = newest.some(isReading) ? undefined : earlier.findLast(isReading);
  /** What was read of them before is out of date. */
  const known = new Set(newest.flatMap((message) => namesIn(message, whole)));
  const found: ChatMessage[] = [];
  let left = room;
  for (const step of stepsOf(earlier).toReversed()) {
    const wholes = step.flatMap((message) => namesIn(message, whole));
    const names = [...wholes, ...step.flatMap((message) => namesIn(message, part))];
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
  return readingStart.test(content);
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

function namesIn({ role, content }: ChatMessage, pattern: RegExp): string[] {
  return role === "user" ? [...content.matchAll(pattern)].flatMap(([, ...names]) => names.filter(Boolean)) : [];
}
