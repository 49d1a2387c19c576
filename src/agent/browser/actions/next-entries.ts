import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { PressedElement } from "../../in-page/pressed/read-pressed.ts";
import { callInPage } from "../page/script-methods.ts";
import { isPaste } from "../page/copied-text.ts";
import { elementNumberIn } from "../page/element-number.ts";
import { readFieldOf } from "./aim-step.ts";
import { isGravePress } from "./guards/element-guards.ts";
import { factsOf, noAim } from "./guards/step-facts.ts";
import { guardAgentStep } from "./guards/step-guards.ts";
import { pressOf } from "./press/press-of-step.ts";
import type { Entry } from "./second-look/found-entries.ts";
import type { ToolStep } from "./tool-step.ts";
import { withUsualNames } from "./usual-names.ts";

/** By task, what was read ahead, by the action as the model wrote it. */
const foreseenBy = new WeakMap<TaskFacts, Map<AgentAction, Entry>>();

/**
 * What the same reply goes on to do in the page right after this step: a form and the button that sends it are one matter, and so are the rows of a
 * column. They get one look. What is free by itself is there as well, so that whoever looks sees all of it. `isAtWork`: the step has begun, and
 * nothing else may be aimed at.
 */
export async function entriesAfter({ nextActions = [], ...step }: ToolStep, { isAtWork = false } = {}): Promise<Entry[]> {
  if (pressOf(step.action) === null) return [];
  const known = foreseenBy.get(step.task) ?? new Map<AgentAction, Entry>();
  foreseenBy.set(step.task, known);
  const entries: Entry[] = [];
  for (const written of nextActions) {
    const entry = known.get(written) ?? (await readAhead({ ...step, action: withUsualNames(written) }, isAtWork));
    step.signal.throwIfAborted();
    if (!entry) break;
    known.set(written, entry);
    entries.push(entry);
  }
  return entries;
}

/** All of them in this task, whether somebody has found them to be asked for or not. */
export function foreseenIn(task: TaskFacts): Entry[] {
  return [...(foreseenBy.get(task)?.values() ?? [])];
}

/** Null for what is a matter of its own, such as a deletion, or what only the owner can allow. */
async function readAhead(step: ToolStep, isAtWork: boolean): Promise<Entry | null> {
  const { action } = step;
  if (isPaste(action) || (action.tool === "type" && actionText(action, "text") === "")) return null;
  const element = await readElementOf(step, isAtWork);
  if (!element || element.use === "link") return null;
  const facts = factsOf({ ...step, action }, { ...noAim, element });
  const { kind } = guardAgentStep(action, facts);
  return (kind === "look" || kind === "run") && !isGravePress(action, facts) ? { action, facts } : null;
}

async function readElementOf({ agent, action, ...step }: ToolStep, isAtWork: boolean): Promise<PressedElement | null> {
  const press = pressOf(action);
  const number = elementNumberIn(actionText(action, "target"));
  if (press === "fill" && number === "") return isAtWork ? null : readFieldOf({ ...step, agent, action });
  if (press === null || number === "") return null;
  const option = press === "choose" ? actionText(action, "text", "option", "value") : "";
  const read = await callInPage(agent, "readPressed", [press, number, option], { frame: agent.lastElementFrames.get(number) ?? [] });
  if (!read.ok || !read.value || "frame" in read.value) return null;
  return { ...read.value, button: [read.value.button, read.value.option ?? option].filter(Boolean).join(" · ") };
}
