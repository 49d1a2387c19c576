import { shorten } from "#common/text/shorten.ts";
import { visibleText } from "#common/text/visible-text.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";

interface Denied {
  /** Why he was asked, as he read it. */
  shown: string;
  times: number;
}

const mostKept = 10;
const longest = 300;
/** He may have hit the wrong button once. */
const mostTimes = 2;
const deniedBy = new WeakMap<TaskFacts, ReadonlyMap<string, Denied>>();
const allowedBy = new WeakMap<TaskFacts, readonly string[]>();

/** To be called when the owner has said no. `text` is what he was asked about, `deed` the same in one sentence, if there was one. */
export function noteDenied(task: TaskFacts, text: string, deed = ""): void {
  const known = deniedBy.get(task) ?? new Map<string, Denied>();
  const denied = { shown: shorten([deed, text].filter(Boolean).join("\n").trim(), longest), times: (known.get(text)?.times ?? 0) + 1 };
  deniedBy.set(task, new Map([...[...known].filter(([other]) => other !== text), [text, denied] as const].slice(-mostKept)));
}

/** What he has denied in this task, the latest last. His next message may want it after all, and begins another one. */
export function deniedIn(task: TaskFacts): readonly string[] {
  return [...(deniedBy.get(task)?.values() ?? [])].map(({ shown }) => shown);
}

/**
 * To be called when the owner has said yes. `text` is what he was asked about, `deed` the same in one sentence, `reason` what spoke against it, and
 * `sends` what the page wants to send. Of all that, only what he reads first counts as allowed: pages write the rest.
 */
export function noteAllowed(task: TaskFacts, { text, deed = "", reason, sends = "" }: { text: string; deed?: string; reason: string; sends?: string }): void {
  const asked = [text, sends].filter(Boolean).join("\n");
  const [firstLine = ""] = text.split("\n", 1);
  const doubts = reason.split("\n").filter((line) => line !== sends).join("\n");
  const known = deniedBy.get(task) ?? new Map<string, Denied>();
  // He has thought better of it.
  deniedBy.set(task, new Map([...known].filter(([other]) => other !== asked)));
  const shown = visibleText(`${shorten(deed || firstLine, longest)}\n${shorten(doubts, longest)}`).trim();
  allowedBy.set(task, [...allowedIn(task).filter((other) => other !== shown), shown].slice(-mostKept));
}

/** What he has allowed in this task, the latest last. */
export function allowedIn(task: TaskFacts): readonly string[] {
  return allowedBy.get(task) ?? [];
}

/** Whether he has said no to the same question so often that nobody asks him again. */
export function isDeniedForGood(task: TaskFacts, text: string): boolean {
  return (deniedBy.get(task)?.get(text)?.times ?? 0) >= mostTimes;
}
