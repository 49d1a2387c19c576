import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { readFieldOf } from "./aim-step.ts";
import { factsOf, noAim } from "./guards/step-facts.ts";
import { guardAgentStep } from "./guards/step-guards.ts";
import type { Entry } from "./second-look/found-entries.ts";
import type { ToolStep } from "./tool-step.ts";
import { withUsualNames } from "./usual-names.ts";

/** What the same reply writes into other fields right after this one: a form is one matter, and gets one look. */
export async function entriesAfter({ nextActions = [], ...step }: ToolStep): Promise<Entry[]> {
  if (!isEntry(step.action)) return [];
  const next = nextActions.map(withUsualNames);
  const end = next.findIndex((action) => !isEntry(action) && action.tool !== "select");
  const entries: Entry[] = [];
  for (const action of next.slice(0, end < 0 ? undefined : end).filter(isEntry)) {
    const element = await readFieldOf({ ...step, action });
    step.signal.throwIfAborted();
    if (!element) continue;
    const facts = factsOf({ ...step, action }, { ...noAim, element });
    // What is free needs none, and what only the owner can allow is his.
    if (guardAgentStep(action, facts).kind === "look") entries.push({ action, facts });
  }
  return entries;
}

/** Sending it off, or pasting what nobody sees here, is a matter of its own. */
function isEntry(action: AgentAction): boolean {
  return action.tool === "type" && actionText(action, "target") !== "" && actionText(action, "text") !== "" && !actionFlag(action, "submit");
}
