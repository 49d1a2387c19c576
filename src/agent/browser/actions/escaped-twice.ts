import { factsOfTool } from "#common/tools/all-tools.ts";

/**
 * Some models escape line breaks twice, and a customer would read "Dear Ana,\n\nThank you". Where a text has quotation marks they may be code, and
 * "C:\new" is a folder.
 */
export function withLineBreaks(value: unknown, tool: string): unknown {
  if (typeof value !== "string" || /[\n"`]/.test(value) || !/\\n(?:\\n|[-*•] |\d+[.)] )/.test(value)) return value;
  const { reach, files } = factsOfTool(tool) ?? {};
  return reach === "computer" || files === "edits" ? value : value.replace(/(?:\\r)?\\n/g, "\n");
}
