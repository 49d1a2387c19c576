import { contextPillsTag, takeClosedBlocks } from "#common/text/tagged-blocks.ts";
import { withinTag } from "#common/text/within-tag.ts";
import { diagnosticIcon } from "./diagnostics.ts";

/** Hands the model more along with a prompt, such as texts that others wrote. */
export function withAttachedContext(prompt: string, context: string): string {
  return context ? `${prompt}\n\n${withinTag("attached_context_pills", context)}` : prompt;
}

/** Takes the context that the owner attached out of a message, and names each piece in one line. */
export function unpackContextPills(text: string): { cleanedText: string; contextSteps: string[] } {
  const { rest, contents } = takeClosedBlocks(text, contextPillsTag);
  const sections = contents.flatMap((content) => content.replace(/\n{3,}/g, "\n\n").split(/\n\n(?=\[@)/));
  return { cleanedText: rest, contextSteps: sections.flatMap(describeSection) };
}

function describeSection(section: string): string[] {
  const [title = "", ...lines] = section.trim().split("\n").map((line) => line.trim());
  if (!title) return [];
  if (!/^\[@diagnostics/i.test(title)) return [`📎 ${title.replace(/^\[/, "").replace(/\]$/, "")}`];
  return lines.filter(Boolean).map((line) => `${diagnosticIcon} ${line.replace(/^\d+\.\s*/, "")}`);
}
