import { botToolFacts } from "./bot-tools.ts";
import { browserToolFacts } from "./browser-tools.ts";
import { businessToolFacts } from "./business-tools.ts";
import { codeToolFacts } from "./code-tools.ts";
import { deviceToolFacts } from "./device-tools.ts";
import { directorToolFacts } from "./director-tools.ts";
import { knowledgeToolFacts } from "./knowledge-tools.ts";
import { machineToolFacts } from "./machine-tools.ts";
import { planToolFacts } from "./plan-tools.ts";
import { projectToolFacts } from "./project-tools.ts";
import { taskToolFacts } from "./task-tools.ts";
import type { ToolFacts, ToolGroup } from "./tool-facts.ts";
import { vaultToolFacts } from "./vault-tools.ts";

/** In the order in which the model is told of them. */
const groups: readonly ToolGroup[] = [
  browserToolFacts, taskToolFacts, vaultToolFacts, projectToolFacts, codeToolFacts, planToolFacts, directorToolFacts, botToolFacts,
  machineToolFacts, businessToolFacts, deviceToolFacts, knowledgeToolFacts,
];

export const allTools: ReadonlyMap<string, ToolFacts> = new Map(groups.flatMap((group) => Object.entries(group)));

/** Undefined for a name that no tool has. */
export function factsOfTool(name: string): ToolFacts | undefined {
  return allTools.get(name.trim().toLowerCase());
}
