import type { ToolGroup, WorkingTool } from "#common/tools/tool-facts.ts";
import type { ToolStep } from "../../browser/actions/tool-step.ts";

export type Meant = Pick<ToolStep, "agent" | "action" | "task">;

/** What the parameters of a step don't say: whom it reaches, what goes along, and what it takes the place of. */
export type Finder = (step: Meant) => Promise<string[]>;

/** They say all of it, or nobody can know more before it has run. */
export const saysAll: Finder = async () => [];

/** Nobody looks at what reaches nothing, and the records of bots are told by `findTouchedRecords`. */
interface ToldElsewhere {
  reach: null | "records";
}

type JudgedTool<Group extends ToolGroup> = {
  [Name in WorkingTool<Group>]: (Group[Name] extends { sameAs: infer Own extends keyof Group } ? Group[Own] : Group[Name]) extends ToldElsewhere ? never : Name;
}[WorkingTool<Group>];

/** One for each tool of the group at whose steps somebody looks. */
export type FindersOf<Group extends ToolGroup> = Readonly<Record<JudgedTool<Group>, Finder>>;
