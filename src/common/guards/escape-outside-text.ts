import { outsideTag } from "./outside-data.ts";

const boundary = new RegExp(`<\\s*(?:/\\s*)?${outsideTag}[\\w-]*\\s*>`, "gi");

/** Takes the effect from tags in which the program itself speaks to the model. */
export function escapeOutsideText(text: string): string {
  return text
    .replace(/<\s*(?:(\/)\s*)?vyra_action\b/gi, "[ESCAPED_$1VYRA_ACTION")
    .replace(boundary, "[ESCAPED_BOUNDARY_TAG]");
}
