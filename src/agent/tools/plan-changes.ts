import { z } from "zod";
import { entriesIn } from "#common/text/entries-in.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { PlanChecklistUpdate, PlanSectionOperation } from "#plans/store/plan-types.ts";
import { asStep } from "./step-status.ts";

const words = z.string().trim().min(1);
const statuses = z.enum(["pending", "in_progress", "done"]).catch("pending");
/** Under another name, or as a list of lines, the content would count as empty, and take the section away. */
const content = z.union([z.string(), z.array(z.string()).transform((lines) => lines.join("\n"))]).transform((text) => text.trim()).optional();
const operationSchema = z.object({ heading: words.optional(), section: words.optional(), title: words.optional(), content, text: content, body: content, markdown: content })
  .transform(({ section, title, heading = section ?? title ?? "", text, body, markdown, content: written = text ?? body ?? markdown ?? "" }) => ({ heading, content: written }))
  .refine(({ heading }) => heading);
/** Models write a step as a text, or as a record with one of these names for its text. */
const updateSchema = z.preprocess(asStep, z.union([
  words.transform((label) => ({ label, status: "pending" as const })),
  z.object({ label: words.optional(), step: words.optional(), task: words.optional(), name: words.optional(), title: words.optional(), text: words.optional(), id: words.optional(), status: statuses.optional() })
    .transform(({ task, name, title, text, id, step = task ?? name ?? title ?? text ?? id, label = step ?? "", status = "pending" }) => ({ label, status })),
]));

export interface PlanChanges {
  operations: PlanSectionOperation[];
  checklistUpdates: PlanChecklistUpdate[];
  mermaidDiagram: string;
}

/** The single changes that an action asks for; what can't be read as one is left out. */
export function planChangesIn(action: AgentAction): PlanChanges {
  const mayRemove = actionFlag(action, "allowSectionRemovals");
  return {
    operations: readable(action.operations, operationSchema).filter(({ content }) => content || mayRemove),
    checklistUpdates: readable(action.checklistUpdates, updateSchema).filter(({ label }) => label),
    mermaidDiagram: actionText(action, "mermaidDiagram").trim(),
  };
}

const knownStatuses = ["pending", "in_progress", "done", "failed"];

/** Steps with a status that none can have, such as "removed". For a new one it says nothing. */
export function otherStatusesIn(action: AgentAction): { label: string; status: string }[] {
  return entriesIn(action.checklistUpdates).flatMap((update) => {
    const { status } = Object(asStep(update)) as { status?: unknown };
    const [label] = readable([update], updateSchema).map((read) => read.label);
    return label && typeof status === "string" && status && !knownStatuses.includes(status) ? [{ label, status }] : [];
  });
}

/** The sections that an action names without a text, though it may take none out. */
export function emptySectionsIn(action: AgentAction): string[] {
  if (actionFlag(action, "allowSectionRemovals")) return [];
  return readable(action.operations, operationSchema).flatMap(({ heading, content }) => (content ? [] : heading));
}

function readable<Item>(value: unknown, schema: z.ZodType<Item>): Item[] {
  return entriesIn(value).flatMap((item) => schema.safeParse(item).data ?? []);
}
