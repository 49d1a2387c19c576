import { offeredTools } from "#common/tools/all-tools.ts";

/** What the model is told it can do. */
export const toolGuideText = [...offeredTools]
  .map(([tool, { example, guide }]) => `- ${JSON.stringify({ tool, ...example })}: ${guide}`)
  .join("\n");
