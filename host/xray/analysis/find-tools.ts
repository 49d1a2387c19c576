import type { Tool } from "@modelcontextprotocol/sdk/types.js";
import type { AnalysisToolMatch } from "#common/operations/xray-operations.ts";

/** The tools that a search means, the best first; all for a search without words. */
export function findTools(tools: readonly Tool[], query: string): AnalysisToolMatch[] {
  const wanted = wordsOf(query);
  const scored = tools.map((tool) => {
    const words = wordsOf(`${tool.name} ${tool.description ?? ""}`);
    return { tool, score: wanted.filter((word) => words.some((other) => isAlike(word, other))).length };
  });
  const found = scored.filter(({ score }) => score > 0 || wanted.length === 0).toSorted((one, other) => other.score - one.score);
  return found.map(({ tool: { name, description = "", inputSchema } }) => ({ name, description, requiredArgs: inputSchema.required ?? [] }));
}

function wordsOf(text: string): string[] {
  return text.toLowerCase().match(/[a-z\d]+/g) ?? [];
}

/** "databases" means "database", but "pe" isn't "personal". */
function isAlike(word: string, other: string): boolean {
  return word === other || (Math.min(word.length, other.length) > 3 && (word.startsWith(other) || other.startsWith(word)));
}
