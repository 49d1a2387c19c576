import { factsOfTool } from "./all-tools.ts";

/** All that a tool reads, under every name that models give it. What is optional stands in quotes in its guide. */
export function parametersOfTool(name: string): string[] {
  const facts = factsOfTool(name);
  if (!facts) return [];
  const { opens = [], needs = [], needsEvenEmpty = [], otherNames = {}, files } = facts;
  const told = "guide" in facts ? [...Object.keys(facts.example), ...Array.from(facts.guide.matchAll(/"(\w+)"/g), ([, word = ""]) => word)] : [];
  return [...told, ...opens, ...needs.flat(), ...needsEvenEmpty.flat(), ...Object.entries(otherNames).flat(2), ...(files ? ["filePath", "path", "file"] : [])];
}
