// Not built yet.
import type { ChecklistStep } from "#bots/manager/checklist.ts";

export interface ParsedBlueprint {
  title: string;
  checklist: ChecklistStep[];
}

export function parseBlueprintMarkdown(_markdown: string, title = ""): ParsedBlueprint {
  return { title, checklist: [] };
}
