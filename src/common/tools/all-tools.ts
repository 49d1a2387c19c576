/*
 * Joins the groups into one map of raw entries while the module loads, and derives two lookups
 * from it. In allTools, a tool that is the same as another has that one's facts; offeredTools
 * leaves out entries without a guide of their own. The raw map has to be filled first, since
 * resolve reads it.
 */
import { botToolFacts } from "./bot-tools.ts";
import { bridgeToolFacts } from "./bridge-tools.ts";
import { browserToolFacts } from "./browser-tools.ts";
import { businessToolFacts } from "./business-tools.ts";
import { codeToolFacts } from "./code-tools.ts";
import { deviceToolFacts } from "./device-tools.ts";
import { directorToolFacts } from "./director-tools.ts";
import { gitToolFacts } from "./git-tools.ts";
import { knowledgeToolFacts } from "./knowledge-tools.ts";
import { machineToolFacts } from "./machine-tools.ts";
import { planToolFacts } from "./plan-tools.ts";
import { projectToolFacts } from "./project-tools.ts";
import { taskToolFacts } from "./task-tools.ts";
import type { ToolFacts, ToolGroup } from "./tool-facts.ts";
import { vaultToolFacts } from "./vault-tools.ts";

/** In the order in which the model is told of them. */
const groups: readonly ToolGroup[] = [
  browserToolFacts, taskToolFacts, vaultToolFacts, projectToolFacts, codeToolFacts, gitToolFacts, planToolFacts, bridgeToolFacts, directorToolFacts, botToolFacts,
  machineToolFacts, businessToolFacts, deviceToolFacts, knowledgeToolFacts,
];

const entries = new Map(groups.flatMap((group) => Object.entries(group)));
// A Map silently keeps the last of two equal keys, so fewer entries than keys means that one tool
// has replaced another. Loading stops then.
if (entries.size < groups.reduce((sum, group) => sum + Object.keys(group).length, 0)) throw new Error("Two groups have a tool of the same name.");

/** Under each of its names. */
export const allTools: ReadonlyMap<string, ToolFacts> = new Map([...entries.keys()].map((name) => [name, resolve(name)]));

/** The tools that the model is told of, each under one name. */
export const offeredTools = new Map([...entries].flatMap(([name, facts]) => ("guide" in facts ? [[name, facts] as const] : [])));

/** Undefined for a name that no tool has. */
export function factsOfTool(name: string): ToolFacts | undefined {
  // The name is lowered before the search, so keys in the groups have to be in lower case to be
  // found.
  return allTools.get(name.trim().toLowerCase());
}

function resolve(name: string): ToolFacts {
  const facts = entries.get(name);
  if (!facts) throw new Error(`A tool is said to be the same as "${name}", which isn't there.`);
  // Goes on until it reaches an entry with facts of its own, so "sameAs" may lead to another
  // "sameAs", but must not lead back in a circle. isNamedByToolOnly comes from the entry asked
  // for, even if it is undefined there, and not from the one it leads to.
  return "sameAs" in facts ? { ...resolve(facts.sameAs), isNamedByToolOnly: facts.isNamedByToolOnly } : facts;
}
