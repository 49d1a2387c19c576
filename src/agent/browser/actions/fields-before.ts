import { shorten } from "#common/text/shorten.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import type { ToolStep } from "./tool-step.ts";

interface FieldsBefore {
  task: TaskFacts | null;
  /** By field, what it held before the task wrote there. */
  held: ReadonlyMap<string, string>;
}

const fillingTools = new Set(["type", "select"]);
const [mostFields, longestValue] = [8, 80];

/** Of the last task that has changed fields. Pages forget it, and "undo that" needs it. */
const fieldsBefore = chatFact<FieldsBefore>({ task: null, held: new Map() });

/** To be called before the step runs. */
export function noteFieldBefore({ action, task }: ToolStep, { element: { label, isSecretField, surroundings } }: StepFacts): void {
  if (!fillingTools.has(action.tool) || !label || isSecretField) return;
  const entries = surroundings.entries.split("\n").filter((line) => line.startsWith(label)).map((line) => line.slice(label.length));
  // What the field says itself stands between: "Paper (in thousands of €): 640".
  const [value = ""] = entries.flatMap((entry) => /^(?: \(.*?\))?: (.*)$/.exec(entry)?.[1] ?? []);
  const { task: last, held } = fieldsBefore.get(task.sessionId);
  const known = last === task ? held : new Map<string, string>();
  if (known.has(label) || known.size === mostFields) return;
  fieldsBefore.set(task.sessionId, { task, held: new Map([...known, [label, shorten(value, longestValue)]]) });
}

/** 'Day: "Monday", Time: "16:00"', "" for nothing. Fields that were empty say nothing. */
export function fieldsBeforeIn(sessionId: string): string {
  return [...fieldsBefore.get(sessionId).held].flatMap(([field, value]) => (value ? [`${field}: ${JSON.stringify(value)}`] : [])).join(", ");
}
