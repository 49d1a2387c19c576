import { allTools } from "#common/tools/all-tools.ts";

const lines = new Map([...allTools].flatMap(([tool, facts]) =>
  "guide" in facts ? [[tool, `- ${JSON.stringify({ tool, ...facts.example })}: ${facts.guide}`]] : []));

export const offeredTools: ReadonlySet<string> = new Set(lines.keys());

/** What the model is told it can do. */
export const toolGuideText = [...lines.values()].join("\n");
