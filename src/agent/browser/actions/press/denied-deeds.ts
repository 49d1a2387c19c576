import { shorten } from "#common/text/shorten.ts";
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

/** Whether he has said no to the same question so often that nobody asks him again. */
export function isDeniedForGood(task: TaskFacts, text: string): boolean {
  return (deniedBy.get(task)?.get(text)?.times ?? 0) >= mostTimes;
}
